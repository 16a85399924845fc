#include "View/places/OnlinePoiLayer.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "style/TrResCatalog.h"

namespace {

// The choice holds while the camera stays within these.
constexpr double kKeptPixels = 70, kKeptDeg = 5;
constexpr uint32_t kRoomyScale = 10'000;  // A flat map shows everything from here on.
constexpr double kZoneReachM = 2000;      // A sector may reach into the view from this far outside.
constexpr double kFacingDeg = 45;
// In the distance of a tilted view first the names go, then the icons.
constexpr double kSmallestName = 0.2, kSmallestIcon = 0.1;
constexpr uint32_t kNightSymbolColor = 0xA0A0A0, kFrameColor = 0xFF00FF, kPendingColor = 0x0000FF;
constexpr int kFrameWidth = 4;

bool IsSign(ObjectLayer layer) { return layer == ObjectLayer::kSigns || layer == ObjectLayer::kOwnSigns; }
bool IsCamera(ObjectLayer layer) { return layer == ObjectLayer::kCameras || layer == ObjectLayer::kOwnCameras; }

int PriorityOf(ObjectLayer layer) {
  if (layer == ObjectLayer::kPlaces) return 0;
  return layer == ObjectLayer::kCameras ? 10 : 20;
}

double DegreesApart(double a, double b) { return std::abs(std::remainder(a - b, 360)); }

// False for a point that a tilted view doesn't show, or shows too far away for a place.
bool Project(const TrDrawParams& params, const TrCamera& camera, MapPoint point, ScreenPoint& screen,
             RowScale* scale = nullptr) {
  PointD at = camera.MapToScreenF(point);
  if (params.tilted) {
    const TrPerspective& perspective = camera.Perspective();
    const ScreenPoint flat = {SaturateCast<int32_t>(at.x), SaturateCast<int32_t>(at.y)};
    if (params.flatRect.bottom - at.y > params.depths.pois || perspective.HorizonTest(flat) != kInView) return false;
    if (!perspective.ProjectPoint(at, at, nullptr, scale)) return false;
  }
  screen = {SaturateCast<int16_t>(at.x + 0.5), SaturateCast<int16_t>(at.y + 0.5)};
  return true;
}

// A sign's direction is the way that it looks, so it meets the drivers who go the other way. It may have two sides.
bool FacesAway(const MapObjectSet& signs, ObjectHandle sign, double courseDeg) {
  bool hasSide = false;
  for (const uint16_t side : {kSectorDirectionA, kSectorDirectionB}) {
    const int32_t direction = signs.GetObjectNumber(sign, side, kNoSectorDirection);
    if (direction == kNoSectorDirection) continue;
    if (DegreesApart(direction + 180.0, courseDeg) < kFacingDeg) return false;
    hasSide = true;
  }
  return hasSide;
}

void DrawSymbol(MapOutputDevice& device, SymbolStyle symbol, ScreenPoint at, bool night) {
  if (night) symbol.colors.background = kNightSymbolColor;
  device.MeasureLabel(at, symbol);
  device.DrawLabel(symbol);
}

TextStyle InPalette(TextStyle style, bool night) {
  if (night) style.colors = style.nightColors;
  return style;
}

void DrawClasslessMarker(MapOutputDevice& device, ScreenPoint at) {
  constexpr std::u16string_view kText = u"----";
  constexpr int kRadius = 16;
  device.FillCircle(at, kRadius, kPendingColor);
  TextStyle style = {.offset = {0, -55}, .placement = kAboveCentre, .margin = 20};
  device.PlaceText(at, {}, style, kText);
  device.DrawText(style, kText);
}

}  // namespace

void TrOnlinePoiLayer::SetObjects(ObjectLayers* objects) {
  objects_ = objects;
  cursor_.reset();
  if (objects) cursor_.emplace(*objects);
  conditions_.reset();
}

// Small turns don't make the choice anew.
void TrOnlinePoiLayer::SetDriverCourse(std::optional<double> courseDeg) {
  const bool isKept = courseDeg && driverCourseDeg_ && DegreesApart(*courseDeg, *driverCourseDeg_) <= kKeptDeg;
  if (!isKept) driverCourseDeg_ = courseDeg;
}

void TrOnlinePoiLayer::CommitSelection() { previous_ = std::exchange(highlighted_, std::nullopt); }

TrDeclutterGrid& TrOnlinePoiLayer::FindRoom(MapOutputDevice& device, const TrDrawParams& params,
                                            const TrCamera& camera) {
  const Frame frame = {device, params, camera};
  room_.SetRect(params.viewRect);
  if (!objects_) return room_;
  UpdateChoice(frame);
  const auto mark = [&](const Place& place) {
    ScreenPoint at;
    RowScale scale;
    if (!Project(params, camera, place.at, at, &scale) || scale.x <= kSmallestIcon) return;
    room_.MarkRect(place.icon.Moved(at.x, at.y));
    if (scale.x <= kSmallestName) return;
    for (size_t i = place.firstName; i < place.endName; ++i) {
      room_.MarkRect(names_[i].style.placed.box.Moved(at.x, at.y));
    }
  };
  for (const Place& place : places_) mark(place);
  if (framed_) mark(*framed_);
  return room_;
}

void TrOnlinePoiLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                            TrDeclutterGrid&) {
  const Frame frame = {device, params, camera};
  device.SetUnitScale(params.unitMm);
  drawn_.clear();
  if (objects_) {
    UpdateChoice(frame);
    DrawPlaces(frame);
    sectors_.Draw(device, params, camera);
  }
  if (pending_) DrawPendingMarker(frame);
}

// Whether the choice still holds

void TrOnlinePoiLayer::UpdateChoice(const Frame& frame) {
  const Conditions conditions = ConditionsOf(frame);
  const Change change = FindChange(frame, conditions);
  if (change == Change::kNone) return;
  if (change != Change::kDragged) objects_->ShowAll();
  conditions_.reset();
  Collect(frame);
  Choose(frame);
  conditions_ = conditions;
  chosenFor_ = frame.camera.GetState();
}

TrOnlinePoiLayer::Topic& TrOnlinePoiLayer::TopicOf(ObjectLayer layer) {
  Topic& topic = topics_[IsSign(layer) ? 1 : IsCamera(layer) ? 2 : 0];
  if (!topic.dictionary) topic.dictionary = catalog_.GetDictionary(GetLayerName(layer));
  if (!topic.presentation) topic.presentation = catalog_.GetPresentation(GetLayerName(layer));
  return topic;
}

TrOnlinePoiLayer::Conditions TrOnlinePoiLayer::ConditionsOf(const Frame& frame) {
  uint32_t changes = objects_->GetChangeCount();
  for (const ObjectLayer layer : {ObjectLayer::kPlaces, ObjectLayer::kSigns, ObjectLayer::kCameras}) {
    if (const TrDictionary* dictionary = TopicOf(layer).dictionary) changes += dictionary->GetChangeCount();
  }
  return {.viewRect = frame.params.viewRect,
          .night = frame.params.night,
          .unitPixels = frame.device.MmToPixels(frame.params.unitMm),
          .iconLevel = frame.device.GetIconLevel(),
          .changes = changes,
          .zones = zones_,
          .driverCourseDeg = driverCourseDeg_,
          .highlighted = highlighted_};
}

TrOnlinePoiLayer::Change TrOnlinePoiLayer::FindChange(const Frame& frame, const Conditions& conditions) const {
  const CameraState now = frame.camera.GetState();
  if (conditions != conditions_ || now.scale != chosenFor_.scale) return Change::kOther;
  if (DegreesApart(now.rotationDeg, chosenFor_.rotationDeg) > kKeptDeg) return Change::kOther;
  if (DegreesApart(now.pitchDeg, chosenFor_.pitchDeg) > kKeptDeg) return Change::kOther;
  const PointD from = frame.camera.GeoToScreen(chosenFor_.centre), to = frame.camera.GeoToScreen(now.centre);
  if (std::hypot(to.x - from.x, to.y - from.y) <= kKeptPixels) return Change::kNone;
  return frame.params.tilted ? Change::kOther : Change::kDragged;
}

// What is in view

TrOnlinePoiLayer::Look TrOnlinePoiLayer::LookOf(Topic& topic, uint16_t code, uint32_t scale) {
  auto entry = std::ranges::lower_bound(topic.classes, code, {}, &ClassEntry::code);
  if (entry == topic.classes.end() || entry->code != code) {
    const int32_t object = topic.presentation->FindObj(TrPresentation::kAnyScale, code);
    entry = topic.classes.insert(entry, {code, topic.dictionary->FindObjByCode(code), object});
  }
  TrPresentation::Variant* variant = topic.presentation->SelectByScale(entry->object, scale);
  if (!variant || !(topic.dictionary->GetFlags(entry->node) & TrDictionary::kOnMap.on)) return {};
  return {variant, topic.presentation->GetObj(entry->object)->scaleMax};
}

void TrOnlinePoiLayer::Collect(const Frame& frame) {
  items_.clear();
  sectors_.Clear();
  const TrDrawParams& params = frame.params;
  const MapRect wide = params.flatRect.Widened(SaturateCast<int16_t>(frame.camera.ScaleLength(kZoneReachM)));
  cursor_->SetQuery(frame.camera, params.flatRect, params.depths.pois, nullptr, zones_ != 0 ? &wide : nullptr);
  while (cursor_->NextLayer()) {
    Topic& topic = TopicOf(cursor_->Layer().layer);
    if (!topic.dictionary || !topic.presentation || !topic.presentation->ScaleInRange(params.scale)) continue;
    // A cell that tells its classes is read only when one of them is shown.
    const std::span<const ObjectGroup> groups = cursor_->GetCodeGroups();
    const auto isShown = [&](const ObjectGroup& group) { return LookOf(topic, group.code, params.scale).variant; };
    if (groups.empty() || std::ranges::any_of(groups, isShown)) CollectCell(frame, topic);
  }
  SortItems(params.tilted);
}

