// Writes LangPack.rsr, the archive with the skin's documents and all images.
#pragma once

bool WriteLangPack();
