#include "skin/TrResources.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "platform/Memory.h"
#include "skin/XmlElement.h"
#include "style/PoiTagIndex.h"

namespace {

constexpr std::u16string_view kRegisteredTypes[] = {u"menu", u"layout", u"langname", u"Keyboard", u"controlbuttons"};
// A menu never inherits these from the menu before it.
constexpr std::u16string_view kResetProps[] = {u"nextmenu", u"prevmenu", u"title", u"layout", u"autohide", u"rect"};
constexpr int kMaxAliases = 64;  // A longer chain is taken for a cycle.
constexpr size_t kMaxStringLength = 254;

std::u16string_view WithoutMark(std::u16string_view text) { return text.substr(text.starts_with(kWordsMark)); }

}  // namespace

TrResources& GetSkinResources() {
  static TrResources resources;
  return resources;
}

// ---- Texts

TrResources::Resolved TrResources::Resolve(std::u16string_view key, uint32_t language) const {
  if (!key.starts_with(u'@')) return {Resolved::kText, WithoutMark(key)};
  if (key == u"@@") return {Resolved::kText, u"@"};
  std::u16string_view name = key.substr(1);
  auto table = stringTables_.find(language != 0 ? language : currentLanguage_);
  if (table == stringTables_.end()) table = stringTables_.find(0);
  const auto find = [&]() -> const std::u16string* {
    for (const StringTable* texts : {menu_, table != stringTables_.end() ? &table->second : nullptr}) {
      const auto entry = texts ? texts->find(name) : StringTable::const_iterator();
      if (texts && entry != texts->end()) return &entry->second;
    }
    return nullptr;
  };
  for (int step = 0; step < kMaxAliases; ++step) {
    const std::u16string* entry = find();
    if (!entry) break;
    const std::u16string_view text = *entry;
    if (text.empty()) return {Resolved::kEmpty, name};
    if (text[0] != u'@') return {Resolved::kText, WithoutMark(text)};
    if (SameWord(text.substr(1), name)) break;
    name = text.substr(1);
  }
  return {Resolved::kMissing, name};
}

std::u16string_view TrResources::Peek(std::u16string_view key, TextFallback fallback, uint32_t language) const {
  const Resolved found = Resolve(key, language);
  return found.state != Resolved::kText && fallback ? *fallback : found.text;
}

std::u16string_view TrResources::PeekPublished(std::u16string_view key) const {
  const Resolved found = Resolve(key, 0);
  return found.state == Resolved::kEmpty ? std::u16string_view() : found.text;
}

std::u16string TrResources::LocalizeString(std::u16string_view key, TextFallback fallback, uint32_t language) const {
  return std::u16string(Peek(key, fallback, language).substr(0, kMaxStringLength));
}

void TrResources::SetString(std::u16string_view key, std::u16string_view text) {
  for (auto& [language, table] : stringTables_) {
    if (!Put(table, key, text)) continue;
    ++changeCount_;
    text = table.find(key)->second;  // It may have been a view of the entry that it has replaced.
  }
}

bool TrResources::Put(StringTable& table, std::u16string_view key, std::u16string_view text) {
  auto entry = table.find(key);
  if (entry != table.end() && entry->second == text) return false;
  if (entry == table.end()) entry = table.emplace(key, u"").first;
  entry->second = text;
  return true;
}

std::u16string TrResources::FormatPathTitle(std::u16string_view parentTitle, std::u16string_view key) const {
  std::u16string title(parentTitle);
  if (!title.empty()) title += u" \u203A ";
  const std::u16string text = Localize(u"@" + std::u16string(key));
  return title.append(text.empty() ? key : text);
}

