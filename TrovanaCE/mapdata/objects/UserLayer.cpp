#include "mapdata/objects/UserLayer.h"

#include <algorithm>

#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "core/CoreContext.h"
#include "mapdata/objects/ObjectSetWriter.h"
#include "style/TrResCatalog.h"

namespace {

constexpr std::u16string_view FileOf(ObjectLayer layer) {
  switch (layer) {
    case ObjectLayer::kOwnSigns:
      return u"TraffSign.bkm";
    case ObjectLayer::kOwnCameras:
      return u"SpeedCam.bkm";
    default:
      return u"Poi.bkm";
  }
}

bool HasFile(std::u16string_view path) {
  FileRecord file;
  return GetFileRecord(path, file);
}

// The last one, when there are several alike.
ObjectHandle FindObject(const MapObjectSet& set, const LayerObject& wanted) {
  ObjectHandle found = kNoObject;
  for (uint32_t cell = 0; cell < set.Grid().CellCount(); ++cell) {
    set.ForEachInCell(cell, [&](ObjectHandle handle, const ObjectRecord& record) {
      LayerObject object{record.at, {}};
      if (record.at == wanted.at && set.GetObjectText(handle, object.text) && object == wanted) found = handle;
    });
  }
  return found;
}

const TrDictionary* DictionaryOf(ObjectLayer layer, const WorkSpace& workSpace) {
  TrResCatalog* const catalog = workSpace.GetResCatalog();
  return catalog ? catalog->GetDictionary(GetLayerName(layer)) : nullptr;
}

}  // namespace

UserLayer::UserLayer(ObjectLayers& shown, ObjectLayer layer, const TrDictionary* dictionary,
                     std::u16string_view mapsFolder)
    : shown_(shown), layer_(layer), dictionary_(dictionary), path_(WithSeparator(mapsFolder).append(FileOf(layer))) {
  const bool isAlwaysThere = layer == ObjectLayer::kOwnPlaces;
  const bool hasFile = HasFile(path_);
  if (!dictionary || !(hasFile || isAlwaysThere)) return;
  LayerText text;
  if (hasFile && !ReadFile(file_, path_, text) && !isAlwaysThere) return;
  const std::u16string older = ProgramPath(u"bookmarks.dat");
  UserFile olderFile;
  const bool hasOlder = !hasFile && ReadFile(olderFile, older, text);
  objects_ = std::move(text.objects);
  if (hasOlder) {
    ShowAndSave();
  } else {
    Show();
  }
}

uint16_t UserLayer::Label() const { return static_cast<uint16_t>(dictionary_->GetHeaderLabel()); }

bool UserLayer::Read(std::string_view text, LayerText& layer) const {
  return ReadLayerText(text, GetLayerName(layer_), *dictionary_, layer) || ReadBookmarks(text, *dictionary_, layer);
}

bool UserLayer::ReadFile(UserFile& file, std::u16string_view path, LayerText& layer) const {
  const std::optional<std::string> text = file.LoadText(path);
  return text && file.Take(Read(*text, layer) ? std::optional(layer.lostLines) : std::nullopt);
}

// --- Changes

// Each of the two may be null.
LayerChange UserLayer::Change(const LayerObject* old, const LayerObject* object, ObjectHandle* handle) {
  const auto replaced = old ? std::ranges::find(objects_, *old) : objects_.end();
  if (!set_ || (old && replaced == objects_.end())) return LayerChange::kRefused;
  LayerText stored;  // as it will come back at the next start
  if (object && (!Read(WriteLayerText(GetLayerName(layer_), Label(), {object, 1}), stored) || stored.objects.empty()))
    return LayerChange::kRefused;

  if (old) objects_.erase(replaced);
  std::ranges::move(stored.objects, std::back_inserter(objects_));
  const LayerChange change = ShowAndSave();
  if (handle) *handle = FindObject(*set_, objects_.back());
  return change;
}

std::string UserLayer::GetText() const {
  return set_ ? WriteLayerText(GetLayerName(layer_), Label(), objects_) : std::string();
}

LayerChange UserLayer::TakeText(std::string_view text, bool inPlace) {
  LayerText taken;
  if (!set_ || !Read(text, taken) || taken.objects.empty()) return LayerChange::kRefused;
  if (taken.lostLines != 0) LogPrintf("%u lines of a backup can't be read", taken.lostLines);
  if (inPlace) objects_.clear();
  std::erase_if(taken.objects, [this](const LayerObject& object) { return HasNamesake(object); });
  std::ranges::move(taken.objects, std::back_inserter(objects_));
  return ShowAndSave();
}

// True when an object of the same name stands at the same point. The other attributes may have changed since.
bool UserLayer::HasNamesake(const LayerObject& object) const {
  const auto nameOf = [label = Label()](const LayerObject& named) {
    const std::u16string* name = named.text.FindText(label);
    return name ? std::u16string_view(*name) : std::u16string_view();
  };
  return std::ranges::any_of(
      objects_, [&](const LayerObject& own) { return own.at == object.at && nameOf(own) == nameOf(object); });
}

void UserLayer::Show() {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.SetTopic(GetLayerName(layer_));
  const uint16_t label = Label();
  for (const LayerObject& object : objects_) {
    const auto& attributes = object.text.attributes;
    writer.AddObject(object.at, object.text, !attributes.empty() && attributes[0].code == label ? 0 : -1);
  }
  auto set = std::make_shared<MapObjectSet>();
  set->Open(std::make_unique<jMemStream>(writer.Finish()));
  set_ = std::move(set);
  shown_.SetUserLayer(layer_, set_);
}

LayerChange UserLayer::ShowAndSave() {
  Show();
  const std::string text = GetText();
  return file_.Save(path_, text.data(), text.size()) ? LayerChange::kSaved : LayerChange::kUnsaved;
}

// --- All of them

UserLayers::UserLayers(ObjectLayers& shown, const WorkSpace& workSpace, std::u16string_view mapsFolder)
    : places_(shown, ObjectLayer::kOwnPlaces, DictionaryOf(ObjectLayer::kOwnPlaces, workSpace), mapsFolder),
      signs_(shown, ObjectLayer::kOwnSigns, DictionaryOf(ObjectLayer::kOwnSigns, workSpace), mapsFolder),
      cameras_(shown, ObjectLayer::kOwnCameras, DictionaryOf(ObjectLayer::kOwnCameras, workSpace), mapsFolder) {}
