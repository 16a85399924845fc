#include "netsvc/traffic/TariRecordList.h"

#include <utility>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/wire/Crc.h"
#include "core/TrApp.h"
#include "netsvc/SrvProtRequest.h"

namespace {

constexpr ServiceInfo kPassages{.role = "passages", .usualPort = 1966, .tag = "TA09", .logName = "TAri"};
constexpr size_t kSavedRecords = 512;
constexpr size_t kRecordSize = 26;

struct FileHeader {
  std::array<char, 4> tag = {'T', 'A', 'R', 'I'};
  uint32_t version = 0;
  uint32_t crc = 0;  // It covers the list that follows.
  uint32_t size = 0;
};
static_assert(sizeof(FileHeader) == 16);

std::u16string FilePath() { return ProgramPath(u"ta.bin"); }

// Visits the fields in the order that they have on the wire and in the file.
template <class Record, class Transfer>
void ForEachField(Record& r, Transfer transfer) {
  const auto each = [&](auto&... fields) { (transfer(fields), ...); };
  each(r.mapId, r.version, r.element, r.entryTime, r.exitTime, r.coveredPercent, r.routeReference, r.startPercent,
       r.subversion);
}

std::vector<uint8_t> Encode(std::span<const TariRecord> records) {
  MemoryByteStream list;
  list.WriteValue(static_cast<uint32_t>(records.size()));
  for (const TariRecord& record : records) ForEachField(record, [&](const auto& field) { list.WriteValue(field); });
  return std::move(list.Bytes());
}

bool DecodeFile(std::span<const uint8_t> bytes, std::vector<TariRecord>& records) {
  MemoryReader file(bytes.data(), bytes.size());
  FileHeader header;
  if (!file.ReadValue(header) || header.tag != FileHeader().tag || header.version != 0) return false;
  if (header.size > file.Left() || Crc32(bytes.data() + sizeof header, header.size) != header.crc) return false;
  MemoryReader list(bytes.data() + sizeof header, header.size);
  uint32_t count = 0;
  if (!list.ReadCount(count, kRecordSize)) return false;
  records.resize(count);
  for (TariRecord& record : records) ForEachField(record, [&](auto& field) { list.ReadValue(field); });
  return true;
}

}  // namespace

// The service gives no answer: the list counts as uploaded when it has been sent. It doesn't change meanwhile.
class TariRecordList::Session final : public SrvProtRequestSession {
public:
  explicit Session(TariRecordList& owner) : SrvProtRequestSession(kPassages, UsersRequest()), owner_(owner) {}

private:
  enum Action { kSendSize = 3, kSendRecords };

  void Step(int action) override {
    Log(u"event", action);
    switch (action) {
      case kSendTag:
        // The program may have been switched offline while this still waited for its connection.
        if (!GetApp().IsReceiveUpdates()) return Fail(u"offline", action);
        return SendRequest();
      case kSendRequest:
        LogRecords(owner_.records_);
        list_ = Encode(owner_.records_);
        return SendWord(kSendSize, static_cast<uint32_t>(list_.size()));
      case kSendSize:
        return Send(kSendRecords, list_);
      case kSendRecords:
        Succeed();
        return owner_.Clear();
    }
  }
  void OnLinkError(int action, LinkOperation, LinkError) override { Fail(u"event", action); }
  void OnFailed(ErrorClass) override { owner_.Save(); }

  void LogRecords(std::span<const TariRecord> records) {
    constexpr std::u16string_view kPlaces[] = {u"fst", u"sec", u"thr"};
    Log(u"tot", std::ssize(records));
    for (size_t i = 0; i < std::min(records.size(), std::size(kPlaces)); ++i) {
      if (i == 0 || records[i].mapId != records[i - 1].mapId) Log(u"map", records[i].mapId);
      Log(std::u16string(kPlaces[i]) + (records[i].exitTime == 0 ? u"*" : u""), records[i].element);
    }
  }

  TariRecordList& owner_;
  std::vector<uint8_t> list_;
};

TariRecordList::TariRecordList(TariDataSource& source, SrvProtProcessManager& manager)
    : source_(source), manager_(manager) {
  Load();
  login_ = GetApp().GetLogin();
  manager_.AddTaskObject(TaskScheduler::kRepeat, this);
}

TariRecordList::~TariRecordList() {
  session_.Cancel();
  manager_.RemoveTask(static_cast<Task*>(this));
  Collect();
  Save();
}

// Nobody's drives are reported in the name of whoever has logged in since.
void TariRecordList::Collect() {
  source_.AppendPassages(records_);
  const std::u16string before = std::exchange(login_, GetApp().GetLogin());
  if (!before.empty() && before != login_) Clear();
}

// The power may go soon after a change of the login, and the next start couldn't tell whose drives the file holds.
bool TariRecordList::IsDueNow() { return login_ != GetApp().GetLogin(); }

Job* TariRecordList::CreateJob() {
  Collect();
  if (records_.empty() || !GetApp().IsReceiveUpdates()) return nullptr;
  session_ = manager_.AdoptSession(std::make_unique<Session>(*this));
  return session_.Get();
}

// What the file holds has gone, too, even if the last save failed and left an older one.
void TariRecordList::Clear() {
  records_.clear();
  file_.Delete(FilePath());
}

void TariRecordList::Load() {
  std::vector<uint8_t> bytes;
  if (file_.Load(FilePath(), bytes) && !DecodeFile(bytes, records_)) file_.Refuse();
}

// After a failure the passages are still in the list, and the next save tries again.
void TariRecordList::Save() {
  if (records_.empty()) return;
  const std::vector<uint8_t> list = Encode(std::span(records_).last(std::min(records_.size(), kSavedRecords)));
  MemoryByteStream file;
  file.WriteValue(FileHeader{.crc = Crc32(list.data(), list.size()), .size = static_cast<uint32_t>(list.size())});
  file.Write(list.data(), list.size());
  (void)file_.Save(FilePath(), file.Bytes().data(), file.Size());
}
