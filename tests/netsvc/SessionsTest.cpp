#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstring>

#include "Online.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/wire/Digest.h"
#include "netsvc/MsgRelaySession.h"
#include "netsvc/traffic/JuxiSession.h"
#include "netsvc/traffic/TariRecordList.h"
#include "netsvc/update/RscUploader.h"
#include "support/TempDevice.h"

namespace {

Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// The frame of the tests' user. What follows the service code is given.
Bytes Frame(std::string_view mask, std::string_view rest) {
  Bytes body = Hex(mask) + Hex("02 6100 6200  03 7800 7900 7A00  00100000") + Hex(rest);
  body.resize((body.size() + 15) / 16 * 16);
  const uint32_t digest = DigestCrc32(body);
  ScrambleBuffer(digest, body);
  Bytes head = {static_cast<uint8_t>(body.size() / 16), 0, 0, 0, 0};
  std::memcpy(&head[1], &digest, 4);
  return head + body;
}

size_t OpenFiles() { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); }

// A port that answers nobody, as a machine that is switched off does: its queue for one caller is full.
class SilentPort {
public:
  SilentPort() {
    sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    auto* const name = reinterpret_cast<sockaddr*>(&address);
    const bool isFull = bind(listener_, name, size) == 0 && listen(listener_, 0) == 0 &&
                        getsockname(listener_, name, &size) == 0 && connect(caller_, name, size) == 0;
    EXPECT_TRUE(isFull);
    port = ntohs(address.sin_port);
  }
  ~SilentPort() {
    close(caller_);
    close(listener_);
  }
  uint16_t port = 0;

private:
  const int listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const int caller_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

struct SessionsTest : testing::Test,
                      TempDevice,
                      Online,
                      DataRequestClient,
                      DownloadListener,
                      JamDownloadSink,
                      MsgRelayClient,
                      TariDataSource {
  void OnData(std::u16string_view, std::span<const uint8_t> bytes, const SrvProtRequest&) override { OnAnswer(bytes); }
  void OnAnswer(std::span<const uint8_t> bytes) override {
    data.assign(bytes.begin(), bytes.end());
    ends.push_back(ErrorClass::kOk);
  }
  void OnError(ErrorClass error) override { ends.push_back(error); }
  void OnProgress(const CatalogItem&, uint32_t) override {}
  void OnDownloaded(const CatalogItem&, std::u16string_view path) override {
    ReadWholeFile(path, data);
    ends.push_back(ErrorClass::kOk);
  }
  void OnDownloadFailed(const CatalogItem&, ErrorClass error) override { ends.push_back(error); }
  void OnChunk(const JamChunk& chunk) override {
    chunks.push_back(chunk);
    data.assign(chunk.payload.begin(), chunk.payload.end());
  }
  void OnUpdateEnd() override { ends.push_back(ErrorClass::kOk); }
  void OnUpdateError(ErrorClass error) override { ends.push_back(error); }
  void AppendPassages(std::vector<TariRecord>& records) override {
    records.insert(records.end(), passages.begin(), passages.end());
    passages.clear();
  }

  // How it ended, which it must do exactly once.
  ErrorClass Run(std::unique_ptr<SrvProtSession> session) {
    ends.clear();
    const SessionHandle handle = manager.AddSession(std::move(session));
    RunSeconds(4);
    EXPECT_EQ(ends.size(), 1u) << History();
    EXPECT_FALSE(handle.IsRunning());
    return ends.empty() ? ErrorClass::kLogic : ends[0];
  }
  std::unique_ptr<SrvProtSession> Catalog() { return ResCatalog::CreateSession(*this, UsersRequest(), kMapsQuery); }
  std::unique_ptr<SrvProtSession> Download(uint32_t size, std::u16string name = u"land.trmap") {
    CatalogItem item;
    item.kind = CatalogItem::kMap;
    item.resourceId = item.number = 1;
    item.fileName = name;
    item.fileSize = size;
    item.version = 4;
    item.subversion = 2;
    return std::make_unique<RscUploader>(*this, UsersRequest(), item, GetProgramDir());
  }
  std::unique_ptr<SrvProtSession> Jams() {
    const JuxiChartEntry chart = {
        .chart = 5, .mapId = 7, .version = 3, .subversion = 1, .stamp = 9, .wanted = 7, .updateVersion = 2};
    return std::make_unique<JuxiSession>(*this, UsersRequest(), std::vector{chart});
  }
  void Offer(const Bytes& file) {
    server.Put("catalog.txt", "4|7|4|2|Ab|land.trmap\n");
    server.Put("land.trmap", file);
  }

  std::vector<ErrorClass> ends;
  Bytes data;
  std::vector<JamChunk> chunks;
  std::vector<TariRecord> passages;
};

}  // namespace

