#include "TrFind/Search/state/LastSearches.h"

#include <gtest/gtest.h>

#include "TrUtils/files/IniStore.h"
#include "support/FakeApp.h"
#include "support/TempDevice.h"

TEST(LastSearches, ComeBackFromTheirKeys) {
  TempDevice device;
  IniOpen(u"searches.ini");
  AddressSearchState address = {{46.5, -14.25}, {47, -15},    {46, -14}, 30000,      u"\\c.trmap",
                                u"Land",        u"\\r.trmap", u"North",  u"7 North", u"Žabno",
                                u"A\rB",        u"12a",       3,         77,         AddressSearchState::kBuilding};
  PlaceInfo poi, bookmark;
  poi.CatName = u"CAFE__";
  poi.bSearchByWhere = true;
  poi.Attr4Img = u"@PHONES_img";
  bookmark.resName = 74;
  FakeApp app;
  app.SetAddressSearchState(address);
  app.SetPoiSearchState(poi);
  app.SetBookmarkSearchState(bookmark);
  SaveLastSearches(app);
  ASSERT_TRUE(IniSave());
  ASSERT_TRUE(IniStore::Instance().Load());
  EXPECT_EQ(IniGetInt(u"ADDR_point_lon", 0), -14250000);
  EXPECT_EQ(IniGetInt(u"POI_bSearchByWhere", 0), 1);
  EXPECT_EQ(IniGetInt(u"BKM_iDist", 0), -1);

  FakeApp next;
  LoadLastSearches(next);
  address.StreetTitle = u"A B";  // A carriage return would end the line.
  EXPECT_EQ(next.GetAddressSearchState(), address);
  EXPECT_EQ(next.GetPoiSearchState(), poi);
  EXPECT_EQ(next.GetBookmarkSearchState(), bookmark);
  EXPECT_FALSE(next.GetCoordSearchState().IsSet());

  struct : FakeApp {
    bool IsAtlasRebuilt() const override { return true; }
  } afterRescan;
  LoadLastSearches(afterRescan);
  EXPECT_EQ(afterRescan.GetAddressSearchState(), AddressSearchState{});
  EXPECT_EQ(afterRescan.GetPoiSearchState(), PlaceInfo{});
  EXPECT_EQ(afterRescan.GetBookmarkSearchState(), bookmark);
}
