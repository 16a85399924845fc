// Walks the whole demo skin. It names no screen: whatever is added to the skin is checked with the rest.
//
// With SKIN_PICTURES set to a folder, the picture of every screen is saved there.
#include <gtest/gtest.h>

#include <set>

#include "TrUtils/text/CodePage.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "app/Dispatcher.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "controls/lists/ScrollListElement.h"
#include "controls/settings/SettingsItemControl.h"
#include "core/TrApp.h"
#include "poidata/search/PoiIcons.h"
#include "skin/ImageContainer.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/XmlElement.h"
#include "support/StoryScreens.h"

namespace {

using Names = std::set<std::u16string, std::less<>>;

constexpr int kEnglish = 'e' << 8 | 'n', kRussian = 'r' << 8 | 'u';
constexpr double kPixelsPerMm = 133 / 25.4;  // on a 7-inch screen of 800 x 480

const Names kWaysOut = {u"menu_back", u"StdButtonBack", u"StdButtonClose", u"closedlg", u"MB_OK", u"MB_CANCEL"};
const Names kPagingWords = {u"NextPage", u"PrevPage"};
// After these there would be nothing left to walk.
const Names kNotRun = {u"program_exit", u"exit", u"minimize"};

// Each fault is told once, with the first place where it was seen.
class Faults {
public:
  ~Faults() {
    for (const auto& [fault, where] : faults_) ADD_FAILURE() << WcsToMb(fault) << " (" << where << ")";
  }
  void Unless(bool sound, std::u16string_view what, std::u16string_view name) {
    if (!sound) faults_.emplace(std::u16string(what).append(u": ").append(name), place);
  }