void TrResources::LoadStringTable(const XmlDoc& document) {
  ++changeCount_;
  const XmlTree& tree = document.Tree();
  for (const XmlElement table : XmlElement(tree, tree.Root()).Child(u"stringtable").Children(u"table")) {
    StringTable& texts = stringTables_[static_cast<uint32_t>(WcsParseInt(table.Attr(u"langid")))];
    for (const XmlElement string : table.Children(u"string")) {
      if (string.HasAttr(u"name")) texts[std::u16string(string.Attr(u"name"))] = string.Attr(u"value");
    }
  }
}

// ---- Menus

bool TrResources::LoadMenuProps(std::u16string_view name, MenuTexts& texts) {
  const std::shared_ptr<XmlDoc> document = OpenNode(u"menu", name);
  if (!document) return false;
  const XmlElement menu(document->Tree(), document->Current());
  const std::u16string palette = Localize(u"@curpalette");

  // A text that is the same again must not count as a change, so each is written once.
  const bool hasProps = document->Find(u"props");
  for (const std::u16string_view key : kResetProps) {
    changeCount_ += Put(texts, key, hasProps ? document->GetAttr(key) : std::u16string_view());
  }
  if (hasProps) {
    for (const auto& [key, text] : document->Attributes()) changeCount_ += Put(texts, key, text);
  }

  const XmlElement list = menu.Child(u"items");
  if (!list) return false;
  const std::vector<XmlElement> items = list.Children(u"item");
  for (size_t i = 0; !items.empty() && i < kMaxMenuItems; ++i) {
    // Reading through the document also gives the attributes that were set on an item at run time.
    document->SetPos(i < items.size() ? items[i].Node() : XmlTree::kNone);
    ReadMenuItem(i + 1, *document, palette, texts);
  }
  return true;
}

bool TrResources::HasMenuTexts(std::u16string_view name) {
  const std::shared_ptr<XmlDoc> document = OpenNode(u"menu", name);
  if (!document) return false;
  if (XmlElement(document->Tree(), document->Current()).Child(u"items").Child(u"item")) return true;
  const auto isText = [](const AttrMap::Entry& prop) { return prop.first != u"layout" && prop.first != u"rect"; };
  return document->Find(u"props") && std::ranges::any_of(document->Attributes(), isText);
}

void TrResources::ReadMenuItem(size_t position, const XmlDoc& item, std::u16string_view palette, MenuTexts& texts) {
  const auto imageName = [&](std::u16string_view attribute) {
    std::u16string image = Localize(item.GetAttr(attribute));
    if (item.Current() != XmlTree::kNone && image.find(u':') == image.npos) image.insert(0, u":").insert(0, palette);
    return image;
  };
  const std::u16string prefix = FormatWide(u"icon%d_", position);
  const auto put = [&](std::u16string_view part, std::u16string_view text) {
    changeCount_ += Put(texts, prefix + std::u16string(part), text);
  };
  put(u"image", imageName(u"image"));
  put(u"invoke", item.GetAttr(u"name"));
  put(u"text", item.GetAttr(u"tip"));
  put(u"status", imageName(u"status"));
  put(u"info", item.GetAttr(u"info"));
}

TrResources::ShownMenu::ShownMenu(const MenuTexts& texts) : before_(std::exchange(GetSkinResources().menu_, &texts)) {}
TrResources::ShownMenu::~ShownMenu() { GetSkinResources().menu_ = before_; }

// ---- Documents

bool TrResources::AddDocument(std::u16string_view path) {
  auto document = std::make_shared<XmlDoc>();
  if (!document->Load(path) || !document->IsLoaded()) return false;
  AddDocument(std::move(document));
  return true;
}

void TrResources::AddDocument(std::shared_ptr<XmlDoc> document) {
  const XmlElement root(document->Tree(), document->Tree().Root());
  for (const XmlElement language : root.Children(u"langname")) {
    languages_.push_back({WcsParseInt(language.Attr(u"id")), std::u16string(language.Attr(u"name")),
                          std::u16string(language.Attr(u"tip")), std::u16string(language.Attr(u"sname"))});
  }
  for (const std::u16string_view type : kRegisteredTypes) {
    ByName<Node>& nodes = registry_[std::u16string(type)];
    for (const XmlElement element : root.Children(type)) {
      if (element.Attr(u"name").empty()) continue;
      // Within one document the first element of a name counts, as it does for a search by path.
      Node& node = nodes[std::u16string(element.Attr(u"name"))];
      if (node.document != document) node = {document, element.Node()};
    }
  }
  documents_.push_back(std::move(document));
}

