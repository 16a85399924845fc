// The base of the layers of drivers' reports. It holds the points that the service has sent, and the user's own, which
// are shown at once, faintly, until the service sends them back, or hasn't for an hour.
//
// A point is drawn with the styles that its kind has in the layer's topic, and its text style tells its age or its time.
// The points keep their distance from each other, but not from the map's names. They leave when the service no longer
// lists them. Core thread only.
#pragma once

#include "View/MapLayer.h"
#include "VmJCore/Graphics/StyleRecords.h"
#include "geo/camera/DeclutterGrid.h"
#include "overlays/online/OnlinePoints.h"

class PointPainter;
class TopicLook;
class TrResCatalog;

struct AgeUnits {
  std::u16string_view day;
  std::u16string_view hour;
  std::u16string_view minute;
};
// Writes an age in its largest unit, such as "2 h.". More than half of that unit rounds up.
void FormatAge(double ageDays, const AgeUnits& units, std::u16string& text);

class TrDynObjLayer : public TrMapLayer {
public:
  enum class TimeLabel { kClock, kAge };
  TimeLabel GetLabelMode() const { return labelMode_; }
  void SetLabelMode(TimeLabel mode) { labelMode_ = mode; }

  std::span<const OnlinePoint> Received() const { return received_.All(); }
  std::span<const OnlinePoint> Own() const { return own_.All(); }
  // Adds a point of the user's, with the time of now.
  void AddLocalObject(uint32_t kind, GeoPoint position, std::u16string_view text = {});
  // Names the received point of the kind at exactly this position. False when nothing changed.
  bool SetLabel(uint32_t kind, GeoPoint position, std::u16string_view label, bool isShown) {
    return received_.SetLabel(kind, position, label, isShown);
  }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) override;

protected:
  static constexpr uint32_t kBubbleColor = 0x808080;
  static constexpr uint32_t kBubbleFrameColor = 0x0000FF;
  static constexpr int kBubbleOpacity = 128;
  static constexpr int kBubbleFrameWidth = 2;

  // The catalogue outlives the layer. Without one nothing is drawn.
  TrDynObjLayer(TrResCatalog* catalog, std::u16string_view topic) : catalog_(catalog), topic_(topic) {}

  // Both store what the service has sent, and drop those of the user's points that it contains or hasn't for an hour.
  void ReceiveAll(std::vector<OnlinePoint> points);
  void ReceiveKind(uint32_t kind, std::vector<OnlinePoint> points, bool replace);

  // Draws a point's text style, which here shows its time. False when there is no room.
  virtual bool DrawObjectText(PointPainter& painter, const OnlinePoint& point, TextStyle style);
  // Draws a point whose kind has no styles for the scale.
  virtual void DrawWithoutStyles(PointPainter&, const OnlinePoint&) {}
  // The style of a text that floats above its point.
  static TextStyle LabelStyle();

  OnlinePoints received_;
  OnlinePoints own_;

private:
  struct Shown {
    const OnlinePoint* point;
    MapPoint place;
    bool isOwn;
  };

  void Collect(const MapRect& visibleMap);
  void DrawKind(PointPainter& painter, const TopicLook& look, std::span<const Shown> points);
  void DrawLabel(PointPainter& painter, const OnlinePoint& point);

  TrResCatalog* const catalog_;
  const std::u16string_view topic_;
  TimeLabel labelMode_ = TimeLabel::kAge;

  // These are used within one frame. They are members so that a frame allocates nothing.
  TrDeclutterGrid grid_{2};
  std::vector<Shown> shown_;
  std::vector<Shown> labelled_;
  double now_ = 0;
  AgeUnits units_;
  std::u16string timeText_;
};
