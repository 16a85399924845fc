// Writes the files of the demo's server into the folder Server of the device: the capital's traffic, a newer edition of
// one chart, another voice, and a small community. The device's voices must have been written before.
#pragma once

bool WriteServerFiles();
