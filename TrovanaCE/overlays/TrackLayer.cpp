#include "overlays/TrackLayer.h"

#include <algorithm>
#include <cmath>

#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrCamera.h"
#include "geo/lines/BoxClip.h"
#include "gpsrx/TrackReader.h"
#include "overlays/Ground.h"

namespace {

void DrawTrack(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, const TrackRecord& track) {
  constexpr uint32_t kColor = 0xFF00FF;
  constexpr double kWidthMm = 0.4;
  const double width = std::max(1.0, std::trunc(device.MmToPixels(kWidthMm)));
  SegmentEmitter clipper(GroundWithin(params, params.depths.route));
  bool isBroken = true;
  PointD open;  // The line drawn so far ends here.
  for (const TrackPoint& point : track.points) {
    const PointD flat = camera.GeoToScreen({point.latitude, point.longitude});
    VisibleSegment visible;
    PointD from, to;
    if (!clipper.AddPoint(flat, visible) || !camera.Perspective().ProjectPoint(visible.from, from) ||
        !camera.Perspective().ProjectPoint(visible.to, to)) {
      isBroken = true;
      continue;
    }
    if (isBroken) open = from;
    // A step shorter than the line's width is merged with the next one.
    if (std::abs(to.x - open.x) > width || std::abs(to.y - open.y) > width) {
      device.Graphics().DrawLineF(open.x, open.y, to.x, to.y, width, kColor);
      open = to;
    }
    isBroken = visible.to != flat;
  }
}

}  // namespace

void TrTrackLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) {
  const AntiAliasGuard restore(device.Graphics());
  device.Graphics().SetAntiAlias(true);
  if (track_) {
    DrawTrack(device, params, camera, *track_);
  } else if (tracks_) {
    for (const TrackRecord& track : *tracks_) DrawTrack(device, params, camera, track);
  }
}
