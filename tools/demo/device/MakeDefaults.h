// What the demo device's program is set to before anybody sets it, and what the device is like.
#pragma once

bool WriteDefaults();
