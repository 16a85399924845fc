// Packets as the wire has them, written out by hand, and what the client makes of odd ones.
#include <cstring>
#include <filesystem>

#include "Driver.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Cp1251.h"
#include "TrUtils/text/WideString.h"
#include "netsvc/Online.h"
#include "support/CommunityPeer.h"
#include "support/TempDevice.h"

namespace {

using enum FieldId;
using Code = MessageCode;
using Texts = std::vector<std::u16string>;

// A message from the user 17, "Ян", then a position of his.
const Bytes kAnswer = Hex(
    "0301 0000 'SMrT' 00000000 34000000 02000000 00000000 00000000 02000000 00100000 00000000000000000000000000000000"
    "63000000 06000000 03000000"
    "  01000000 AAAAAAAA 05000000 AAAAAAAA 54000000 AAAAAAAA"
    "  07000000 00000000 04000000 00000000 57000000 00000000"
    "  1D000000 00000000 0A000000 00000000 11000000 00000000"
    "  DFED00  1404 3004 2000 1621 3100 0000"
    "6C000000 01000000 04000000"
    "  1D000000 00000000 01000000 00000000 11000000 00000000"
    "  19000000 00000000 01000000 00000000 F4494F00 00000000"
    "  1A000000 00000000 01000000 00000000 ABAACAFF 00000000"
    "  04000000 00000000 03000000 00000000 00000000 709EE340");
constexpr size_t kErrorWord = 8, kFirstOffset = 12, kCount = 28, kFirstLength = 52, kFieldCount = 60, kTextKind = 96,
                 kTextOffset = 104, kSecondLength = 151;

struct Packets : testing::Test, TempDevice, Online {};

TEST_F(Packets, OneInEachDirection) {
  Driver driver(manager, u"12-34-Я");
  RunSeconds(20);
  driver.client.contacts.users.AddUser(u"Jan", u"17", u"All")->id = 17;
  Script(kAnswer);
  driver.client.texts.Send(u"Ян", u"Да", {55.75, -37.5});
  RunSeconds(1);
  EXPECT_EQ(scripted.sent, Hex("'BB01' C1000000 'SMrT' 00000000 34000000 02000000 00000000 00000000 01000000 00100000"
                               "'1234' DF 0000000000000000000000"
                               "8D000000 06000000 05000000"
                               "  01000000 00000000 05000000 00000000 84000000 00000000"
                               "  07000000 00000000 04000000 00000000 87000000 00000000"
                               "  06000000 00000000 01000000 00000000 14000000 00000000"
                               "  19000000 00000000 01000000 00000000 F4494F00 00000000"
                               "  1A000000 00000000 01000000 00000000 ABAACAFF 00000000"
                               "  DFED00  1404 3004 0000"));
  RunSeconds(1);
  EXPECT_EQ(driver.shown, Texts{u"from:Jan\nДа №1"});
  EXPECT_EQ(driver.client.texts.history.Select().back()->user, u"Ян");
  const PositionReport& report = driver.client.contacts.users.FindById(17)->report;
  EXPECT_NEAR(report.point.lat, 55.75, 2e-5);
  EXPECT_NEAR(report.point.lon, -37.5, 2e-5);
  EXPECT_EQ(report.time, 40179.5);
}

TEST(PacketParsing, StopsAtTheFirstDamage) {
  const struct {
    std::vector<std::pair<size_t, uint32_t>> words;
    size_t handled;
  } kCases[] = {
      {{}, 2},
      {{{kErrorWord, 1}}, 0},
      {{{kFirstOffset, 0xFFFFFFF8}}, 0},
      {{{kCount, 0xFFFFFFFF}}, 2},
      {{{kCount, 0xFFFFFFFF}, {kFirstLength, 0}, {kFieldCount, 0}}, 0},
      {{{kFieldCount, 0x0AAAAAAB}}, 0},  // times 24 is 8 in 32 bits
      {{{kTextOffset, 0xFFFFFFFF}}, 0},
      {{{kTextOffset, 206}}, 0},  // the packet's last byte
      {{{kTextKind, 7}}, 0},
      {{{kTextKind, 8}}, 0},
      {{{kTextKind, 8}, {kTextOffset, 8}}, 0},  // a blob whose length is 3
      {{{kSecondLength, 160}}, 1},
      {{{kSecondLength + 8, 5}}, 1},
  };
  for (const auto& [words, handled] : kCases) {
    Bytes packet = kAnswer;
    for (const auto& [at, word] : words) std::memcpy(&packet[at], &word, sizeof word);
    EXPECT_EQ(MessagesOf(packet).size(), handled) << testing::PrintToString(words);
  }
  for (size_t size = 0; size < kAnswer.size(); ++size) {
    const Bytes packet(kAnswer.begin(), kAnswer.begin() + size);
    EXPECT_LE(MessagesOf(packet).size(), 1u);
    EXPECT_TRUE(IsAcceptingPacket(packet));  // A short one has nothing to tell, but refuses nothing.
  }
}

TEST(PacketBuilding, MarksWhatIsAbsentAndCutsNames) {
  OutgoingMessage built(Code::kSos);
  built.Position({-0.000011, -0.0000107})
      .Real(kTime, DBL_MAX)
      .IntIfSet(kUser, -1)
      .Text8(kLogin, std::u16string(300, u'ё'));
  const Bytes encoded[] = {built.Encode()};
  const Bytes packet = MakePacket({}, encoded);
  const OnlineMessage message = MessagesOf(packet).at(0);
  EXPECT_TRUE(message.Has(kLatitude) && !message.Int(kLatitude));
  EXPECT_EQ(message.Int(kLongitude), 0);
  EXPECT_TRUE(message.Has(kTime) && !message.Real(kTime));
  EXPECT_FALSE(message.Has(kUser));
  EXPECT_EQ(message.Text(kLogin), std::u16string(127, u'ё'));
  EXPECT_FALSE(message.Blob(kLogin));

  EXPECT_EQ(WcsToCp1251(u"АяЁё№…é\u0141"), "\xC0\xFF\xA8\xB8\xB9\x85\xE9?");
  EXPECT_EQ(Cp1251ToWcs("\xC0\xFF\xA8\xB8\xB9\x85\xAA"), u"АяЁё№…\u00AA");
}

TEST_F(Packets, AContactsRecordSetsItsSwitches) {
  Driver driver(manager, u"ann");
  const auto record = [] { return OutgoingMessage(ContactOperation::kList).Int(kUser, 5).Text8(kName, u"Ева"); };
  driver.Receive(record().Text(kLogin, u"eve").Int(kKind, 0x00030001).Int(kAvatar, 1).Int(kCode, 2));
  const UserRecord& user = *driver.Friend(u"eve");
  EXPECT_EQ(std::tuple(user.name, user.key, user.permissionMask, user.myPermissions, user.showOnMap, user.writeTrack,
                       user.isWoman),
            std::tuple(u"Ева", u"5", 1, 3, false, false, true));
  driver.Receive(record().Int(kKind, 0xFFFF0003).Word(kCode, FieldKind::kInt, 0xFFFFFFFF));
  EXPECT_EQ(std::tuple(user.permissionMask, user.myPermissions, user.showOnMap, user.IsActive()),
            std::tuple(3, 3, true, false));
}

TEST_F(Packets, FieldsOfTheWrongKindOrSizeCountAsMissing) {
  Driver driver(manager, u"ann");
  driver.Receive(OutgoingMessage(Code::kRouteOffer).Int(kRecords, 0x1000));
  driver.Receive(OutgoingMessage(Code::kRouteOffer).Array(kRecords, 8, Bytes(560)));
  driver.Receive(OutgoingMessage(Code::kReportsAround).Array(kPoints, 24, Bytes(24)));
  driver.Receive(OutgoingMessage(Code::kTextsAround).Blob(kData, Hex("FFFFFFFF 01000000 00")));
  driver.Receive(
      OutgoingMessage(Code::kText).Int(kLogin, 0x1000).Int(kText, 0x1000).Word(kUser, FieldKind::kServerInt, 17));
  RunSeconds(4);
  EXPECT_EQ(driver.shown, Texts{u"from:17\n"});
  EXPECT_EQ(driver.reportCount + driver.textRecords.size(), 0u);
}

TEST_F(Packets, MonitoredObjectsAreAskedAboutAndTheirNotesExpire) {
  EXPECT_TRUE(WriteUtf16File(u"A\r\n\r\nB\r\n", ProgramPath(u"operators.txt")));
  Driver driver(manager, u"ann");
  driver.client.SetServiceMask(kChannelMonitoring);
  const Bytes note =
      Hex("01000000 0000000000004C40 0000000000004340 00000000 809EE340 02000000 4800 6900");  // until midnight
  driver.Receive(
      OutgoingMessage(Code::kItemList).Text8(kUser, u"B").Int(kKind, 3).Real(kTime, 40179.25).Blob(kData, note));
  driver.Receive(OutgoingMessage(Code::kMapNote).Text(kText, u"Old"));
  EXPECT_EQ(driver.notes, (Texts{u"Hi", u"Old"}));
  RunSeconds(20);
  EXPECT_EQ(driver.notes, Texts{u"Hi"});

  const SentMessages sent(server, "mess", u"ann");
  std::map<std::u16string, double> asked;
  for (const OnlineMessage& message : sent.WithCode(Code::kItemList))
    asked[*message.Text(kUser)] = *message.Real(kSecondTime);
  EXPECT_EQ(asked, (std::map<std::u16string, double>{{u"ann", 0}, {u"A", 0}, {u"B", 40179.25}}));
}

// ---- The client's files

TEST_F(Packets, TheHistoryKeepsItsSlotsAndWhatPrecedesDamage) {
  const std::u16string path = ProgramPath(u"messhistory.txt");
  const Bytes file =
      Hex("00FF00FF 02000000 03000000  01 06000000 00000000709EE340 01 01000000 4100 02000000 1404 3004  00"
          "01 0B000000 00000000709EE340 00 00000000 01000000 7800");
  EXPECT_TRUE(WriteWholeFile(path, file.data(), file.size()));
  MessageHistory history;
  ASSERT_TRUE(history.Load(path));
  ASSERT_EQ(history.Select().size(), 2u);
  EXPECT_EQ(*history.Select(u"a").at(0), (HistoryRecord{40179.5, Code::kText, u"A", u"Да", true}));
  Bytes saved;
  ASSERT_TRUE(history.Save(path) && ReadWholeFile(path, saved));
  EXPECT_EQ(saved, file);

  const size_t files = ListFiles(GetProgramDir(), u"messhistory*").size();
  EXPECT_TRUE(WriteWholeFile(path, file.data(), file.size() - 1));
  EXPECT_TRUE(history.Load(path));
  EXPECT_EQ(history.Select().size(), 1u);
  ASSERT_TRUE(history.Save(path));
  EXPECT_EQ(ListFiles(GetProgramDir(), u"messhistory*").size(), files + 1);

  saved[4] = 1;
  EXPECT_TRUE(WriteWholeFile(path, saved.data(), saved.size()));
  EXPECT_FALSE(history.Load(path));
  EXPECT_EQ(history.Select().size(), 1u);
}

TEST_F(Packets, NewMessagesAreAppendedToTheHistory) {
  const std::u16string path = ProgramPath(u"messhistory.txt");
  MessageHistory history;
  EXPECT_FALSE(history.Load(path));
  const auto save = [&](std::u16string_view text) {
    history.Add({40179.5, Code::kText, u"A", std::u16string(text), true});
    EXPECT_TRUE(history.SaveNew());
    Bytes saved;
    EXPECT_TRUE(ReadWholeFile(path, saved));
    return saved;
  };
  const Bytes first = save(u"1");
  Bytes marked = first;
  marked.back() = 1;  // The old text now has another letter, which only a rewrite would replace.
  EXPECT_TRUE(WriteWholeFile(path, marked.data(), marked.size()));
  const Bytes second = save(u"2");
  EXPECT_TRUE(std::equal(marked.begin() + 12, marked.end(), second.begin() + 12));
  EXPECT_EQ(std::filesystem::status(platform::HostPath(path)).permissions(), std::filesystem::perms(0600));

  // A power cut before the new count was written leaves bytes behind the last message, and the next one takes their place.
  Bytes cut = second;
  cut[8] = 1;
  EXPECT_TRUE(WriteWholeFile(path, cut.data(), cut.size()));
  EXPECT_TRUE(history.Load(path));
  EXPECT_EQ(history.Select().size(), 1u);
  save(u"3");
  MessageHistory restarted;
  EXPECT_TRUE(restarted.Load(path));
  ASSERT_EQ(restarted.Select().size(), 2u);
  EXPECT_EQ(restarted.Select()[1]->text, u"3");
}

TEST_F(Packets, TheProfileIsWrittenAsItWasRead) {
  const std::u16string path = ProgramPath(u"profile.dat");
  const Bytes file =
      Hex("01000000 01000000 5000 01000000  01000000 4700 30000000 02000000 01000000  01000000 4D00 10000000");
  EXPECT_TRUE(WriteWholeFile(path, file.data(), file.size()));
  UserProfile profile;
  ASSERT_TRUE(profile.Load(path));
  EXPECT_EQ(profile.groups, (std::vector<OnlineCategory>{{u"G", 0x30, 2, {{u"M", 0x10}}}}));
  Bytes saved;
  ASSERT_TRUE(profile.Save(path) && ReadWholeFile(path, saved));
  EXPECT_EQ(saved, file);
}

}  // namespace