  std::string place;

private:
  std::map<std::u16string, std::string> faults_;
};

Names NamesOfType(std::u16string_view type) {
  Names names;
  GetSkinResources().ForEachNodeOfType(type, [&](std::u16string_view name, XmlDoc&) { names.emplace(name); });
  names.erase(u"marker");
  return names;
}

// What the menus, the pages of settings and the quick menu's catalogue lead to.
Names OfferedActions() {
  Names actions(GetScreenNames().begin(), GetScreenNames().end());
  const auto add = [&actions](XmlDoc& item) { actions.emplace(item.GetAttr(u"name")); };
  for (const std::u16string& menu : GetScreenNames()) ForEachMenuItem(menu, add);
  ForEachListItem(u"QM", add);
  for (const auto& [name, page] : GetOptionsMenus()) {
    for (const OptionsMenu::Entry& entry : page.entries) actions.insert(entry.name);
  }
  std::erase_if(actions, [](const std::u16string& action) { return action.starts_with(u"quick"); });
  return actions;
}

SettingsList AllSettings() {
  SettingsList settings;
  GetApp().BuildSettingsTree(settings, false);
  return settings;
}

void ChooseLook(Story& story, int language, bool night) {
  story.Do([=] {
    GetApp().SetLanguage(language);
    GetApp().SetAutoDayNight(false);
    GetApp().SetNightPalette(night);
  });
}

// ---- The names in the documents

// Keys are single words with an underscore or an '@' before them. Names of files have a dot.
bool LooksLikeKey(std::u16string_view text) {
  return text.find_first_of(u" .") == text.npos && text.size() > 1 && (text[0] == u'@' || text.find(u'_') != text.npos);
}

// True for a plain text, for a key that has a text, and for one that the skin declares as set by the program.
bool Resolves(std::u16string_view text) {
  const TrResources& skin = GetSkinResources();
  return !skin.Peek(text, u"").empty() || skin.PeekPublished(text).empty();
}

bool IsImage(std::u16string_view name, std::u16string_view folder) {
  const TrResources& skin = GetSkinResources();
  const bool setByProgram = skin.PeekPublished(name.starts_with(u'@') ? name : u"@" + std::u16string(name)).empty();
  const ImageSlot image = GetImageContainer().GetImage(name, {.folder = folder});
  return name.empty() || setByProgram || (image && !image->IsEmpty());
}

void CheckElement(const XmlTree& tree, int32_t node, Faults& faults) {
  const XmlElement element(tree, node);
  for (const std::u16string_view attribute : {u"text", u"invoke", u"tip", u"info", u"title"}) {
    faults.Unless(Resolves(element.Attr(attribute)), u"No text, and not in <published>", element.Attr(attribute));
  }
  faults.Unless(IsImage(element.Attr(u"bgimage"), {}), u"No image, and not in <published>", element.Attr(u"bgimage"));
  const bool isKindOfPlace = XmlElement(tree, tree.Parent(node)).Attr(u"name") == u"POI";
  const std::u16string image(isKindOfPlace ? GetPoiIconKey(element.Attr(u"name")) : element.Attr(u"image"));
  faults.Unless(IsImage(image, GetPaletteForScreen()), u"No image", image);
  const std::u16string_view style = element.Attr(u"class");
  faults.Unless(style.empty() || element.Attr(u"type") == u"extRC" || LayoutStyles::Find(style), u"No class", style);
  const std::u16string layout = GetLayoutVariantName(element.Attr(u"layout"));
  faults.Unless(layout.empty() || GetSkinResources().FindNode(u"layout", layout), u"No layout", layout);
  for (int32_t child = tree.FirstChild(node); child != XmlTree::kNone; child = tree.NextSibling(child)) {
    CheckElement(tree, child, faults);
  }
}

void CheckDocuments(Faults& faults) {
  TrResources::MenuTexts texts;
  GetSkinResources().LoadMenuProps(u"mainscreens", texts);  // Any menu has the keys of all items.
  const TrResources::ShownMenu shown(texts);
  const std::shared_ptr<XmlDoc> menus = GetSkinResources().FindNode(u"menu", u"marker");
  CheckElement(menus->Tree(), menus->Tree().Root(), faults);
  GetSkinResources().ForEachNodeOfType(
      u"layout", [&](std::u16string_view, XmlDoc& doc) { CheckElement(doc.Tree(), doc.Current(), faults); });
}

void CheckActions(Faults& faults) {
  const SettingsList settings = AllSettings();
  for (std::u16string_view action : OfferedActions()) {
    if (action.ends_with(u"_action")) action.remove_suffix(std::u16string_view(u"_action").size());
    const bool isScreen = IsKnownScreen(action) && GetSkinResources().FindNode(u"menu", action);
    faults.Unless(isScreen || FindOptionsMenu(action) || settings.FindByKey(action) || IsCommandWord(action) ||
                      kWaysOut.contains(action) || kPagingWords.contains(action),
                  u"No screen, page, setting or command", action);
    const SettingsNode* setting = settings.FindByKey(action);
    if (!setting) continue;
    for (const SettingsNode& choice : setting->children) {
      faults.Unless(!LooksLikeKey(LocalizeSettingText(choice.key)), u"A choice has no text", choice.key);
    }
  }
}

// ---- What a screen shows

double Luminance(uint32_t color) {
  const auto linear = [color](int shift) {
    const double value = (PixelToColor(ColorToPixel(color)) >> shift & 0xFF) / 255.0;
    return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(0) + 0.7152 * linear(8) + 0.0722 * linear(16);
}

// Against the nearest background, plain and highlighted. A text without any lies on the map and passes.
bool HasContrast(const LayoutCell& text) {
  for (const bool highlighted : {false, true}) {
    const auto styleOf = [highlighted](const LayoutCell& cell) {
      return highlighted && cell.GetSelectedStyle() ? cell.GetSelectedStyle() : cell.GetStyleClass();
    };
    const LayoutCell* ground = &text;
    while (ground && (!styleOf(*ground) || styleOf(*ground)->fill == CellStyle::Fill::kNone))
      ground = ground->GetParent();
    if (!ground || !styleOf(text)) continue;
    const double ink = Luminance(styleOf(text)->textColor) + 0.05, paper = Luminance(styleOf(*ground)->bgColor) + 0.05;
    if (std::max(ink / paper, paper / ink) < 4.5) return false;
  }
  return true;
}

bool LiesInList(const LayoutCell& cell) {
  return cell.GetParent() && (dynamic_cast<ScrollListElement*>(cell.GetParent()) || LiesInList(*cell.GetParent()));
}

void CheckText(TextCell& cell, jGraphics& ruler, Faults& faults) {
  const std::u16string& text = cell.GetText();
  if (text.empty() || cell.GetContent().kind != CellContent::Kind::kText) return;
  faults.Unless(!LooksLikeKey(text), u"A raw key shows", text);
  faults.Unless(cell.GetContent().TextFits(cell, ruler), u"The text is cut", text);
  faults.Unless(HasContrast(cell), u"Too little contrast", cell.GetClassName());
  if (!cell.GetStyleClass()) return;
  // A line is one and a half times as high as its capitals. With fewer than 8 pixels letters run into each other.
  const double smallest = GetScreenRect().right == 800 ? 4 * kPixelsPerMm : 8;
  faults.Unless(GetFontSize(ruler) >= smallest, u"The text is too small", text);
}

void CheckButton(const TextCell& cell, Faults& faults) {
  if (!cell.HasAction() || cell.GetAction().empty() || LiesInList(cell)) return;
  MapRect shown = cell.GetFullRect();
  shown.Intersect(GetScreenRect());
  faults.Unless(shown == cell.GetFullRect(), u"The button leaves the screen", cell.GetAction());
  const bool large = std::min(cell.GetWidth(), cell.GetHeight()) >= 9 * kPixelsPerMm;
  faults.Unless(large || GetScreenRect().right != 800, u"The button is smaller than 9 mm", cell.GetAction());
}

class Walker {
public:
  Walker(Story& story, std::string look) : story_(story), look_(std::move(look)) {}

  // Any menu can be shown bare, without the code that belongs to it. That reaches those that need a route or a server.
  void ShowBare(const std::u16string& menu, Faults& faults) {
    story_.Do([menu] { TrSkinDialog(nullptr, menu).DoModal(); });
    Inspect(u"menu-" + menu, faults);
  }

  void Run(const std::u16string& action, Faults& faults) {
    OpenMenu(story_, action);
    if (TopScreen()) Inspect(action, faults);
  }

private:
  void Inspect(const std::u16string& name, Faults& faults) {
    faults.place = WcsToMb(name) + ", " + look_;
    faults.Unless(TopScreen(), u"The screen doesn't open", name);
    if (const char* folder = std::getenv("SKIN_PICTURES")) {
      story_.SavePicture(std::string(folder) + "/" + look_ + "-" + WcsToMb(name) + ".bmp");
    }
    bool coversMap = false, hasWayOut = false;
    for (int page = 0; page == 0 || (page < kMostPages && TurnListPage()); ++page) {
      for (const TextCellPtr& cell : ScreenCells()) {
        CheckText(*cell, *ruler_, faults);
        CheckButton(*cell, faults);
        coversMap |= cell->GetClassName() == u"screen";
        hasWayOut |= kWaysOut.contains(cell->GetAction());
      }
    }
    faults.Unless(hasWayOut || !coversMap, u"No button leads back", ScreenName());
    faults.Unless(CloseScreens(story_), u"The screen can't be left", name);
  }

  // False when the screen has no list, or its last row is in sight.
  bool TurnListPage() {
    const auto list = std::dynamic_pointer_cast<ScrollListElement>(FindCell(u"list"));
    if (!list || !list->HasCellsBelow()) return false;
    story_.Do([&list] { list->ScrollBy(-list->GetHeight()); });
    story_.Post(SystemMessageId::kRedraw);
    return true;
  }

  static constexpr int kMostPages = 4;

  Story& story_;
  std::string look_;
  std::unique_ptr<jGraphics> ruler_ = jGraphics::Create(GetCoreContext().workSpace->GetFonts(), 2, 2);
};

TEST(Skin, EveryNameResolvesAndEveryScreenIsFitToBeUsed) {
  constexpr platform::Size kSizes[] = {{800, 480}, {320, 240}, {240, 320}, {480, 272}, {480, 800}, {1920, 1080}};
  Faults faults;
  bool night = false;
  for (const platform::Size size : kSizes) {
    // Each size sees both languages and both palettes, and each language both palettes.
    for (const int language : {kEnglish, kRussian}) {
      if (language == kRussian) night = !night;
      Story story({.screen = size});
      ChooseLook(story, language, night);
      faults.place = std::to_string(size.width) + "x" + std::to_string(size.height) +
                     (language == kEnglish ? "-en" : "-ru") + (night ? "-night" : "-day");
      Walker walker(story, faults.place);
      CheckDocuments(faults);
      CheckActions(faults);
      for (const std::u16string& menu : NamesOfType(u"menu")) {
        if (!IsKnownScreen(menu)) walker.ShowBare(menu, faults);
      }
      const SettingsList settings = AllSettings();
      for (const std::u16string& action : OfferedActions()) {
        const bool seenOnPage = settings.FindByKey(action) && !OpensMenus(action);
        if (!seenOnPage && !kNotRun.contains(action)) walker.Run(action, faults);
      }
    }
  }
}

TEST(Skin, ThePanelsOfADriveFitASmallScreen) {
  Story story({.screen = {320, 240}});
  story.Do([] {
    GetApp().SetRouteStart({46.5, -14});
    GetApp().SetRouteFinish({46.503, -14});
  });
  story.Wait(1000);
  Faults faults;
  const std::unique_ptr<jGraphics> ruler = jGraphics::Create(GetCoreContext().workSpace->GetFonts(), 2, 2);
  ASSERT_TRUE(FindCell(u"@navPanel_txt_time_fin"));
  for (const TextCellPtr& cell : ScreenCells()) CheckText(*cell, *ruler, faults);
}

}  // namespace
