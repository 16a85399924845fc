#include "View/TestMap.h"

void TestSheet::Area(const std::vector<Places>& rings, const std::vector<Value>& values) {
  std::vector<std::pair<uint32_t, uint32_t>> elements;
  for (Places ring : rings) {
    ring.push_back(ring.front());
    elements.emplace_back(writer.AddGeometry(ToSheet(ring)), SheetPart::kBeginsRing);
  }
  Add(values);
  writer.AddLineOrArea(SheetObjectRecord::kArea, kAreaClass, elements);
}

void TestSheet::Line(const Places& line, const std::vector<Value>& values, MapClass objectClass) {
  Elements({line}, 0, values, objectClass);
}

void TestSheet::Bridge(const Places& line, const std::vector<int16_t>& heights, const std::vector<Value>& values) {
  const uint32_t geometry = writer.AddGeometry(ToSheet(line), heights);
  writer.info.highest = std::ranges::max(heights);
  Add(values);
  writer.AddLineOrArea(SheetObjectRecord::kLine | SheetObjectRecord::kHasHeights, kLineClass, {{geometry, 0}});
}

void TestSheet::Elements(const std::vector<Places>& lines, uint32_t flags, const std::vector<Value>& values,
                         MapClass objectClass) {
  std::vector<std::pair<uint32_t, uint32_t>> elements;
  for (const Places& line : lines) elements.emplace_back(writer.AddGeometry(ToSheet(line)), flags);
  Add(values);
  writer.AddLineOrArea(SheetObjectRecord::kLine, objectClass, elements);
}

void TestSheet::Point(ScreenPoint place, const std::vector<Value>& values, MapClass objectClass) {
  Add(values);
  writer.AddPointObject(objectClass, ToSheet({place})[0]);
}

std::vector<PlanePoint> TestSheet::ToSheet(const Places& places) {
  std::vector<PlanePoint> points;
  for (const ScreenPoint p : places) points.push_back({(p.x - kMapWidth / 2) * 10, (p.y - kMapHeight / 2) * 10});
  return points;
}

void TestSheet::Add(const std::vector<Value>& values) {
  for (const Value& value : values) {
    if (value.text.empty()) {
      writer.AddAttribute(value.code, SheetValueType::kUint32, static_cast<uint32_t>(value.number));
    } else {
      writer.AddText(value.code, value.text);
    }
  }
}

TestMap::TestMap(std::vector<SheetSketch> sheets, bool roadsClassified) {
  constexpr std::u16string_view kStyles =
      u"\uFEFF<p><defaults SizeTxt=\"4\" ColorBkgNight=\"0\" ColorForNight=\"0\"/><obj CodeObj=\"7\">"
      u"<var AttrCond=\"0\" SclMin=\"0\" SclMax=\"99999\"><s><line Width=\"8\" ColorBkg=\"0x00FC00\" "
      u"ColorFor=\"0xF80000\"/></s></var></obj></p>";
  constexpr std::u16string_view kClasses =
      u"\uFEFF<d><objects><category acron=\"MAPOBJ\" flags=\"0b0\"><obj acron=\"_LINE_\" code=\"7\" "
      u"flags=\"0b0\"/></category></objects></d>";
  constexpr std::u16string_view kCatalog =
      u"\uFEFF<r><presentation Topic=\"TrMap\" FileName=\"styles.xml\"/><dictionary Topic=\"TrMap\" "
      u"FileName=\"classes.xml\"/></r>";
  const auto bytes = [](std::u16string_view text) {
    return std::string(reinterpret_cast<const char*>(text.data()), text.size() * 2);
  };
  WriteTestZip(device_.Root() + "/Navi/Resources.rsr",
               {{"ResCatalog.xml", bytes(kCatalog)}, {"styles.xml", bytes(kStyles)}, {"classes.xml", bytes(kClasses)}});
  catalog_.Load(u"\\Navi\\Resources.rsr", u"\\Navi", u"\\Navi");

  FontBuilder fonts;
  fonts.faces.push_back({.name = u"Tahoma", .variants = {{{u'\0', FontBuilder::Box(128, 0, 0, 128, 256)}}}});
  fonts_ = jFontSet::Read(fonts.Bytes());
  workSpace_.fonts = fonts_.get();
  workSpace_.resCatalog = &catalog_;
  device.Init(workSpace_, kMapWidth, kMapHeight, 10);

  std::filesystem::create_directory(device_.Root() + "/Maps");
  maps_ = std::make_unique<MapsDocument>(workSpace_, u"\\Maps", u"\\Maps");
  AddChart("test.trmap",
           {.box = {29, 59.5, 31, 60.5}, .sheets = std::move(sheets), .roadsClassified = roadsClassified});
  renderer = std::make_unique<TrMapRenderer>(catalog_, *this, scene);
  renderer->SetMapsDocument(maps_.get());

  camera.SetPixelsPerMm(10);
  camera.SetScreenAnchor({kMapWidth / 2, kMapHeight / 2});
  camera.SetState({.scale = 10000, .centre = kMapCentre});
  params.unitMm = 0.8;
  params.roadUnit = 1;
  params.labelMargin = 0;
  params.textBackground = kNoColor;
}

void TestMap::AddChart(const std::string& name, const ChartSketch& chart) {
  const Bytes bytes = BuildChart(chart);
  std::ofstream(device_.Root() + "/Maps/" + name, std::ios::binary)
      .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  maps_->Rescan();
}

void TestMap::Draw(UpdateLevel level, const MapRect& view, uint32_t ground) {
  params.level = level;
  params.viewRect = view;
  params.drawRect = {view.left - 30, view.top - 30, view.right + 30, view.bottom + 30};
  params.flatRect = params.drawRect;
  params.tilted = camera.Perspective().IsOn();
  if (params.tilted) camera.Perspective().SetupForView(params.viewRect, params.drawRect, params.flatRect);
  params.scale = params.styleScale = camera.GetState().scale;
  params.roadFactor = renderer->RoadFactor(params.scale);
  grid.SetRect(params.viewRect);
  device.SetUnitScale(params.unitMm);
  device.Graphics().Clear(ground);
  device.SetClip(view);
  scene.BeginFrame(device, params, camera);
  renderer->Draw(device, params, camera, grid);
}

int TestMap::Count(uint32_t color, const MapRect& part) {
  int count = 0;
  for (int y = part.top; y < part.bottom; ++y) {
    for (int x = part.left; x < part.right; ++x) count += device.Graphics().GetRow(y)[x] == ColorToPixel(color);
  }
  return count;
}

void TestMap::DrawScene() {
  ++sceneCalls;
  if (drawRoute) drawRoute();
  scene.Draw();
}
