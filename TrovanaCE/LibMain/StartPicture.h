// What the window shows while there is no map.
#pragma once

#include "platform/Window.h"

void ShowStartPicture(platform::Window& window);
