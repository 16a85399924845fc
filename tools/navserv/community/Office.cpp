#include "navserv/community/Office.h"

#include <fstream>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "navserv/Service.h"

namespace navserv {
namespace {

namespace fs = std::filesystem;
using enum FieldId;

// ---- Advertised places

struct KnownPlace {
  int32_t id;
  int32_t code;

  bool operator==(const KnownPlace&) const = default;
};

void TellPlace(Visit& visit, const Row& row, const fs::path& folder) {
  constexpr int kScaleClasses = 4, kLastMinute = 24 * 60 - 1;
  for (int scaleClass = 0; scaleClass < kScaleClasses; ++scaleClass) {
    const auto picture = [&](const char* ending) {
      return ReadFile(folder / (WcsToMb(row.Text(6)) + std::to_string(scaleClass) + ending)).value_or(Bytes());
    };
    OutgoingMessage message(MessageCode::kAdvPoi);
    message.Int(kKind, row.Int(0)).Int(kCode, row.Int(1)).Text(kName, row.Text(4)).Text(kText, row.Text(5));
    message.Int(kShowFrom, 0).Int(kShowTo, kLastMinute).Int(kByteValue, 0).Int(kOperation, scaleClass);
    visit.Answer(message.Blob(kPicture, picture(".bmp")).Blob(kMask, picture("_mask.bmp")));
  }
}

// Pictures are sent only to a client that lacks this code of the place. The client asks on two channels, and only
// "addp" answers.
void AnswerPlaces(Visit& visit, const OnlineMessage& request, const fs::path& folder) {
  if (visit.channel != "addp") return;
  const std::vector<Row> rows = ReadTable(folder / "adverts.txt");
  std::vector<PlaceGroup> groups;
  std::vector<WirePosition> points;
  for (const Row& row : rows) {
    groups.push_back({.id = row.Int(0), .count = 1});
    points.push_back(WirePosition::Nearest(row.Point(2)));
  }
  OutgoingMessage list(MessageCode::kAdvPoiList);
  list.Int(kVariant, kAdvertisingFormat).Array(kGroups, sizeof(PlaceGroup), BytesOf<PlaceGroup>(groups));
  visit.Answer(list.Array(kPoints, sizeof(WirePosition), BytesOf<WirePosition>(points)));
  const auto known = RecordsOf<KnownPlace>(request.Array(kPoints, sizeof(KnownPlace)).value_or(ByteSpan()));
  for (const Row& row : rows) {
    if (std::ranges::count(known, KnownPlace{row.Int(0), row.Int(1)}) == 0) TellPlace(visit, row, folder);
  }
}

void NoteStatistics(Visit& visit, const OnlineMessage& message, const fs::path& folder) {
  const ByteSpan payload = message.Blob(kData).value_or(ByteSpan());
  MemoryReader page(payload.data(), payload.size());
  for (auto places = page.Get<uint32_t>(); places > 0 && page.Good(); --places) {
    const auto id = page.Get<int32_t>();
    for (auto states = page.Get<uint32_t>(); states > 0; --states) {
      const auto [ms, state] = page.Get<std::array<uint32_t, 2>>();
      if (!page.Good()) return;
      AppendRow(folder / "shown.txt",
                {visit.login, message.Text(kName).value_or(u""), FormatWide(u"%d", message.Int(kCode).value_or(0)),
                 FormatWide(u"%d", id), FormatWide(u"%u", state), FormatWide(u"%u", ms)});
    }
  }
}

// ---- News and tariffs

void AnswerNews(Visit& visit, const OnlineMessage& request, const fs::path& folder) {
  std::vector<Row> rows = ReadTable(folder / "news.txt");
  std::erase_if(rows, [&](const Row& row) { return row.Number(1) <= request.Real(kSecondTime).value_or(0); });
  MemoryByteStream list;
  list.WriteValue(uint32_t{0});
  list.WriteValue(static_cast<uint32_t>(rows.size()));
  for (const Row& row : rows) {
    list.WriteValue(row.Int(0));
    list.WriteValue(row.Number(1));
    for (const size_t column : {2, 3, 4}) list.WriteText(row.Text(column));
    list.WriteValue(uint32_t{0});
  }
  visit.Answer(OutgoingMessage(MessageCode::kNews).Blob(kData, list.Bytes()));
}

void AnswerTariffs(Visit& visit, const OnlineMessage&, const fs::path& folder) {
  for (const Row& row : ReadTable(folder / "tariffs.txt")) {
    OutgoingMessage tariff(MessageCode::kTaxiTariff);
    tariff.Int(kVariant, row.Int(0)).Int(kMinimumPrice, row.Int(1)).Int(kIncludedKm, row.Int(2));
    visit.Answer(tariff.Int(kPricePerKm, row.Int(3)).Text(kName, row.Text(4)));
  }
}

// ---- Backups

// The login and the name come from the client, so the file name holds them in hexadecimal and can't leave the folder.
fs::path BackupPath(const Visit& visit, const OnlineMessage& message, const fs::path& folder) {
  constexpr size_t kLongestName = 24;
  std::u16string name = u"backup-";
  for (const char16_t unit : visit.login + u'|' + message.Text(kText).value_or(u"").substr(0, kLongestName)) {
    name += FormatWide(u"%04x", static_cast<uint32_t>(unit));
  }
  return folder / WcsToMb(name);
}

void StoreBackup(Visit& visit, const OnlineMessage& message, const fs::path& folder) {
  const ByteSpan data = message.Blob(kData).value_or(ByteSpan());
  std::ofstream file(BackupPath(visit, message, folder), std::ios::binary);
  // Without an answer the client keeps the item, and doesn't say that it was saved.
  if (!file.write(reinterpret_cast<const char*>(data.data()), std::ssize(data)).flush()) throw Hangup();
}

void AnswerBackup(Visit& visit, const OnlineMessage& request, const fs::path& folder) {
  OutgoingMessage item(MessageCode::kBackupItem);
  item.Text8(kUser, request.Text(kUser).value_or(u"")).Text8(kText, request.Text(kText).value_or(u""));
  if (const auto data = ReadFile(BackupPath(visit, request, folder))) item.Blob(kData, *data);
  visit.Answer(item);
}

// ---- Calls for help and orders

void NoteCall(const fs::path& file, const Visit& visit, const OnlineMessage& message, const std::u16string& last) {
  const auto text = [&](FieldId id) { return message.Text(id).value_or(u""); };
  AppendRow(file, {visit.login, FormatWide(u"%d", message.Int(kOperation).value_or(-1)), text(kName), text(kPhone),
                   text(kText), last});
}

void NoteSos(Visit& visit, const OnlineMessage& message, const fs::path& folder) {
  const GeoPoint point = message.Position();
  NoteCall(folder / "sos.txt", visit, message, point.IsSet() ? FormatWide(u"%.4f %.4f", point.lat, point.lon) : u"");
}

void NoteOrder(Visit& visit, const OnlineMessage& message, const fs::path& folder) {
  NoteCall(folder / "orders.txt", visit, message, FormatWide(u"%d", message.Int(kPrice).value_or(-1)));
}

constexpr struct {
  MessageCode code;
  void (*handle)(Visit&, const OnlineMessage&, const fs::path&);
} kHandlers[] = {
    {MessageCode::kAdvPoiList, AnswerPlaces},
    {MessageCode::kAdvPoi, NoteStatistics},
    {MessageCode::kNews, AnswerNews},
    {MessageCode::kTaxiTariff, AnswerTariffs},
    {MessageCode::kBackupUpload, StoreBackup},
    {MessageCode::kBackupItem, AnswerBackup},
    {MessageCode::kSos, NoteSos},
    {MessageCode::kTaxiOrder, NoteOrder},
};

}  // namespace

void HandleAtOffice(Visit& visit, const OnlineMessage& message, const fs::path& folder) {
  for (const auto& handler : kHandlers) {
    if (handler.code == message.code) handler.handle(visit, message, folder);
  }
}

}  // namespace navserv