TEST(Request, FrameIsTheAgreedOne) {
  SrvProtRequest request;
  request.service = 4096;
  EXPECT_EQ(request.Encode(), Hex("01 F0 99 4B 34 6E 65 0D 6E B4 8A 63 30 3C 75 90 65 27 00 25 85"));

  request.login = std::u16string(60, u'a');
  EXPECT_EQ(request.Encode().size(), 5u + 96);  // 39 characters of it
  request.login.clear();
  request.blob1 = Bytes(245);  // a body of 256 bytes, of which the digest covers none
  const uint32_t ofNothing = DigestCrc32({});
  EXPECT_EQ(std::memcmp(&request.Encode()[1], &ofNothing, 4), 0);
  request.blob1 = Bytes(255);
  EXPECT_TRUE(request.Encode().empty());
}

TEST_F(SessionsTest, CatalogExchangeByteForByte) {
  Offer(Hex("010203"));
  EXPECT_EQ(Run(Catalog()), ErrorClass::kOk);
  const navserv::Exchange exchange = server.Exchanges("catalog").at(0);
  EXPECT_EQ(exchange.received, Hex("'RSC1'") + Frame("67010000", "04001500 00000000709EE340 00000000"));
  EXPECT_EQ(exchange.sent, Hex("0100 72000000 'TrRD' 0000 01000000"
                               "04000000 00000000 07000000 01000000 01000000"
                               "00000000 02000000 4100 6200 0A000000 6C00 6100 6E00 6400 2E00 7400 7200 6D00 6100 7000"
                               "03000000 04000000 02000000 0000000000000000 0000000000000000 00000000 00000000"
                               "00 00000000 00 00 00 00000000"));
  std::vector<CatalogItem> items;
  MemoryReader whole(data.data(), data.size()), cut(data.data(), data.size() - 1);
  ASSERT_TRUE(ResCatalog::ReadStream(whole, items));
  ASSERT_EQ(items.size(), 1u);
  EXPECT_EQ(std::tuple(items[0].mapId, items[0].title, items[0].fileName, items[0].fileSize, items[0].subversion),
            std::tuple(7u, u"Ab", u"land.trmap", 3u, 2u));
  EXPECT_FALSE(ResCatalog::ReadStream(cut, items));
  EXPECT_NE(History().find("RscCtlg user: L\"ab\" T\"0x1000\" 0 ok"), std::string::npos);
  EXPECT_EQ(History().find("xyz"), std::string::npos);
}

TEST_F(SessionsTest, ItemExchangeByteForByte) {
  Offer(Hex("010203"));
  EXPECT_EQ(Run(Download(3)), ErrorClass::kOk);
  EXPECT_EQ(data, Hex("010203"));
  const navserv::Exchange exchange = server.Exchanges("items").at(0);
  EXPECT_EQ(exchange.received,
            Hex("'RSU2'") + Frame("67010000", "01000000 00000000709EE340 04000000") + Hex("FF7F0000 00000000"));
  EXPECT_EQ(exchange.sent, Hex("0100 03000000 03000000 010203"));
}

TEST_F(SessionsTest, JamExchangeByteForByte) {
  server.Put("7.upd", Hex("'CUPD' 04000000 03000000"));
  const SessionHandle handle = manager.AddSession(Jams());
  RunSeconds(2);
  platform::SetUtcMicros(kStartSeconds * 1'000'000 - 1'001'000);
  RunSeconds(1);
  const navserv::Exchange exchange = server.Exchanges("jams").at(0);
  EXPECT_EQ(exchange.received, Hex("'VM08'") + Frame("67000000", "FFFFFFFF 00000000709EE340") +
                                   Hex("24000000 01000000 07000000 0300 0100 09000000 00000000 07000000"
                                       "00000000 02000000 00000000"));
  EXPECT_EQ(exchange.sent, Hex("0100 31000000 0A 00000000 07000000 01000000 03000000 03000000 00000000709EE340"
                               "00000000 00000000 'CUPD' 04000000 03000000  00000000"));
  ASSERT_EQ(chunks.size(), 1u);
  EXPECT_EQ(std::tuple(chunks[0].chart, chunks[0].type, chunks[0].version, chunks[0].time),
            std::tuple(5, JamChunk::kUpdate, 3u, 40179.5));
  EXPECT_EQ(data, Hex("'CUPD' 04000000 03000000"));
  EXPECT_EQ(ends, std::vector{ErrorClass::kOk});
}

