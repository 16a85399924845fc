// A layer of the user's own: their places, traffic signs or speed cameras, each in a text file beside the charts.
//
// Every change is saved at once. It brings a new set for the map and the searches, so handles from before mean nothing
// any more; that is why objects are named by what they are, as they were read from any set of the layer. What is shown
// is what the file holds: a text may have lost its line breaks, and a place have moved by some centimetres. Core thread
// only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/files/UserFile.h"
#include "mapdata/objects/LayerText.h"
#include "mapdata/objects/ObjectLayers.h"

enum class LayerChange {
  kRefused,  // nothing changed
  kUnsaved,  // it's there until the program ends, or for good as soon as a later change can be saved
  kSaved,
};

class UserLayer {
public:
  // Reads the file and shows what it has. Signs and cameras are a layer only when there is a file; places always are, at
  // first with those of an older list of bookmarks. Without a dictionary there is no layer.
  UserLayer(ObjectLayers& shown, ObjectLayer layer, const TrDictionary* dictionary, std::u16string_view mapsFolder);

  bool IsEmpty() const { return objects_.empty(); }
  // Returns null when there is no layer. All changes are refused then.
  const std::shared_ptr<const MapObjectSet>& GetSet() const { return set_; }

  // An object needs a class, a latitude of at most 80 degrees, and no name or one of at most 255 characters. The handle
  // is the new object's.
  LayerChange Add(const LayerObject& object, ObjectHandle* handle = nullptr) {
    return Change(nullptr, &object, handle);
  }
  LayerChange Replace(const LayerObject& old, const LayerObject& object, ObjectHandle* handle = nullptr) {
    return Change(&old, &object, handle);
  }
  LayerChange Delete(const LayerObject& object) { return Change(&object, nullptr, nullptr); }

  // These export the whole layer as text and import it again, adding what is missing to the present objects or replacing
  // them. An older list of bookmarks is accepted too; a text without any object is not.
  std::string GetText() const;
  LayerChange TakeText(std::string_view text, bool inPlace);

private:
  uint16_t Label() const;
  bool Read(std::string_view text, LayerText& layer) const;
  bool ReadFile(UserFile& file, std::u16string_view path, LayerText& layer) const;
  bool HasNamesake(const LayerObject& object) const;
  LayerChange Change(const LayerObject* old, const LayerObject* object, ObjectHandle* handle);
  void Show();
  LayerChange ShowAndSave();

  ObjectLayers& shown_;
  const ObjectLayer layer_;
  const TrDictionary* const dictionary_;
  const std::u16string path_;
  std::vector<LayerObject> objects_;
  std::shared_ptr<const MapObjectSet> set_;  // made of them
  UserFile file_;
};

// All layers of the user's own. They are loaded at start-up.
class UserLayers {
public:
  UserLayers(ObjectLayers& shown, const WorkSpace& workSpace, std::u16string_view mapsFolder);

  // The layer must be one of the user's own.
  UserLayer& Of(ObjectLayer layer) {
    return layer == ObjectLayer::kOwnSigns ? signs_ : layer == ObjectLayer::kOwnCameras ? cameras_ : places_;
  }

private:
  UserLayer places_;
  UserLayer signs_;
  UserLayer cameras_;
};
