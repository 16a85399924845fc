// Draws where the car has been: the track that is being recorded, or those of a file. Core thread only.
#pragma once

#include <vector>

#include "View/MapLayer.h"

struct TrackRecord;

class TrTrackLayer final : public TrMapLayer {
public:
  // Both are read anew for each frame, and may be null. When there is a single track, only that is drawn.
  void SetTracks(const std::vector<TrackRecord>* tracks) { tracks_ = tracks; }
  void SetTrack(const TrackRecord* track) { track_ = track; }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  const std::vector<TrackRecord>* tracks_ = nullptr;
  const TrackRecord* track_ = nullptr;
};
