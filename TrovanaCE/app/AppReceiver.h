// The GPS receiver, the voice, and the device's battery and phone.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppReceiver : public virtual TrApp {
public:
  TrackLog* GetTrackLog() override;
};
