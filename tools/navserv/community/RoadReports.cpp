#include "navserv/community/RoadReports.h"

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"

namespace navserv {
namespace {

using enum FieldId;

constexpr int64_t kLifeSeconds = 3600;
constexpr double kAreaRadiusM = 100'000;

void CountIn(std::vector<ReportGroup>& groups, int32_t kind) {
  const auto kindByte = static_cast<uint8_t>(kind);
  if (groups.empty() || groups.back().kind != kindByte || groups.back().count == UINT16_MAX)
    groups.push_back({.kind = kindByte});
  ++groups.back().count;
}

ReportRecord RecordOf(GeoPoint point, int64_t time) {
  return {WirePosition::Nearest(point), static_cast<uint32_t>(time)};
}

}  // namespace

void RoadReports::Handle(Visit& visit, const OnlineMessage& message) {
  const GeoPoint point = message.Position();
  if (!point.IsSet()) return;
  if (message.code == MessageCode::kRoadReport || message.code == MessageCode::kTextReport) {
    reported_.push_back({message.Int(kKind).value_or(0), point, TimeNow(), message.Text(kText).value_or(u"")});
  }
  if (message.code == MessageCode::kReportsAround) visit.Answer(Signs(message));
  if (message.code == MessageCode::kTextsAround) visit.Answer(Texts(message));
}

// Returns the current reports near a point, sorted by kind.
std::vector<RoadReports::Report> RoadReports::Around(GeoPoint centre) {
  const int64_t now = TimeNow();
  std::erase_if(reported_, [&](const Report& report) { return now - report.time > kLifeSeconds; });
  std::vector<Report> reports = reported_;
  for (const Row& row : ReadTable(table_))
    reports.push_back({row.Int(0), row.Point(1), now - row.Int(3) * int64_t{60}, row.Text(4)});
  std::erase_if(reports, [&](const Report& report) { return GeoDistanceM(centre, report.point) > kAreaRadiusM; });
  std::ranges::stable_sort(reports, {}, &Report::kind);
  return reports;
}

OutgoingMessage RoadReports::Signs(const OnlineMessage& request) {
  const auto wishes = RecordsOf<ReportRequest>(request.Array(kRecords, sizeof(ReportRequest)).value_or(ByteSpan()));
  std::vector<ReportGroup> groups;
  MemoryByteStream points;
  for (const Report& report : Around(request.Position())) {
    if (!report.text.empty() || std::ranges::count(wishes, report.kind, &ReportRequest::kind) == 0) continue;
    CountIn(groups, report.kind);
    points.WriteValue(RecordOf(report.point, report.time));
  }
  OutgoingMessage answer(MessageCode::kReportsAround);
  answer.Array(kGroups, sizeof(ReportGroup), BytesOf<ReportGroup>(groups));
  return answer.Array(kPoints, sizeof(ReportRecord), points.Bytes());
}

OutgoingMessage RoadReports::Texts(const OnlineMessage& request) {
  std::vector<ReportGroup> groups;
  MemoryByteStream records;
  for (const Report& report : Around(request.Position())) {
    if (report.text.empty()) continue;
    CountIn(groups, report.kind);
    records.WriteValue(RecordOf(report.point, report.time));
    records.WriteText(report.text);
  }
  MemoryByteStream blob;  // The blob has the form of an array whose only element is all the records.
  blob.WriteValue(records.Size());
  blob.WriteValue(uint32_t{1});
  blob.Write(records.Bytes().data(), records.Size());
  return OutgoingMessage(MessageCode::kTextsAround)
      .Array(kGroups, sizeof(ReportGroup), BytesOf<ReportGroup>(groups))
      .Blob(kData, blob.Bytes());
}

}  // namespace navserv
