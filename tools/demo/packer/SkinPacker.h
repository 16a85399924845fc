// Makes the documents and icons of the language pack from the XML files in skin/, whose README.md describes them.
#pragma once

#include "images/Images.h"

// It throws, naming the file, when a source is faulty.
void AddSkin(Pack& pack);