const TrResources::Node* TrResources::FindRegistered(std::u16string_view type, std::u16string_view name) {
  const auto nodes = registry_.find(type);
  if (nodes == registry_.end()) return nullptr;
  const auto node = nodes->second.find(name);
  if (node == nodes->second.end()) return nullptr;
  node->second.document->EnsureLoaded();
  return &node->second;
}

std::shared_ptr<XmlDoc> TrResources::FindNode(std::u16string_view type, std::u16string_view name) {
  const Node* node = FindRegistered(type, name);
  return node ? node->document : nullptr;
}

std::shared_ptr<XmlDoc> TrResources::OpenNode(std::u16string_view type, std::u16string_view name) {
  const Node* node = FindRegistered(type, name);
  if (!node || XmlElement(node->document->Tree(), node->element).Attr(u"name") != name) return nullptr;
  node->document->SetPos(node->element);
  return node->document;
}

void TrResources::ForEachNodeOfType(std::u16string_view type,
                                    const std::function<void(std::u16string_view, XmlDoc&)>& visit) {
  const auto nodes = registry_.find(type);
  if (nodes == registry_.end()) return;
  for (const auto& [name, node] : nodes->second) {
    if (const std::shared_ptr<XmlDoc> document = OpenNode(type, name)) visit(name, *document);
  }
}

void TrResources::ReleaseDocuments() {
  for (const std::shared_ptr<XmlDoc>& document : documents_) {
    if (!document->FileName().empty()) document->Clear();  // Without a file it could not be reloaded.
  }
  platform::CompactHeap();
  documentsReleased_ = true;
}

void TrResources::ClearStrings() {
  languages_.clear();
  stringTables_.clear();
  currentLanguage_ = 0;
  ++changeCount_;
  documents_.clear();
  registry_.clear();
}

// ---- Languages

const LanguageRecord* TrResources::FindLanguageRecord(uint32_t language) const {
  const auto record = std::ranges::find(languages_, static_cast<int32_t>(language), &LanguageRecord::id);
  return record != languages_.end() ? &*record : nullptr;
}

std::shared_ptr<XmlDoc> TrResources::FindLanguage() {
  const LanguageRecord* record = FindLanguageRecord(currentLanguage_);
  return record ? FindNode(u"langname", record->name) : nullptr;
}

uint32_t TrResources::SetLanguage(uint32_t language) {
  const uint32_t previous = std::exchange(currentLanguage_, language);
  ++changeCount_;
  if (stringTables_.contains(language)) return previous;
  if (const std::shared_ptr<XmlDoc> document = FindLanguage()) {
    stringTables_.clear();
    LoadStringTable(*document);
  }
  return previous;
}

std::u16string_view TrResources::GetLanguageShortName(uint32_t language) const {
  const LanguageRecord* record = FindLanguageRecord(language);
  return record ? record->sname : std::u16string_view();
}

bool TrResources::LoadPoiTags(PoiTagIndex& tags, std::u16string_view topic) {
  const std::shared_ptr<XmlDoc> document = FindLanguage();
  if (!document) return false;
  const XmlElement root(document->Tree(), document->Tree().Root());
  for (const XmlElement tag : root.Child(u"poitags", u"topic", topic).Children(u"tag")) {
    if (!tag.Attr(u"acron").empty() && !tag.Attr(u"value").empty()) tags.Add(tag.Attr(u"acron"), tag.Attr(u"value"));
  }
  return true;
}
