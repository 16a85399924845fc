#include "app/AppReceiver.h"

#include "app/Shared.h"

TrackLog* AppReceiver::GetTrackLog() { return Work() ? Work()->GetTrackLog() : nullptr; }
