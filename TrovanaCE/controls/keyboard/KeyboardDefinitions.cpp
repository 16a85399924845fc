#include "controls/keyboard/KeyboardDefinitions.h"

#include <algorithm>
#include <utility>

#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "skin/TrResources.h"

namespace {

using Definitions = std::vector<const KeyboardDefinition*>;

struct KeyboardTables {
  std::vector<KeyboardDefinition> definitions;
  std::u16string language = u"ru";
  std::u16string type = u"Qwerty";
  std::u16string previousType = u"Qwerty";
  uint32_t screenLanguage = 0;  // The keyboard's language last followed this language.
  std::vector<KeyboardListener*> listeners;
};

KeyboardTables g_tables;

void LoadKeyboardDefinition(XmlDoc& doc) {
  const uint32_t flags = WcsHexToUInt(doc.GetAttr(u"flags", u"0x00"));
  if ((flags & KeyboardDefinition::kSystemPanel) && !GetApp().IsInputEngineAvailable()) return;
  KeyboardDefinition& definition = g_tables.definitions.emplace_back();
  definition.type = doc.GetAttr(u"type");
  definition.lang = doc.GetAttr(u"lang", u"en");
  definition.layout = doc.GetAttr(u"layout");
  definition.flags = flags;
  if (!doc.Find(u"items")) return;
  for (int32_t i = 0; doc.Find(u"item", i); ++i, doc.Leave()) {
    const AttrMap item = doc.Attributes();
    const std::u16string* key = item.Find(u"key");
    const std::u16string* characters = item.Find(u"name");
    if (key && characters) {
      definition.items.SetKeyChars(*key, *characters, SameWord(item.GetString(u"type"), u"search"));
    }
  }
  doc.Leave();
}

bool HasLanguage(std::u16string_view language) {
  return std::ranges::any_of(g_tables.definitions, [&](const auto& definition) { return definition.lang == language; });
}

// Returns the tables, after reading the definitions and choosing a language that has a keyboard.
KeyboardTables& Tables() {
  TrResources& resources = GetSkinResources();
  if (g_tables.definitions.empty()) {
    resources.ForEachNodeOfType(u"Keyboard", [](std::u16string_view, XmlDoc& doc) { LoadKeyboardDefinition(doc); });
  }
  if (g_tables.definitions.empty()) return g_tables;
  if (std::exchange(g_tables.screenLanguage, resources.GetLanguage()) != resources.GetLanguage()) {
    const std::u16string_view language = resources.GetLanguageShortName(resources.GetLanguage());
    if (HasLanguage(language)) g_tables.language = language;
  }
  if (!HasLanguage(g_tables.language)) g_tables.language = g_tables.definitions.front().lang;
  return g_tables;
}

Definitions OfCurrentLanguage() {
  const KeyboardTables& tables = Tables();
  Definitions found;
  for (const KeyboardDefinition& definition : tables.definitions) {
    if (definition.lang == tables.language) found.push_back(&definition);
  }
  return found;
}

Definitions::const_iterator FindType(const Definitions& definitions, std::optional<std::u16string_view> type) {
  return std::ranges::find_if(definitions, [&](const auto* definition) { return !type || definition->type == *type; });
}

}  // namespace

void ReleaseKeyboardTables() { g_tables.definitions.clear(); }

void ResetCurrentKeyboard() { g_tables = {}; }

const KeyboardDefinition* GetCurrentKeyboardDefinition() {
  const Definitions definitions = OfCurrentLanguage();
  const auto found = FindType(definitions, g_tables.type);
  return found == definitions.end() ? nullptr : *found;
}

const KeyboardDefinition* GetNextKeyboardDefinition(std::optional<std::u16string_view> type) {
  const Definitions definitions = OfCurrentLanguage();
  const auto found = FindType(definitions, type);
  if (found == definitions.end()) return nullptr;
  return found + 1 == definitions.end() ? definitions.front() : found[1];
}

const KeyboardDefinition* FindKeyboardDefinitionWithFlags(uint32_t mask, std::optional<std::u16string_view> type) {
  const Definitions definitions = OfCurrentLanguage();
  const auto found = std::find_if(FindType(definitions, type), definitions.end(),
                                  [mask](const auto* definition) { return definition->flags & mask; });
  return found == definitions.end() ? nullptr : *found;
}

std::u16string GetNextKeyboardType() {
  const Definitions definitions = OfCurrentLanguage();
  const auto current = FindType(definitions, g_tables.type);
  if (current == definitions.end()) return {};
  const size_t next = static_cast<size_t>(current - definitions.begin()) + 1;
  for (size_t i = 0; i < definitions.size(); ++i) {
    const KeyboardDefinition& candidate = *definitions[(next + i) % definitions.size()];
    if (!(candidate.flags & KeyboardDefinition::kNotInCycle)) return candidate.type;
  }
  return definitions[next % definitions.size()]->type;
}

std::vector<std::u16string> GetOfferedKeyboardTypes() {
  std::vector<std::u16string> types;
  for (const KeyboardDefinition* definition : OfCurrentLanguage()) {
    if (definition->flags == 0 || (definition->flags & KeyboardDefinition::kSystemPanel)) {
      types.push_back(definition->type);
    }
  }
  return types;
}

const KeyboardDefinition* ChooseKeyboardDefinition() {
  if (const KeyboardDefinition* current = GetCurrentKeyboardDefinition()) return current;
  if (g_tables.definitions.empty()) return nullptr;
  auto chosen = std::ranges::find(g_tables.definitions, g_tables.type, &KeyboardDefinition::type);
  if (chosen == g_tables.definitions.end()) chosen = g_tables.definitions.begin();
  g_tables.language = chosen->lang;
  g_tables.type = chosen->type;
  return &*chosen;
}

const std::u16string& GetKeyboardLanguage() { return Tables().language; }
const std::u16string& GetKeyboardType() { return g_tables.type; }
const std::u16string& GetPreviousKeyboardType() { return g_tables.previousType; }

void SetKeyboardLanguage(std::u16string_view language) {
  KeyboardTables& tables = Tables();
  if (language == tables.language || !HasLanguage(language)) return;
  tables.language = language;
  // If the new language lacks the current page, such as that of accented letters, its first page is shown.
  if (!GetCurrentKeyboardDefinition()) tables.type = OfCurrentLanguage().front()->type;
  Keyboard::UpdateAllKeyboards();
}

void Keyboard::SwitchKeyboardType(std::u16string_view type) {
  if (type.empty() || type == g_tables.type) return;
  g_tables.previousType = std::exchange(g_tables.type, std::u16string(type));
  UpdateAllKeyboards();
}

void SetKeyboardTypeForAll(std::u16string_view type) {
  Keyboard::SwitchKeyboardType(type);
  if (!g_tables.listeners.empty()) g_tables.listeners.back()->onTypeChanged_();
}

KeyboardListener::KeyboardListener(std::function<void()> onTypeChanged) : onTypeChanged_(std::move(onTypeChanged)) {
  g_tables.listeners.push_back(this);
}

KeyboardListener::~KeyboardListener() { std::erase(g_tables.listeners, this); }

DigitsKeyboard::DigitsKeyboard() {
  const KeyboardDefinition* digits = FindKeyboardDefinitionWithFlags(KeyboardDefinition::kDigits, GetKeyboardType());
  if (!digits || digits->type == GetKeyboardType()) return;
  typeBefore_ = GetKeyboardType();
  SetKeyboardTypeForAll(digits->type);
}

DigitsKeyboard::~DigitsKeyboard() {
  if (typeBefore_) SetKeyboardTypeForAll(*typeBefore_);
}
