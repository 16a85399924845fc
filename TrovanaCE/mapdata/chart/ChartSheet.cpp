#include "mapdata/chart/ChartSheet.h"

#include <algorithm>

#include "mapdata/chart/ChartDescriptor.h"

bool ChartSheet::Open(ChartDescriptor& chart, ChartText name) { return Open(chart.OpenSheetDecoder(name)); }

bool ChartSheet::Open(std::shared_ptr<const SheetDecoder> decoder) {
  if (decoder == decoder_) return IsOpen();
  decoder_ = std::move(decoder);
  scan_ = {};
  if (!decoder_) return false;
  decoder_->Prepare(buffers_);
  const SheetInfo& info = Info();
  const SheetPlane plane = {.lon = info.lon,
                            .lat = info.lat,
                            .refLat = info.refLat,
                            .scale = static_cast<double>(info.scale),
                            .unitsPerMetre = static_cast<double>(info.unitsPerMetre)};
  if (plane != camera_.Plane()) camera_.Setup(plane);
  return true;
}

void ChartSheet::FollowView(const TrCamera& view) {
  const SheetPlane plane = camera_.Plane();
  camera_ = view;
  camera_.Setup(plane);
}

bool ChartSheet::SetView(const MapRect& rect, uint32_t level) {
  if (!decoder_) return false;
  scan_ = {.view = rect, .level = level};
  decoder_->BeginScan(scan_);
  return true;
}

bool ChartSheet::CursorAt(uint32_t object, ChartCursor& cursor) {
  if (!decoder_ || !decoder_->GetObject(object, cursor.object_)) return false;
  cursor.Start(*this);
  return true;
}

bool ChartSheet::ReadGeometry(uint32_t geometry, SheetElement& element) {
  return decoder_ && decoder_->ReadGeometry(geometry, element, &buffers_);
}

bool ChartCursor::ReadAttributes() {
  attributes_ = {};
  return sheet_->decoder_->ReadAttributes(object_.index, class_, attributes_, sheet_->buffers_);
}

const SheetAttribute* ChartCursor::FindAttribute(uint16_t code) const {
  const auto found = std::ranges::find(attributes_, code, &SheetAttribute::code);
  return found == attributes_.end() ? nullptr : &*found;
}

bool ChartCursor::SelectPart(uint32_t part) {
  next_ = 0;
  return sheet_->decoder_->SelectPart(object_, part);
}