TEST_F(SessionsTest, RelayCarriesAPacketEachWay) {
  const auto relay = [&](std::string_view reply) {
    Script(Hex(reply));
    return Run(std::make_unique<MsgRelaySession>(*this, Hex("05000000 AA")));
  };
  std::ofstream(Root() + "/Navi/servers.ini") << "relay=somewhere\n";
  EXPECT_EQ(relay("06000000 BBCC"), ErrorClass::kOk);
  EXPECT_EQ(scripted.sent, Hex("'BB01' 05000000 AA"));
  EXPECT_EQ(data, Hex("06000000 BBCC"));
  EXPECT_NE(History().find("TrMS somewhere 1984 ok"), std::string::npos);
  EXPECT_EQ(relay("04000000"), ErrorClass::kOk);
  EXPECT_EQ(data, Hex("04000000"));
  for (const char* reply : {"00000000", "01000000", "03000000", "FFFFFFFF", "06000000 BB"}) {
    EXPECT_NE(relay(reply), ErrorClass::kOk) << reply;
  }
}

TEST_F(SessionsTest, PassagesReachTheServerOnceAlsoAfterAnOutageAndARestart) {
  const TariRecord passage = {7, 3, 1, -2, 5, 0x100, 0x200, 90, 10};
  server.SetFault("passages", {Fault::kRefuse});
  {
    TariRecordList list(*this, manager);
    passages = {passage};
    RunSeconds(70);
    passages = {passage};  // since the last try
  }
  server.SetFault("passages", {});
  app.receivesUpdates = false;
  {
    TariRecordList list(*this, manager);
    RunSeconds(40);
    EXPECT_TRUE(server.Exchanges("passages").empty());
    app.receivesUpdates = true;
    RunSeconds(100);
  }
  TariRecordList list(*this, manager);
  RunSeconds(40);

  const std::vector<navserv::Exchange> exchanges = server.Exchanges("passages");
  ASSERT_EQ(exchanges.size(), 1u);
  const Bytes record = Hex("07000000 0300 FEFFFFFF 00010000 00020000 5A 05000000 0A 0100");
  EXPECT_EQ(exchanges[0].received,
            Hex("'TA09'") + Frame("47000000", "00000000709EE340") + Hex("38000000 02000000") + record + record);
  EXPECT_EQ(server.Get("passages.txt"), "7 -2 256 512\n7 -2 256 512\n");
}

TEST_F(SessionsTest, PassagesStayHereWhenTheProgramGoesOfflineWhileTheyWaitForTheirConnection) {
  Script({});
  passages = {{.element = 1}};
  TariRecordList list(*this, manager);
  for (int second = 0; second < 5; ++second) {
    clock.Advance(1001);
    root.Tick(platform::TickCount());
  }
  app.receivesUpdates = false;
  scripted.Run();  // Only now does the network answer.
  EXPECT_EQ(scripted.sent, Hex("'TA09'"));
}

TEST_F(SessionsTest, OnlyTheNewestPassagesOutlastTheProgram) {
  for (int32_t element = 1; element <= 513; ++element) passages.push_back({.element = element});
  { TariRecordList ending(*this, manager); }
  TariRecordList list(*this, manager);
  RunSeconds(4);
  server.Exchanges("passages");
  const std::string lines = server.Get("passages.txt");
  EXPECT_EQ(std::ranges::count(lines, '\n'), 512);
  EXPECT_TRUE(lines.starts_with("0 2 "));
}

TEST_F(SessionsTest, AddressesAreTriedInTheirOrderAndNoOthers) {
  Offer(Hex("01"));
  server.SetFault("items", {Fault::kRefuse});
  std::ofstream(Root() + "/Navi/servers.ini")
      << "# jams=127.0.0.1:" << server.Port("jams") << "\r\nCatalog = 127.0.0.1:" << server.Port("items")
      << ", bad:port, localhost:" << server.Port("catalog") << "\r\n";
  EXPECT_EQ(Run(Catalog()), ErrorClass::kOk);
  EXPECT_NE(History().find("on conn sock 5 - failed (net error)"), std::string::npos);
  EXPECT_EQ(Run(Jams()), ErrorClass::kNet);
  EXPECT_NE(History().find("JUXI No more IP addr"), std::string::npos);
  EXPECT_EQ(History().find("JUXI conn inet"), std::string::npos);
}

