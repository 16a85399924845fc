// What the program says, in the languages of the demo device: a document of the language pack for each.
#pragma once

#include "Images.h"

void AddTexts(Pack& pack);
