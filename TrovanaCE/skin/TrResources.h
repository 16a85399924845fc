// The skin's texts, languages and XML documents.
//
// A text that begins with '@' is a key into the string table of the current language; any other text stands for itself.
// Screens also publish texts at run time under keys that their layouts name. A registry tells which document defines
// each menu, layout, keyboard and language; of two documents that define the same, the one added later wins.
//
// Core thread only. Keys are case-sensitive.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class PoiTagIndex;
class XmlDoc;

struct LanguageRecord {
  int32_t id = 0;
  std::u16string name;   // The name under which its document is registered.
  std::u16string tip;    // The name that the user sees.
  std::u16string sname;  // The short name, "en", which voices and keyboards go by.
  bool selected = true;  // The user's check mark among the input languages.
};

// Words that stand for themselves whatever they are: a name that the user typed must not be taken for a key of the skin.
// Rows, cells and published texts take it wherever they take a key. It is for showing, and never for a file.
constexpr char16_t kWordsMark = 1;
inline std::u16string Words(std::u16string_view text) { return kWordsMark + std::u16string(text); }

// What a missing text gives. Without a fallback it gives the name of the last key that was looked up.
using TextFallback = std::optional<std::u16string_view>;

class TrResources {
  struct KeyHash : std::hash<std::u16string_view> {
    using is_transparent = void;
  };
  using StringTable = std::unordered_map<std::u16string, std::u16string, KeyHash, std::equal_to<>>;

public:
  static constexpr size_t kMaxMenuItems = 32;

  // ---- Texts
  // An empty entry counts as missing, and an entry that begins with '@' is an alias. Language 0 is the current one.
  std::u16string Localize(std::u16string_view key, TextFallback fallback = {}, uint32_t language = 0) const {
    return std::u16string(Peek(key, fallback, language));
  }
  // The same without a copy. The view lies in an argument or in a table, so the next change of the texts ends it.
  std::u16string_view Peek(std::u16string_view key, TextFallback fallback = {}, uint32_t language = 0) const;
  // As Peek, but an entry that is there and empty gives an empty text: cells show what was published as it is.
  std::u16string_view PeekPublished(std::u16string_view key) const;
  // As Localize, cut to 254 characters.
  std::u16string LocalizeString(std::u16string_view key, TextFallback fallback = {}, uint32_t language = 0) const;
  // Publishes the text in every table that is loaded. The key is written without its '@'.
  void SetString(std::u16string_view key, std::u16string_view text);
  // "Parent › Text of the key". The key is written without its '@'.
  std::u16string FormatPathTitle(std::u16string_view parentTitle, std::u16string_view key) const;
  // Adds the document's string tables to those that are loaded.
  void LoadStringTable(const XmlDoc& document);
  // While this count stays the same, every key gives the text that it gave before.
  uint32_t GetChangeCount() const { return changeCount_; }

  // The texts of one menu: its properties ("layout", "title"...) and its items ("icon1_text", "icon1_invoke"...). The
  // screen that shows the menu keeps them.
  using MenuTexts = StringTable;
  // Fills them in. False when the menu is unknown, or when it has no "items" element; in that case its properties are
  // there all the same, and the items stay.
  bool LoadMenuProps(std::u16string_view menu, MenuTexts& texts);
  // While one of these lives, look-ups find this menu's texts before all others.
  class ShownMenu {
  public:
    explicit ShownMenu(const MenuTexts& texts);
    ~ShownMenu();
    ShownMenu(const ShownMenu&) = delete;
    ShownMenu& operator=(const ShownMenu&) = delete;

  private:
    const MenuTexts* const before_;
  };
  // False for a menu that only names its layout and its rectangle, so that it publishes nothing for cells to show.
  bool HasMenuTexts(std::u16string_view menu);

  // ---- Documents
  // Loads an entry of the language pack, named as XmlDoc::Load takes it. False when it can't be read.
  bool AddDocument(std::u16string_view path);
  void AddDocument(std::shared_ptr<XmlDoc> document);
  // The document that defines the top-level element, or null. The types are "menu", "layout", "langname", "Keyboard"
  // and "controlbuttons". The document's cursor stands anywhere; it is loaded again if it had been released.
  std::shared_ptr<XmlDoc> FindNode(std::u16string_view type, std::u16string_view name);
  // The same with the cursor on the element; null also when the document no longer loads.
  std::shared_ptr<XmlDoc> OpenNode(std::u16string_view type, std::u16string_view name);
  // Visits the elements of a type in the order of their names, each with the cursor on it.
  void ForEachNodeOfType(std::u16string_view type, const std::function<void(std::u16string_view, XmlDoc&)>& visit);
  // Frees the documents' trees. Each is read again when it is next asked for.
  void ReleaseDocuments();
  bool AreDocumentsReleased() const { return documentsReleased_; }
  void SetDocumentsReleased(bool released) { documentsReleased_ = released; }
  // Forgets everything: documents, languages, texts and the current language.
  void ClearStrings();

  // ---- Languages
  std::vector<LanguageRecord>& GetLanguages() { return languages_; }
  uint32_t GetLanguage() const { return currentLanguage_; }
  // Answers the language before. When the new one's texts have to be loaded, all published texts are lost.
  uint32_t SetLanguage(uint32_t language);
  // Empty for an unknown language.
  std::u16string_view GetLanguageShortName(uint32_t language) const;
  // The document of the current language, or null.
  std::shared_ptr<XmlDoc> FindLanguage();
  // Adds the current language's words for kinds of places. False when the language has no document.
  bool LoadPoiTags(PoiTagIndex& tags, std::u16string_view topic);

private:
  template <class Value>
  using ByName = std::map<std::u16string, Value, std::less<>>;
  struct Node {
    std::shared_ptr<XmlDoc> document;
    int32_t element = -1;
  };
  struct Resolved {
    enum { kText, kEmpty, kMissing } state;
    std::u16string_view text;  // The text, or else the name that was looked up last.
  };

  Resolved Resolve(std::u16string_view key, uint32_t language) const;
  const Node* FindRegistered(std::u16string_view type, std::u16string_view name);
  const LanguageRecord* FindLanguageRecord(uint32_t language) const;
  // True when the text is a new one.
  static bool Put(StringTable& table, std::u16string_view key, std::u16string_view text);
  void ReadMenuItem(size_t position, const XmlDoc& item, std::u16string_view palette, MenuTexts& texts);

  std::map<uint32_t, StringTable> stringTables_;
  const MenuTexts* menu_ = nullptr;  // of the screen that paints, or handles input
  uint32_t currentLanguage_ = 0;
  uint32_t changeCount_ = 0;
  std::vector<std::shared_ptr<XmlDoc>> documents_;
  bool documentsReleased_ = false;
  ByName<ByName<Node>> registry_;
  std::vector<LanguageRecord> languages_;
};

TrResources& GetSkinResources();

// The form that screens use: Localize(u"@ask_exit_program").
inline std::u16string Localize(std::u16string_view key, TextFallback fallback = {}) {
  return GetSkinResources().Localize(key, fallback);
}