TEST_F(SessionsTest, AnAddressThatDoesNotAnswerGivesWayToTheNext) {
  const SilentPort silent;
  Offer(Hex("01"));
  std::ofstream(Root() + "/Navi/servers.ini")
      << "catalog=127.0.0.1:" << silent.port << ", 127.0.0.1:" << server.Port("catalog") << "\n";
  const SessionHandle handle = manager.AddSession(Catalog());
  for (int tick = 0; tick < 3; ++tick) {
    clock.Advance(1001);
    root.Tick(platform::TickCount());
  }
  const uint32_t start = platform::TickCount();
  WaitForTimeouts(100);
  EXPECT_EQ(ends, std::vector{ErrorClass::kOk});
  EXPECT_LT(platform::TickCount() - start, 90'000u);
}

TEST_F(SessionsTest, RefusalsHaveTheirClasses) {
  using enum ErrorClass;
  const std::pair<uint32_t, ErrorClass> cases[] = {{0, kUnknown},     {6, kInvalidData},  {7, kAccessDenied},
                                                   {9, kLogic},       {10, kInvalidData}, {12, kDatabase},
                                                   {0xFFFF, kUnknown}};
  for (const auto& [code, error] : cases) {
    for (const char* role : {"catalog", "jams"}) server.SetFault(role, {Fault::kCode, code});
    EXPECT_EQ(Run(Catalog()), error) << code;
    EXPECT_EQ(Run(Jams()), error) << code;
  }
}

TEST_F(SessionsTest, ACutAtAnyByteFailsOnceAndLeaksNothing) {
  server.Put("7.upd", Hex("'CUPD' 04000000 03000000"));
  server.SetFault("jams", {Fault::kTrickle});
  ASSERT_EQ(Run(Jams()), ErrorClass::kOk);
  const size_t whole = server.Exchanges("jams").at(0).sent.size();
  ASSERT_TRUE(TcpSocket::WaitForWorkers(2000));
  const size_t files = OpenFiles();
  for (uint32_t cut = 0; cut < whole; ++cut) {
    server.SetFault("jams", {Fault::kCut, cut});
    EXPECT_EQ(Run(Jams()), ErrorClass::kNet) << cut;
  }
  server.Exchanges("jams");
  EXPECT_TRUE(TcpSocket::WaitForWorkers(2000));
  EXPECT_EQ(OpenFiles(), files);
}

TEST_F(SessionsTest, AStallEndsAtTheTimeLimitOrWhenTheClientGoes) {
  server.SetFault("jams", {Fault::kStall, 1});
  SessionHandle handle = manager.AddSession(Jams());
  RunSeconds(160);
  EXPECT_TRUE(ends.empty());
  WaitForTimeouts();
  EXPECT_EQ(ends, std::vector{ErrorClass::kNet});

  ends.clear();
  server.Exchanges("jams");
  handle = manager.AddSession(Jams());
  RunSeconds(4);
  handle = manager.AddSession(Jams());  // gives up the running one
  handle.Cancel();                      // and one that never started
  EXPECT_TRUE(TcpSocket::WaitForWorkers(2000));
  RunSeconds(200);
  EXPECT_TRUE(ends.empty());
  EXPECT_TRUE(manager.GetRunningJobs().empty());
}

TEST_F(SessionsTest, ImpossibleAnswersAreRefused) {
  using enum ErrorClass;
  const std::string tail = "00000000 00000000 0000000000000000 00000000 00000000 00000000";
  const std::pair<std::string, ErrorClass> jams[] = {
      {"0100 00000000", kOk},
      {"0100 25000000 00 00000000 07000000 02000000" + tail, kOk},
      {"0100 17000000", kUnknown},
      {"0100 00000001", kUnknown},
      {"0100 25000000 00 00000000 07000000 03000000" + tail, kInvalidData},
      {"0100 25000000 00 01000000 07000000 00000000" + tail, kInvalidData},
      {"0100 25000000 00 00000000 08000000 00000000" + tail, kInvalidData},
      {"0100 24000000 00 00000000 07000000 00000000" + tail, kInvalidData},
  };
  for (const auto& [reply, error] : jams) {
    Script(Hex(reply));
    EXPECT_EQ(Run(Jams()), error) << reply;
  }
  for (const char* reply : {"0100 00000000", "0100 FFFFFFFF"}) {
    Script(Hex(reply));
    EXPECT_EQ(Run(Catalog()), kUnknown) << reply;
  }
  for (const char* reply : {"0100 04000000", "0100 03000000 00000000", "0100 03000000 00000001"}) {
    Script(Hex(reply));
    EXPECT_EQ(Run(Download(3)), kUnknown) << reply;
  }
}

TEST_F(SessionsTest, ADownloadCutInAnyBlockResumesAtItsOffset) {
  constexpr uint32_t kBlock = RscUploader::kBlockSize;
  Bytes file(3 * kBlock + 100);
  for (size_t i = 0; i < file.size(); ++i) file[i] = static_cast<uint8_t>(i * 7 + i / 251);
  Offer(file);
  const std::string partial = Root() + "/Navi/land.trmap.1.4.2.upl";
  const auto download = [&] { return Run(Download(static_cast<uint32_t>(file.size()))); };
  const auto askedOffset = [&] {
    const Bytes asked = server.Exchanges("items").back().received;
    return MemoryReader(&asked.back() - 3, 4).Get<uint32_t>();
  };
  for (uint32_t block = 0; block < 4; ++block) {
    std::filesystem::remove(partial);
    server.SetFault("items", {Fault::kCut, 6 + block * (kBlock + 4) + 50}, 1);
    EXPECT_EQ(download(), ErrorClass::kUnknown);
    EXPECT_EQ(download(), ErrorClass::kOk);
    EXPECT_EQ(askedOffset(), block * kBlock);
    EXPECT_TRUE(data == file);
  }
  // A whole file needs no connection; a torn block, or a file that is too long, means a new beginning.
  const size_t connections = server.Exchanges("items").size();
  EXPECT_EQ(download(), ErrorClass::kOk);
  EXPECT_EQ(server.Exchanges("items").size(), connections);
  for (const uint32_t size : {kBlock + 1, 4 * kBlock}) {
    std::filesystem::resize_file(partial, size);
    EXPECT_EQ(download(), ErrorClass::kOk);
    EXPECT_EQ(askedOffset(), 0u);
    EXPECT_TRUE(data == file);
  }
}

// A power cut leaves a file that lacks the end of a block, and what wasn't on the disk yet reads as zeroes.
TEST_F(SessionsTest, AfterAPowerCutADownloadGoesOnAtItsLastWholeMegabyte) {
  constexpr uint32_t kBlock = RscUploader::kBlockSize, kSynced = RscUploader::kSyncedSize;
  Bytes file(2 * kSynced + 3 * kBlock + 1);
  for (size_t i = 0; i < file.size(); ++i) file[i] = static_cast<uint8_t>(i * 7 + i / 251 + 1);
  Offer(file);
  const std::string partial = Root() + "/Navi/land.trmap.1.4.2.upl";
  struct Cut {
    uint32_t written, good;
  };
  for (const Cut cut : {Cut{kSynced - 1, 0}, {kSynced + kBlock - 1, kSynced}, {2 * kSynced - 1, kSynced}}) {
    SCOPED_TRACE(cut.written);
    Bytes left(file.begin(), file.begin() + cut.good);
    left.resize(cut.written);
    std::ofstream(partial, std::ios::binary).write(reinterpret_cast<const char*>(left.data()), cut.written);
    EXPECT_EQ(Run(Download(static_cast<uint32_t>(file.size()))), ErrorClass::kOk);
    const Bytes asked = server.Exchanges("items").back().received;
    EXPECT_EQ(MemoryReader(&asked.back() - 3, 4).Get<uint32_t>(), cut.good);
    EXPECT_TRUE(data == file);
  }
}

TEST_F(SessionsTest, NamesFromTheServerStayInTheirFolder) {
  Offer(Hex("010203"));
  for (const char16_t* name :
       {u"..\\out.trmap", u"../out.trmap", u"\\out.trmap", u"C:out.trmap", u"a/b.trmap", u"a.tr"}) {
    EXPECT_EQ(Run(Download(3, name)), ErrorClass::kUnknown);
  }
  EXPECT_TRUE(server.Exchanges("items").empty());
  EXPECT_TRUE(FindFilesRecursive(u"\\", u"*.upl", FindKind::kFiles, true).empty());
}
