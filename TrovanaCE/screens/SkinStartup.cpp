#include "screens/SkinStartup.h"

#include <algorithm>

#include "TrFind/Search/pages/SearchMapCell.h"
#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/dialogs/TrPanel.h"
#include "controls/keyboard/KeyboardRegistry.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "poidata/search/PoiIcons.h"
#include "skin/ImageContainer.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/cells/LayoutStyles.h"
#include "skin/cells/Palettes.h"

namespace {

constexpr std::u16string_view kLayouts = u"layouts", kMaskSuffix = u"_mask";

// Splits an entry's name, such as "day_2x/add_mask.bmp", into folder, base name and extension.
struct EntryName {
  explicit EntryName(std::u16string_view name) {
    const size_t slash = name.rfind(u'/');
    if (slash != name.npos) folder = name.substr(0, slash);
    const std::u16string_view file = name.substr(slash + 1);
    base = WStringBeforeLast(file, u'.');
    extension = file.substr(base.size());
  }
  bool Is(std::u16string_view kind) const { return SameWord(extension, kind); }

  std::u16string_view folder, base, extension;
};

// Returns the base name of the layouts that are made for this screen.
std::u16string GetLayoutsName() {
  const MapRect screen = GetScreenRect();
  if (static_cast<int>(GetApp().GetInterfaceMode()) != 0) return std::u16string(kLayouts);
  return FormatWide(u"layouts%dx%d", std::max(screen.right, screen.bottom), std::min(screen.right, screen.bottom));
}

void IndexImage(const EntryName& name, std::string_view entry) {
  const size_t mask = name.base.rfind(kMaskSuffix);
  std::u16string key;
  if (!name.folder.empty() && !SameWord(name.folder, u"general")) (key = name.folder) += u':';
  key += name.base.substr(0, mask);
  mask == name.base.npos ? GetImageContainer().AddImageEntry(key, entry) : GetImageContainer().AddMaskEntry(key, entry);
}

// Indexes the images of this screen, and answers the names of its documents in the order in which they are to load.
std::vector<std::u16string> WalkPack(const ZipArchive& pack) {
  const std::u16string_view palette = GetPaletteForScreen();
  const std::u16string layoutsName = GetLayoutsName();
  std::vector<std::u16string> documents;
  std::u16string plainLayouts;
  bool hasLayouts = false;
  for (const ZipEntry& entry : pack.Entries()) {
    const std::u16string text = MbToWcs(entry.name, kCpSystem);
    const EntryName name(text);
    if (text.size() <= 4 || (name.folder.starts_with(u"day") && name.folder != palette)) continue;
    if (name.Is(u".bmp")) IndexImage(name, entry.name);
    if (!name.Is(u".xml")) continue;
    if (name.base == kLayouts) plainLayouts = text;
    hasLayouts |= name.base == layoutsName;
    if (name.base == layoutsName || !name.base.starts_with(kLayouts)) documents.push_back(text);
  }
  if (!hasLayouts && !plainLayouts.empty()) documents.push_back(plainLayouts);
  return documents;
}

void ClearSkin() {
  TrKeyboardHost::ForgetLayouts();
  LayoutStyles::Clear();
  GetImageContainer().Clear();
  ForgetPoiIconTable();
  GetSkinResources().ClearStrings();
}

bool InitSkin(uint32_t language) {
  ClearSkin();
  SearchMapCell::Register();
  const WorkSpace* workSpace = GetCoreContext().workSpace;
  const ZipArchive* pack = workSpace ? workSpace->GetLangPackArchive() : nullptr;
  if (!pack) return false;
  TrResources& skin = GetSkinResources();
  for (const std::u16string& document : WalkPack(*pack)) skin.AddDocument(pack->GetPath() + u"\\" + document);
  skin.SetLanguage(ChooseLanguage(language));
  return true;
}

void ForgetLooks() {
  GetImageContainer().Flush();
  LoadItemLists();
}

void ReloadPalette() {
  ForgetLooks();
  TrKeyboardHost::ForgetLayouts();
  SetLayoutScreenRect(GetScreenRect());
  ApplyPalette(GetPaletteForScreen());
  LoadPalettes();  // The sizes in the style classes depend on the screen's width.
}

}  // namespace

uint32_t ChooseLanguage(uint32_t wanted) {
  const std::vector<LanguageRecord>& languages = GetSkinResources().GetLanguages();
  for (const uint32_t id : {wanted, kCpCyrillic}) {
    if (std::ranges::count(languages, static_cast<int32_t>(id), &LanguageRecord::id) > 0) return id;
  }
  return languages.empty() ? wanted : static_cast<uint32_t>(languages.front().id);
}

bool InitMenusAtStart() {
  TrApp& app = GetApp();
  const int wanted = app.GetLanguageId();
  if (!InitSkin(static_cast<uint32_t>(wanted))) return false;
  // Only now is it known which languages there are. An id below 1 stands for the system's.
  app.SetLanguage(wanted < 1 ? wanted : static_cast<int>(GetSkinResources().GetLanguage()));
  return true;
}

void ReloadMenus() {
  LoadOptionsMenus();
  LoadAllMenuList();
  LoadDynamicMenu();
  LoadQuickMenuList();
  EmptyQuickMenuSlots();
  LoadQuickMenu();
  ReloadPalette();
}

void ReapplySkin() {
  LoadPalettes();
  ForgetLooks();
}

void FitSkinToScreen() {
  const ScreenChange change = GetScreenChange();
  if (change == ScreenChange::kRotated) ReloadPalette();
  if (change != ScreenChange::kResized) return;
  TrResources& skin = GetSkinResources();
  const std::vector<LanguageRecord> before = skin.GetLanguages();  // They hold the user's choice of input languages.
  if (!InitSkin(skin.GetLanguage())) return;
  if (skin.GetLanguages().size() == before.size()) skin.GetLanguages() = before;
  ReloadMenus();
}

void ReleaseSkin() {
  GetQuickMenuActions().clear();
  ClearSkin();
  KeyboardRegistry::Shutdown();
}
