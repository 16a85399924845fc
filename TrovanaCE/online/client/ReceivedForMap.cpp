// The handlers of what the services send for the map's layers: road reports, their texts and advertised places. The layers
// get whole elements of the right size, and check the counts that those hold.
#include <utility>

#include "TrUtils/files/ByteStream.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"

using enum FieldId;

namespace {

constexpr uint32_t kReportSize = 24, kReportGroupSize = 12, kReportPointSize = 12;
constexpr uint32_t kPlaceGroupSize = 16, kPlacePointSize = 8;
enum PlacePart : int32_t { kInfoPicturePart = 1, kTextPart = 2, kDetailsPart = 4 };

// A message with this flag carries nothing to show.
bool IsWithoutData(const OnlineMessage& message) {
  constexpr int32_t kNoData = 2;
  return message.Int(kOperation).value_or(0) & kNoData;
}

ByteSpan Elements(const OnlineMessage& message, FieldId id, uint32_t size) {
  return message.Array(id, size).value_or(ByteSpan());
}

ByteSpan Bytes(const OnlineMessage& message, FieldId id) { return message.Blob(id).value_or(ByteSpan()); }

template <class Number>
std::optional<Number> LowBits(std::optional<int32_t> value) {
  return value ? std::optional(static_cast<Number>(*value)) : std::nullopt;
}

AdvPoiUpdate WholePlace(const OnlineMessage& message) {
  AdvPoiUpdate place;
  place.code = message.Int(kCode).value_or(-1);
  place.label = message.Text(kName);
  place.text = message.Text(kText);
  place.showFrom = LowBits<uint16_t>(message.Int(kShowFrom));
  place.showTo = LowBits<uint16_t>(message.Int(kShowTo));
  place.byteValue = LowBits<uint8_t>(message.Int(kByteValue));
  place.scaleClass = message.Int(kOperation).value_or(0);
  place.picture = Bytes(message, kPicture);
  place.mask = Bytes(message, kMask);
  return place;
}

std::optional<AdvPoiUpdate> PartsOfPlace(const OnlineMessage& message, int32_t parts) {
  AdvPoiUpdate place;
  if (parts & kInfoPicturePart) place.infoPicture = Bytes(message, kPicture);
  if (parts & kTextPart) place.text = message.Text(kText);
  if (parts & kDetailsPart) place.details = Bytes(message, kData);
  if (place.infoPicture.empty() && !place.text && place.details.empty()) return std::nullopt;
  return place;
}

}  // namespace

bool TrOnlineClient::IsSubscribed(int32_t category) const {
  return category >= 1 && category <= 32 && (serviceMask_ >> (category - 1) & 1);
}

void TrOnlineClient::OnCategoryPoints(const OnlineMessage& message) {
  const int32_t category = message.Int(kKind).value_or(0);
  if (IsWithoutData(message) || !IsSubscribed(category)) return;
  std::vector<GeoPoint> points;
  for (const ByteSpan array : message.Arrays(kRecords, sizeof(GeoPoint))) {
    std::ranges::copy(RecordsOf<GeoPoint>(array), std::back_inserter(points));
  }
  app_.SetDPoiCategoryPoints(category, points);
  app_.RedrawMap(true);
}

void TrOnlineClient::OnDPoiData(const OnlineMessage& message) {
  const std::u16string notice = message.Text(kUser).value_or(u"");
  if (!notice.empty() && message.Has(kRealLatitude) && message.Has(kRealLongitude)) return app_.ShowTextNotice(notice);
  const int32_t category = message.Int(kKind).value_or(0);
  if (IsWithoutData(message) || !IsSubscribed(category)) return;
  bool isFirst = true;
  for (const ByteSpan reports : message.Arrays(kRecords, kReportSize)) {
    app_.DinPoiLayerAdd(category, reports, reports.size() / kReportSize, std::exchange(isFirst, false));
  }
  if (message.Has(kRecords)) app_.RedrawMap(true);
}

void TrOnlineClient::OnDPoiNotice(const OnlineMessage& message) {
  if (message.Int(kNotice).value_or(0) != 0 && !IsWithoutData(message)) app_.RedrawMap(true);
}

void TrOnlineClient::OnDPoiLayer(const OnlineMessage& message) {
  app_.DinPoiLayerUpdate(Elements(message, kGroups, kReportGroupSize), Elements(message, kPoints, kReportPointSize));
}

// The blob is an array of one element that holds all records, or of none.
void TrOnlineClient::OnTextDPoi(const OnlineMessage& message) {
  const ByteSpan blob = Bytes(message, kData);
  MemoryReader stream(blob.data(), blob.size());
  uint32_t length = 0;
  stream.ReadValue(length);
  const bool hasRecords = stream.Get<uint32_t>() != 0;
  if (!stream.Good() || (hasRecords && length > stream.Left())) return;
  app_.TextDPoiLayerAdd(Elements(message, kGroups, kReportGroupSize),
                        blob.subspan(stream.Tell(), hasRecords ? length : 0));
}

void TrOnlineClient::OnAdvPoiList(const OnlineMessage& message) {
  if (message.Int(kVariant) == kAdvertisingFormat) {
    app_.AdvPoiLayerAdd(Elements(message, kGroups, kPlaceGroupSize), Elements(message, kPoints, kPlacePointSize));
  }
  app_.RedrawMap(true);
}

void TrOnlineClient::OnAdvPoi(const OnlineMessage& message) {
  const auto id = message.Int(kKind), parts = message.Int(kVariant);
  if (!id) return;
  if (std::optional<AdvPoiUpdate> place = parts ? PartsOfPlace(message, *parts) : WholePlace(message)) {
    place->id = *id;
    app_.AdvPoiLayerUpdate(*place);
  }
  app_.RedrawMap(true);
}
