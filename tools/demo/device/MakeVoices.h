// Copies the English and Russian voice prompts, which the build has generated beforehand with the program in voice/.
#pragma once

bool WriteVoices();
