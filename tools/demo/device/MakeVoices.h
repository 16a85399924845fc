// The voice prompts in English and Russian, which the build has had spoken beforehand: see voice/.
#pragma once

bool WriteVoices();
