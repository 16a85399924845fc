// What the demo's own server offers, in the folder Server of the device: the traffic of the capital, a newer edition of one
// chart, another voice, and a small community. It needs the device's voices.
#pragma once

bool WriteServerFiles();
