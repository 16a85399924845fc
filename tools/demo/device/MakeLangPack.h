// The demo device's LangPack.rsr: what the program's screens and its map are drawn with.
#pragma once

bool WriteLangPack();
