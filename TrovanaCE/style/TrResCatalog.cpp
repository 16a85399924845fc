#include "style/TrResCatalog.h"

#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"

TrResCatalog::~TrResCatalog() {
  if (!SaveDictionaries()) LogText("Saving the dictionaries failed");
}

bool TrResCatalog::Load(std::u16string_view packagePath, std::u16string_view programFolder,
                        std::u16string_view resourceFolder) {
  programFolder_ = WithSeparator(programFolder);
  resourceFolder_ = WithSeparator(resourceFolder);
  std::u16string text;
  loaded_ = package_.Open(packagePath) && ReadText(u"ResCatalog.xml", text) && Parse(text, packagePath);
  const auto element = [this](std::u16string_view tag) { return GetTree().FindOwnerElement(kDocument, tag); };
  absoluteSpeedColors_ = SpeedColorTable::Read(GetTree(), element(u"speed_color_table_absolute"));
  relativeSpeedColors_ = SpeedColorTable::Read(GetTree(), element(u"speed_color_table_relative"));
  return loaded_;
}

bool TrResCatalog::ReadText(std::u16string_view name, std::u16string& text) {
  std::vector<uint8_t> bytes;
  if (!package_.ReadMember({WcsToMb(name, kCpCyrillic)}, bytes, ChartSource::kMaxResource)) return false;
  text = Utf16Text(bytes);
  return true;
}

// --- Topics

TrPresentation* TrResCatalog::GetPresentation(std::u16string_view topic) {
  const XmlTree& tree = GetTree();
  const int32_t element = loaded_ ? tree.FindOwnerElement(kDocument, u"presentation", u"Topic", topic) : XmlTree::kNone;
  const std::u16string_view name = tree.Value(tree.FindAttr(element, u"FileName"));
  if (!name.data()) return nullptr;
  auto known = presentations_.find(name);
  if (known == presentations_.end()) known = presentations_.emplace(name, LoadPresentation(name)).first;
  return known->second.get();
}

TrDictionary* TrResCatalog::GetDictionary(std::u16string_view topic) {
  const XmlTree& tree = GetTree();
  // Here the file's name counts only behind the topic.
  const int32_t attr = loaded_ ? tree.FindByPath(kDocument, u"dictionary", u"Topic", topic) : XmlTree::kNone;
  const std::u16string_view name = tree.Value(tree.FindAttr(attr, u"FileName"));
  if (!name.data()) return nullptr;
  auto known = dictionaries_.find(name);
  if (known == dictionaries_.end()) known = dictionaries_.emplace(name, LoadDictionary(name)).first;
  return known->second.get();
}

std::unique_ptr<TrPresentation> TrResCatalog::LoadPresentation(std::u16string_view name) {
  auto presentation = std::make_unique<TrPresentation>();
  std::u16string text;
  if (ReadText(name, text) && presentation->ParseText(text)) return presentation;
  LogPrintf("Can't read the presentation '%s'", WcsToMb(name).c_str());
  return nullptr;
}

std::unique_ptr<TrDictionary> TrResCatalog::LoadDictionary(std::u16string_view name) {
  auto dictionary = std::make_unique<TrDictionary>();
  if (const ZipEntry* entry = package_.FindEntry(WcsToMb(name, kCpCyrillic))) {
    const uint32_t stamp = entry->dosTime ^ entry->crc;  // versions of one time exist; their contents tell them apart
    std::u16string text;
    FileRecord saved;  // missing at a first start, which is no error to log
    // What a device brings along from before may know the time alone.
    if (GetFileRecord(SavedPath(name), saved) && dictionary->LoadSaved(SavedPath(name), {stamp, entry->dosTime})) {
      return dictionary;
    }
    if (ReadText(name, text) && dictionary->ParseText(text, stamp)) return dictionary;
  }
  LogPrintf("Can't read the dictionary '%s'", WcsToMb(name).c_str());
  return nullptr;
}

std::u16string TrResCatalog::SavedPath(std::u16string_view name) const {
  return ResolveBelow(resourceFolder_, WithExtension(name, u".bxml"));
}

bool TrResCatalog::SaveDictionaries() {
  bool saved = true;
  for (const auto& [name, dictionary] : dictionaries_) {
    if (dictionary) saved = dictionary->Save(SavedPath(name)) && saved;
  }
  return saved;
}

void TrResCatalog::ResetStyles() {
  for (const auto& [name, presentation] : presentations_) {
    if (presentation) presentation->ResetStyles();
  }
}

// --- Fixed entries

bool TrResCatalog::GetDayNightBackground(uint32_t& day, uint32_t& night) const {
  const std::u16string_view dayText = GetParamText(u"colors", u"DayColorBkg");
  const std::u16string_view nightText = GetParamText(u"colors", u"NightColorBkg");
  if (!dayText.data() || !nightText.data()) return false;
  day = WcsHexToUInt(dayText);
  night = WcsHexToUInt(nightText);
  return true;
}

std::u16string_view TrResCatalog::GetOverviewMapFile() const {
  return GetTree().Value(GetTree().FindOwnerElement(kDocument, u"overviewMap", u"FileName"));
}

bool TrResCatalog::LoadParamXml(std::u16string_view fileName, ParamXml& file) const {
  return file.Load(resourceFolder_ + std::u16string(fileName)) || file.Load(programFolder_ + std::u16string(fileName));
}
