#include "support/TestSkin.h"

#include <algorithm>
#include <stdexcept>

#include "TrUtils/text/CodePage.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "skin/cells/Palettes.h"
#include "support/TestZip.h"

namespace {

// Offers a touch to the cells under it, the topmost first.
struct Touch : CellVisitor {
  using Handler = bool (LayoutCell::*)(ScreenPoint);
  Touch(ScreenPoint point, Handler handler) : point(point), handler(handler) {}
  VisitStep Enter(LayoutCell& cell) override { return cell.HitTestEnter(point); }
  bool Leave(LayoutCell& cell) override { return (cell.*handler)(point) || cell.HasAction(); }

  ScreenPoint point;
  Handler handler;
};

}  // namespace

TestSkin::TestSkin(const jFontSet* fonts, int width, int height) : surface(jGraphics::Create(fonts, width, height)) {
  GetCoreContext().screenWidth = width;
  GetCoreContext().screenHeight = height;
  GetCoreContext().workSpace = &workSpace_;
}

TestSkin::~TestSkin() {
  LayoutStyles::Clear();
  GetImageContainer().Clear();
  GetSkinResources().ClearStrings();
}

bool TestSkin::Add(std::u16string elements) {
  std::ranges::replace(elements, u'\'', u'"');
  const auto doc = std::make_shared<XmlDoc>();
  if (!doc->LoadText(u"<skin>" + elements + u"</skin>")) return false;
  GetSkinResources().AddDocument(doc);
  GetSkinResources().LoadStringTable(*doc);
  LoadPalettes();
  return true;
}

void TestSkin::OpenPack(const std::vector<std::pair<std::string, std::string>>& entries) {
  device_ = std::make_unique<TempDevice>();
  if (!WriteTestZip(device_->Root() + "/pack.rsr", entries) || !pack_.Open(u"\\pack.rsr")) {
    throw std::runtime_error("Can't write the pack");
  }
  workSpace_.langPack = &pack_;
  XmlDoc::SetArchive(&pack_);
  for (const auto& [name, content] : entries) {
    if (name.ends_with("_mask.bmp")) {
      GetImageContainer().AddMaskEntry(MbToWcs(name.substr(0, name.rfind('_'))), name);
    } else if (name.ends_with(".bmp")) {
      GetImageContainer().AddImageEntry(MbToWcs(name.substr(0, name.rfind('.'))), name);
    }
  }
}

bool TestSkin::Show(std::u16string_view layout) {
  root = std::make_shared<LayoutCell>(this, nullptr);
  const bool loaded = root->LoadLayout(layout);
  root->Resize(surface->GetWidth(), surface->GetHeight());
  Paint();
  return loaded;
}

void TestSkin::Paint() {
  surface->Clear(0);
  root->Paint(surface->GetClip(), *surface);
}

void TestSkin::Press(ScreenPoint point) {
  Touch touch(point, &LayoutCell::OnPointerDown);
  root->VisitReverse(touch);
}

void TestSkin::Release(ScreenPoint point) {
  Touch touch(point, &LayoutCell::OnPointerUp);
  root->VisitReverse(touch);
}

void TestSkin::Tap(std::u16string_view cellName) {
  const MapRect rect = Cell(cellName).GetFullRect();
  const ScreenPoint middle{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
  Press(middle);
  Release(middle);
  if (root) Paint();
}

TextCell& TestSkin::Cell(std::u16string_view name) const {
  const TextCellPtr cell = root->Find<TextCell>(name);
  if (!cell) throw std::runtime_error("No cell " + WcsToMb(name));
  return *cell;
}

bool TestSkin::OnCellEvent(CellEvent event, LayoutCell& sender) {
  heard += (event == CellEvent::kPress ? u"+" : u"") + sender.AsTextCell()->GetAction() + u" ";
  return true;
}

void TestSkin::TypeKey(char16_t code, bool replace) {
  if (const CellPtr line = root->FindByName(u"editbox")) line->OnChar(code, replace);
}
