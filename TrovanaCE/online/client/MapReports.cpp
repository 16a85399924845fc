#include "online/client/MapReports.h"

#include <utility>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "core/TrApp.h"

using enum FieldId;
using Code = MessageCode;

namespace {

constexpr int kCategoryCount = 7;
static_assert(sizeof(AdvPoiCode) == 8);
constexpr uint32_t kReportSize = 24;  // in a list of one kind
enum PlacePart : int32_t { kInfoPicturePart = 1, kTextPart = 2, kDetailsPart = 4 };

OutgoingMessage RoadReport(Code code, std::u16string_view chartTitle, GeoPoint position, int32_t kind) {
  return OutgoingMessage(code)
      .Int(kKind, kind)
      .Position(position)
      .TextOrAbsent(kName, chartTitle)
      .Real(kTime, OleNow());
}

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

bool MapReports::IsSubscribed(int32_t category) const {
  return category >= 1 && category <= 32 && (categories_ >> (category - 1) & 1);
}

// ---- Sending and asking

bool MapReports::Send(std::u16string_view chartTitle, GeoPoint position, int32_t kind) {
  return messages_.SendSoon(RoadReport(Code::kRoadReport, chartTitle, position, kind));
}

bool MapReports::SendText(std::u16string_view chartTitle, GeoPoint position, std::u16string_view text, int32_t kind) {
  return messages_.SendSoon(RoadReport(Code::kTextReport, chartTitle, position, kind)
                                .TextOrAbsent(kText, text)
                                .Int(kLanguage, app_.GetLanguageId()));
}

bool MapReports::RequestCategories(std::u16string_view chartTitle) {
  for (int category = 1; category <= kCategoryCount; ++category) {
    if (!IsSubscribed(category)) continue;
    OutgoingMessage message(Code::kCategoryReports);
    message.Int(kKind, category).Real(kSecondTime, 0).TextOrAbsent(kName, chartTitle);
    if (!messages_.Send(message, MsgClient::kDropIdentical)) return false;
  }
  return true;
}

void MapReports::Request(GeoPoint point) {
  RequestReports(point);
  RequestPlaces(point);
  RequestTexts(point);
}

void MapReports::RequestReports(GeoPoint point) {
  std::vector<ReportRequest> categories;
  for (int category = 1; category <= kCategoryCount; ++category) {
    if (IsSubscribed(category)) categories.push_back({.kind = category});
  }
  messages_.Send(OutgoingMessage(Code::kReportsAround)
                     .Position(point)
                     .Array(kRecords, sizeof(ReportRequest), BytesOf<ReportRequest>(categories)),
                 MsgClient::kReplaceSameCode);
}

void MapReports::RequestPlaces(GeoPoint point) {
  OutgoingMessage places(Code::kAdvPoiList);
  places.Position(point).Int(kVariant, kAdvertisingFormat).Int(kOperation, 1);
  const std::vector<AdvPoiCode> known = app_.AdvPoiLayerGet();
  if (!known.empty()) places.Array(kPoints, sizeof(AdvPoiCode), BytesOf<AdvPoiCode>(known));
  messages_.Send(places, MsgClient::kReplaceSameCode);
}

void MapReports::RequestTexts(GeoPoint point) {
  std::vector<uint8_t> knownKeys;
  app_.TextDPoiLayerSet(knownKeys);
  messages_.Send(OutgoingMessage(Code::kTextsAround).Position(point).Array(kRecords, sizeof(ReportRequest), knownKeys),
                 MsgClient::kReplaceSameCode);
}

void MapReports::SendAdStats() {
  if (!takeAdStats) return;
  for (const AdStatsReport& page : takeAdStats()) {
    OutgoingMessage message(Code::kAdvPoi);
    message.Text(kName, page.key).Real(kTime, AdDisplayStats::LocalNow()).Int(kCode, page.slot);
    messages_.Send(message.Int(kVariant, kAdvertisingFormat)
                       .Int(kDuration, AdDisplayStats::kSlotMinutes)
                       .Blob(kData, page.payload));
  }
}

// ---- Receiving

void MapReports::OnCategoryPoints(const OnlineMessage& message) {
  const int32_t category = message.Int(kKind).value_or(0);
  if (IsWithoutData(message) || !IsSubscribed(category)) return;
  std::vector<GeoPoint> points;
  for (const ByteSpan array : message.Arrays(kRecords, sizeof(GeoPoint))) {
    std::ranges::copy(RecordsOf<GeoPoint>(array), std::back_inserter(points));
  }
  app_.SetDPoiCategoryPoints(category, points);
  app_.RedrawMap(true);
}

void MapReports::OnReports(const OnlineMessage& message) {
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

void MapReports::OnNotice(const OnlineMessage& message) {
  if (message.Int(kNotice).value_or(0) != 0 && !IsWithoutData(message)) app_.RedrawMap(true);
}

void MapReports::OnSnapshot(const OnlineMessage& message) {
  app_.DinPoiLayerUpdate(Elements(message, kGroups, sizeof(ReportGroup)),
                         Elements(message, kPoints, sizeof(ReportRecord)));
}

// The blob is an array of one element that holds all records, or of none.
void MapReports::OnTexts(const OnlineMessage& message) {
  const ByteSpan blob = Bytes(message, kData);
  MemoryReader stream(blob.data(), blob.size());
  uint32_t length = 0;
  stream.ReadValue(length);
  const bool hasRecords = stream.Get<uint32_t>() != 0;
  if (!stream.Good() || (hasRecords && length > stream.Left())) return;
  app_.TextDPoiLayerAdd(Elements(message, kGroups, sizeof(ReportGroup)),
                        blob.subspan(stream.Tell(), hasRecords ? length : 0));
}

void MapReports::OnPlaces(const OnlineMessage& message) {
  if (message.Int(kVariant) == kAdvertisingFormat) {
    app_.AdvPoiLayerAdd(Elements(message, kGroups, sizeof(PlaceGroup)),
                        Elements(message, kPoints, sizeof(WirePosition)));
  }
  app_.RedrawMap(true);
}

void MapReports::OnPlace(const OnlineMessage& message) {
  const auto id = message.Int(kKind), parts = message.Int(kVariant);
  if (!id) return;
  if (std::optional<AdvPoiUpdate> place = parts ? PartsOfPlace(message, *parts) : WholePlace(message)) {
    place->id = *id;
    app_.AdvPoiLayerUpdate(*place);
  }
  app_.RedrawMap(true);
}