void TrOnlinePoiLayer::CollectCell(const Frame& frame, Topic& topic) {
  const auto set = objects_->GetObjectLayer(cursor_->Layer().layer, cursor_->Layer().chart);
  std::optional<uint16_t> code;
  Look look;
  while (set && cursor_->NextLayerObject()) {
    const ShownObject& object = cursor_->Object();
    if (object.code != code) look = LookOf(topic, code.emplace(object.code), frame.params.scale);
    if (look.variant) CollectObject(frame, *set, look);
  }
}

void TrOnlinePoiLayer::CollectObject(const Frame& frame, const MapObjectSet& set, const Look& look) {
  ShownObject& object = cursor_->Object();
  const ObjectRef ref = cursor_->Ref();
  const bool isSelected = objects_->IsSelected(ref);
  if (object.isHidden && !isSelected) return;
  const bool isSign = IsSign(ref.layer), isCamera = IsCamera(ref.layer);
  const bool mayHide = isSign && driverCourseDeg_ && ref != highlighted_;
  if (mayHide && FacesAway(set, ref.object, *driverCourseDeg_)) return;
  if ((isSign && (zones_ & kSignZones)) || (isCamera && (zones_ & kCameraZones))) {
    sectors_.Add(set, ref.object, object.at, object.code, isCamera);
  }
  ScreenPoint at;
  if (Project(frame.params, frame.camera, object.at, at) && frame.params.viewRect.HasInside(at)) {
    items_.push_back({ref, &object, at, look, isSelected});
  }
}

// The first get room first: the place that a search has chosen, then the nearest in a tilted view, and in a flat one those
// that are seen from furthest above.
void TrOnlinePoiLayer::SortItems(bool tilted) {
  std::ranges::sort(items_, std::greater(), [tilted](const Item& item) {
    const int64_t rank = tilted ? int64_t{item.at.y} : int64_t{item.look.scaleMax};
    return std::tuple(item.isSelected, rank, PriorityOf(item.ref.layer), item.ref.layer, item.ref.chart,
                      item.ref.object);
  });
}

// What has room

void TrOnlinePoiLayer::Choose(const Frame& frame) {
  places_.clear();
  framed_.reset();
  names_.clear();
  letters_.clear();
  const bool isRoomy = !frame.params.tilted && frame.params.scale <= kRoomyScale;
  grid_.SetRect(isRoomy ? MapRect() : frame.params.viewRect);
  for (const Item& item : items_) {
    if (item.ref == highlighted_) {
      framed_ = Measure(frame, item);
      continue;
    }
    item.object->isHidden = grid_.TestPoint(item.at);
    if (item.object->isHidden) continue;
    const size_t letters = letters_.size();
    const Place place = Measure(frame, item);
    item.object->isHidden = std::ranges::any_of(boxes_, [this](const MapRect& box) { return grid_.TestRect(box); });
    if (item.object->isHidden) {
      names_.resize(place.firstName);
      letters_.resize(letters);
      continue;
    }
    for (const MapRect& box : boxes_) grid_.MarkRect(box);
    places_.push_back(place);
  }
}

// Adds the item's names, and leaves the boxes of its parts on the screen.
TrOnlinePoiLayer::Place TrOnlinePoiLayer::Measure(const Frame& frame, const Item& item) {
  Place place = {.ref = item.ref, .at = item.object->at, .variant = item.look.variant, .firstName = names_.size()};
  boxes_.clear();
  const auto addBox = [&](const MapRect& box) {
    boxes_.push_back(box.Moved(item.at.x, item.at.y));
    place.box.Extend(box.left, box.top);
    place.box.Extend(box.right, box.bottom);
  };
  TextSize iconSize;
  for (TrPresentation::Style& style : place.variant->styles) {
    if (auto* symbol = std::get_if<SymbolStyle>(&style)) {
      frame.device.MeasureLabel({}, *symbol);
      addBox(symbol->placed.box);
      place.icon = symbol->placed.box;
    } else if (auto* icon = std::get_if<IconStyle>(&style)) {
      frame.device.MeasureIcon({}, *icon);
      iconSize = {icon->width, icon->height};
      addBox(icon->placed.box);
      place.icon = icon->placed.box;
    } else if (const auto* text = std::get_if<TextStyle>(&style)) {
      const size_t begin = letters_.size();
      letters_ += text->text;
      const auto set = text->text.empty() ? objects_->GetObjectLayer(item.ref.layer, item.ref.chart) : nullptr;
      if (set) set->AppendObjectText(item.ref.object, static_cast<uint16_t>(text->attribute), letters_);
      if (letters_.size() == begin) continue;
      Name& name = names_.emplace_back(InPalette(*text, frame.params.night), begin, letters_.size() - begin);
      frame.device.PlaceText({}, {}, name.style, std::u16string_view(letters_).substr(begin), iconSize);
      addBox(name.style.placed.box);
    }
  }
  if (boxes_.empty()) place.box = {};
  place.endName = names_.size();
  return place;
}

