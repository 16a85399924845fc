#include <gtest/gtest.h>

#include "TrUtils/files/UtilFile.h"
#include "style/TrResCatalog.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

constexpr std::u16string_view kPackage = u"\\Navi\\Resources.rsr";

std::string Xml(std::u16string_view text) {
  const std::u16string marked = u'\uFEFF' + std::u16string(text);
  return {reinterpret_cast<const char*>(marked.data()), marked.size() * 2};
}

const std::string kCatalog =
    Xml(u"<r><presentation Topic=\"TrMap\" FileName=\"map.xml\"/><presentation FileName=\"map.xml\" Topic=\"Radars\"/>"
        u"<presentation Topic=\"Bare\" FileName=\"poi.xml\"/><dictionary Topic=\"GeneralPOI\" FileName=\"poi.xml\"/>"
        u"<dictionary FileName=\"poi.xml\" Topic=\"Late\"/><dictionary Topic=\"Lost\" FileName=\"lost.xml\"/>"
        u"<colors DayColorBkg=\"0xE4EEF2\" NightColorBkg=\"0x28201C\"/><overviewMap FileName=\"world.trmap\"/>"
        u"<numbers Hex=\"0x10\" Upper=\"0X10\" Minus=\"0xFFFFFFFF\" Half=\"-1.5\" Low=\"5000\" High=\"60000\" "
        u"Odd=\"12345.9\"/>"
        u"<speed_color_table_absolute Speed0=\"0x0000FF\" Speed0=\"0x010203\" Speed50=\"0x640000\" Closed=\"0x112233\" "
        u"RouteCoeffLum=\"0.5\"/><speed_color_table_relative Speed10=\"0\" Speed20=\"0\"/></r>");
const std::string kStyles = Xml(
    u"<p><defaults SizeTxt=\"4\"/><obj CodeObj=\"1\"><var SclMin=\"0\" SclMax=\"9\"><s><line/></s></var></obj></p>");
const std::string kPlaces =
    Xml(u"<d><objects><category acron=\"FOOD__\" flags=\"0b1010000\"><obj acron=\"CAFE__\" code=\"10\" flags=\"0b0\"/>"
        u"<obj acron=\"BAR___\" code=\"11\" flags=\"0b0\"/></category></objects></d>");

struct Catalog : testing::Test {
  bool Write(const std::string& places = kPlaces, const std::string& catalog = kCatalog) {
    return WriteTestZip(device.Root() + "/Navi/Resources.rsr",
                        {{"ResCatalog.xml", catalog}, {"map.xml", kStyles}, {"poi.xml", places}});
  }

  TempDevice device;
};

}  // namespace

TEST_F(Catalog, GivesParametersWithinTheirLimits) {
  TrResCatalog catalog;
  EXPECT_EQ(catalog.ReadParamUInt(u"numbers", u"Low", 20000, 10000, 40000), 20000u);  // nothing loaded yet
  ASSERT_TRUE(Write() && catalog.Load(kPackage, u"\\Navi", u"\\Navi"));

  constexpr struct {
    std::u16string_view key;
    uint32_t value;
  } kCases[] = {{u"None", 20000}, {u"Low", 10000}, {u"High", 40000}, {u"odd", 12345}, {u"Minus", 40000}};
  for (const auto& c : kCases) { EXPECT_EQ(catalog.ReadParamUInt(u"Numbers", c.key, 20000, 10000, 40000), c.value); }
  EXPECT_EQ(catalog.ReadParamUInt(u"numbers", u"Minus", 0, 0, 0xFFFFFFFF), 0xFFFFFFFF);
  EXPECT_EQ(catalog.ReadParamDouble(u"numbers", u"Hex", 1, 0, 100), 16);
  EXPECT_EQ(catalog.ReadParamDouble(u"numbers", u"Upper", 1, 0, 100), 0);
  EXPECT_EQ(catalog.ReadParamDouble(u"numbers", u"Half", 1, -2, 100), -1.5);
  EXPECT_EQ(catalog.ReadParamDouble(u"numbers", u"Low", 7, 2, 1), 1);
  EXPECT_EQ(catalog.ReadParamDouble(u"numbers", u"None", 7, 2, 1), 7);

  uint32_t day = 0;
  uint32_t night = 0;
  EXPECT_TRUE(catalog.GetDayNightBackground(day, night));
  EXPECT_EQ(day, 0xE4EEF2u);
  EXPECT_EQ(night, 0x28201Cu);
  EXPECT_EQ(catalog.GetOverviewMapFile(), u"world.trmap");

  const SpeedColorTable& colors = catalog.GetAbsoluteSpeedColors();
  ASSERT_EQ(colors.points.size(), 2u);
  EXPECT_EQ(colors.points[0].color, (std::array<double, 3>{255, 0, 0}));
  EXPECT_EQ(colors.points[0].slope, (std::array<double, 3>{-5.1, 2, 0}));
  EXPECT_EQ(colors.closedColor, 0x112233u);
  EXPECT_EQ(colors.routeLum, 0.5);
  EXPECT_TRUE(catalog.GetRelativeSpeedColors().points.empty());
}

