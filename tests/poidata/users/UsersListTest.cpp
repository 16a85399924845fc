#include "poidata/users/UsersList.h"

#include <gtest/gtest.h>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/WideString.h"
#include "platform/Clock.h"
#include "support/TempDevice.h"

namespace {

struct Users : testing::Test, TempDevice, UsersListObserver, ZoneObserver {
  void OnUserAdded(UserRecord& user) override { told += u"+" + user.key; }
  void OnUserRemoved(UserRecord& user) override { told += u"-" + user.key; }
  void OnStayZoneReentered(UserRecord&, const Zone&) override { told += u" back"; }
  void OnStayZoneLeft(UserRecord&, const Zone&) override { told += u" away"; }
  void OnAlertZoneEntered(UserRecord&, const Zone&) override { told += u" in"; }
  void OnAlertZoneLeft(UserRecord&, const Zone&) override { told += u" out"; }

  platform::TestClock clock{0, 1'262'347'200'000'000};
  std::u16string told;
  ZonesStore zones;
  UsersList users{zones};
};

TEST_F(Users, TheFirstListReplacesAndLaterOnesMerge) {
  const Subscription subscription = users.AddObserver(*this);
  const UserRecord* old = users.AddUser(u"Old", u"key", u"");
  EXPECT_EQ(users.AddUser(u"Other", u"KEY", u""), old);
  EXPECT_FALSE(users.AddUser(u"", u"1", u"All", UsersList::kReplaceOnce));
  users.AddUser(u"Ann", u"1", u"All", UsersList::kReplaceOnce)->id = 1;
  users.AddUser(u"Bob", u"2", u"All", UsersList::kReplaceOnce)->nickname = u"bob";
  EXPECT_TRUE(users.RemoveById(1));
  EXPECT_EQ(told, u"+key-key+1+2-1");
  EXPECT_TRUE(users.FindByNickname(u"bob") && !users.FindByNickname(u"Bob"));
}

TEST_F(Users, TheMarkerFollowsAgeFlagsAndAvatar) {
  const struct {
    int ageSeconds;
    uint32_t flags;
    bool isWoman;
    int kind;
  } kCases[] = {{151, 3, false, 0}, {-151, 0, true, 10}, {150, 3, false, 1}, {-150, 2, true, 13}, {0, 4, false, 2}};
  for (const auto& [ageSeconds, flags, isWoman, kind] : kCases) {
    UserRecord user;
    user.isWoman = isWoman;
    user.report = {.flags = flags, .time = UnixToOle(TimeNow() - ageSeconds)};
    EXPECT_EQ(user.GetMarkerKind(), kind) << ageSeconds;
  }
}

TEST_F(Users, NearOnesComeNearestFirst) {
  for (const auto& [id, lat] : {std::pair(1, 50.008), {2, 50.002}, {3, 50.010}}) {
    users.AddUser(u"User", {std::u16string(1, u'0' + id)}, u"")->id = id;
    users.UpdatePositionById(id, {.point = {lat, 10}});
  }
  const std::vector<UserHit> hits = users.FindNear({50, 10}, 1);
  ASSERT_EQ(hits.size(), 2u);
  EXPECT_TRUE(hits[0].id == 2 && hits[1].id == 1);
  EXPECT_TRUE(users.FindNear({50.002, 10}, 0).empty());
}

TEST(Zones, BordersBelongToTheZoneButForTheNorthernOne) {
  std::vector<ZoneVertex> square = {{0, 0}, {2, 0}, {2, 2}, {0, 2}};
  for (int turn = 0; turn < 2; ++turn, std::ranges::reverse(square)) {
    for (const ZoneVertex in : {ZoneVertex{1, 1}, {0, 1}, {2, 1}, {1, 0}, {0, 0}, {2, 0}})
      EXPECT_TRUE(PointInPolygon(square, in));
    for (const ZoneVertex out : {ZoneVertex{1, 2}, {0, 2}, {2, 2}, {3, 1}, {1, 3}})
      EXPECT_FALSE(PointInPolygon(square, out));
  }
}

TEST_F(Users, WatchedZonesReportEachCrossingAndAreExported) {
  MemoryByteStream file;
  file.WriteValue(std::array<uint32_t, 2>{1, 0x7FFFFFFF});  // It claims far more zones than it has.
  file.WriteText(u"A");
  file.WriteValue(uint32_t{3});
  file.WriteValue(std::array<double, 6>{0, 0, 1, 0, 0, 0.1});
  const std::u16string zonesPath = ProgramPath(u"zones.dat");
  EXPECT_TRUE(WriteWholeFile(zonesPath, file.Bytes().data(), file.Size()));
  ASSERT_TRUE(zones.Load(zonesPath) && zones.Save(zonesPath));
  ZonesStore again;
  ASSERT_TRUE(again.Load(zonesPath) && again.Count() == 1);
  EXPECT_EQ(again.Find(u"A")->vertices, zones.Find(u"A")->vertices);

  const std::u16string path = ProgramPath(u"logins.txt");
  std::u16string text;
  EXPECT_TRUE(SaveLogins(users, path) && !ReadUtf16File(text, path));
  users.SetZoneObserver(this);
  users.AddUser(u"ann\nb", u"17", u"All")->watchedZones = {{u"A"}, {u"B"}, {u"A", WatchedZone::kStay}};
  for (const GeoPoint point : {GeoPoint{20, 1}, {1, 20}, {1, 21}, {20, 1}})
    users.UpdatePositionByKey(u"17", {.point = point});
  EXPECT_EQ(told, u" away in back out away");

  UserRecord& bob = *users.AddUser(u"Bob", u"18", u"");
  bob.pollFrom = {9, 5};
  bob.SetFlagsAndMask(2);
  ASSERT_TRUE(SaveLogins(users, path) && ReadUtf16File(text, path));
  EXPECT_EQ(text,
            u"2\nBob\n18\n\n\n\n9:5\n23:59\n0\n0\n-1\n0\n2\nann b\n17\nAll\nA,B,\nA,\n0:0\n23:59\n0\n1\n-1\n0\n0\n");
}

}  // namespace