// Drawing

void TrOnlinePoiLayer::FindSpots(const Frame& frame) {
  spots_.clear();
  for (const Place& place : places_) {
    ScreenPoint at;
    RowScale scale;
    if (!Project(frame.params, frame.camera, place.at, at, &scale) || scale.x <= kSmallestIcon) continue;
    const MapRect box = place.box.Moved(at.x, at.y);
    if (!box.Overlaps(frame.params.viewRect)) continue;
    spots_.push_back({&place, at, scale.x});
    drawn_.push_back({place.ref, box});
  }
}

void TrOnlinePoiLayer::DrawPlaces(const Frame& frame) {
  FindSpots(frame);
  for (const Spot& spot : spots_) DrawSymbols(frame, spot);
  for (const Spot& spot : spots_) DrawNames(frame, spot);
  for (const Spot& spot : spots_) DrawIcons(frame, spot);

  Spot spot = {framed_ ? &*framed_ : nullptr, {}, 1};
  if (!framed_ || !Project(frame.params, frame.camera, framed_->at, spot.at)) return;
  DrawSymbols(frame, spot);
  DrawIcons(frame, spot);
  DrawNames(frame, spot);
  drawn_.push_back({framed_->ref, framed_->box.Moved(spot.at.x, spot.at.y)});
  for (int i = 0; i < kFrameWidth; ++i) frame.device.DrawFrame(drawn_.back().box.Widened(i), 1, kFrameColor);
}

void TrOnlinePoiLayer::DrawSymbols(const Frame& frame, const Spot& spot) {
  for (const TrPresentation::Style& style : spot.place->variant->styles) {
    if (auto* symbol = std::get_if<SymbolStyle>(&style)) DrawSymbol(frame.device, *symbol, spot.at, frame.params.night);
  }
}

void TrOnlinePoiLayer::DrawNames(const Frame& frame, const Spot& spot) {
  if (spot.size <= kSmallestName) return;
  for (size_t i = spot.place->firstName; i < spot.place->endName; ++i) {
    Name& name = names_[i];
    name.style.placed.anchor = spot.at;
    frame.device.DrawText(name.style, std::u16string_view(letters_).substr(name.begin, name.size));
  }
}

// Icons are measured anew, since the images may have been loaded again since the choice.
void TrOnlinePoiLayer::DrawIcons(const Frame& frame, const Spot& spot) {
  for (TrPresentation::Style& style : spot.place->variant->styles) {
    if (auto* icon = std::get_if<IconStyle>(&style)) {
      frame.device.MeasureIcon(spot.at, *icon);
      frame.device.DrawIcon(*icon);
    }
  }
}

void TrOnlinePoiLayer::DrawPendingMarker(const Frame& frame) {
  MapOutputDevice& device = frame.device;
  ScreenPoint at;
  if (!frame.camera.GeoToScreenEx(pending_->at, at) || !frame.params.viewRect.HasInside(at)) return;
  if (!pending_->code) return DrawClasslessMarker(device, at);
  TrPresentation* presentation = TopicOf(pending_->layer).presentation;
  if (!presentation) return;
  const int32_t object = presentation->FindObj(TrPresentation::kAnyScale, *pending_->code);
  TrPresentation::Variant* variant = presentation->SelectByScale(object, frame.params.scale);
  if (!variant) return;
  TextSize iconSize;
  for (TrPresentation::Style& style : variant->styles) {
    if (const auto* symbol = std::get_if<SymbolStyle>(&style)) {
      DrawSymbol(device, *symbol, at, frame.params.night);
    } else if (auto* icon = std::get_if<IconStyle>(&style)) {
      device.MeasureIcon(at, *icon);
      iconSize = {icon->width, icon->height};
      device.FillCircle(at, (icon->width + icon->height) / 2, kPendingColor);
      device.DrawIcon(*icon);
    } else if (const auto* text = std::get_if<TextStyle>(&style)) {
      TextStyle placed = InPalette(*text, frame.params.night);
      device.PlaceText(at, {}, placed, pending_->text, iconSize);
      device.DrawText(placed, pending_->text);
    }
  }
}