TEST_F(Catalog, LoadsTopicsOnce) {
  TrResCatalog catalog;
  EXPECT_FALSE(catalog.GetPresentation(u"TrMap"));
  ASSERT_TRUE(Write() && catalog.Load(kPackage, u"\\Navi", u"\\Navi"));
  TrPresentation* map = catalog.GetPresentation(u"trmap");
  ASSERT_TRUE(map);
  EXPECT_EQ(catalog.GetPresentation(u"Radars"), map);
  EXPECT_FALSE(catalog.GetPresentation(u"Bare"));
  EXPECT_FALSE(catalog.GetPresentation(u""));
  TrDictionary* places = catalog.GetDictionary(u"GeneralPOI");
  ASSERT_TRUE(places);
  EXPECT_EQ(catalog.GetDictionary(u"GeneralPOI"), places);
  EXPECT_FALSE(catalog.GetDictionary(u"Late"));
  EXPECT_FALSE(catalog.GetDictionary(u"Lost"));
}

TEST_F(Catalog, KeepsSwitchesUntilThePackageChanges) {
  ASSERT_TRUE(Write());
  const auto codesOnMap = [](bool switchCafeOff) {
    TrResCatalog catalog;
    EXPECT_TRUE(catalog.Load(kPackage, u"\\Navi", u"\\Navi"));
    TrDictionary* places = catalog.GetDictionary(u"GeneralPOI");
    if (!places) return std::vector<uint16_t>();
    if (switchCafeOff) places->SetGroupFlag(places->FindObjByCode(10), TrDictionary::kOnMap, false);
    return places->GetCodes(TrDictionary::kOnMap.on);
  };
  EXPECT_EQ(codesOnMap(true), std::vector<uint16_t>{11});
  EXPECT_EQ(codesOnMap(false), std::vector<uint16_t>{11});
  // The new one has the old one's time.
  ASSERT_TRUE(Write(kPlaces + Xml(u"<more/>")));
  EXPECT_EQ(codesOnMap(false), (std::vector<uint16_t>{10, 11}));

  TrDictionary older;  // saved with the time alone
  ASSERT_TRUE(older.ParseText({reinterpret_cast<const char16_t*>(kPlaces.data()), kPlaces.size() / 2}, 0x5A216000));
  older.SetGroupFlag(older.FindObjByCode(11), TrDictionary::kOnMap, false);
  ASSERT_TRUE(older.Save(u"\\Navi\\poi.bxml"));
  EXPECT_EQ(codesOnMap(false), std::vector<uint16_t>{10});
}

TEST_F(Catalog, RefusesWhatIsDamaged) {
  TrResCatalog catalog;
  EXPECT_FALSE(catalog.Load(kPackage, u"\\Navi", u"\\Navi"));
  ASSERT_TRUE(Write(kPlaces, "no XML"));
  EXPECT_FALSE(catalog.Load(kPackage, u"\\Navi", u"\\Navi"));
  ASSERT_TRUE(WriteWholeFile(kPackage, "PK", 2));
  EXPECT_FALSE(catalog.Load(kPackage, u"\\Navi", u"\\Navi"));
  EXPECT_FALSE(catalog.GetDictionary(u"GeneralPOI"));
  uint32_t day = 0;
  uint32_t night = 0;
  EXPECT_FALSE(catalog.GetDayNightBackground(day, night));
}

TEST_F(Catalog, ReadsParameterFilesBesideThePackage) {
  std::filesystem::create_directory(device.Root() + "/Navi/Res");
  ASSERT_TRUE(Write());
  TrResCatalog catalog;
  ASSERT_TRUE(catalog.Load(kPackage, u"\\Navi", u"\\Navi\\Res"));
  ParamXml file;
  EXPECT_FALSE(catalog.LoadParamXml(u"trace.xml", file));
  EXPECT_EQ(file.ReadParamUInt(u"location", u"AllowLog", 1, 0, 1), 1u);
  const auto save = [](std::u16string_view path, const std::string& text) {
    return WriteWholeFile(path, text.data(), text.size());
  };
  ASSERT_TRUE(save(u"\\Navi\\trace.xml", Xml(u"<t><location AllowLog=\"0\"/></t>")));
  EXPECT_TRUE(catalog.LoadParamXml(u"trace.xml", file));
  EXPECT_EQ(file.ReadParamUInt(u"location", u"AllowLog", 1, 0, 1), 0u);
  ASSERT_TRUE(save(u"\\Navi\\Res\\trace.xml", Xml(u"<t><location AllowLog=\"7\"/></t>")));
  EXPECT_TRUE(catalog.LoadParamXml(u"trace.xml", file));
  EXPECT_EQ(file.ReadParamUInt(u"location", u"AllowLog", 0, 0, 1), 1u);
}
