// The screen that tells how the traffic service is doing, and how old a chart's jams and road update are. Core thread
// only.
#pragma once

struct JamDownloadStatus;
class TrDialog;

// The chart may be -1. True when the user went on to the map rather than back.
bool ShowJamInfo(TrDialog* owner, int chart, const JamDownloadStatus& status);
