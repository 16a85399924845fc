#include "support/StoryWarnings.h"

#include <stdexcept>

#include "core/CoreContext.h"
#include "mapdata/objects/ObjectSetWriter.h"
#include "style/TrResCatalog.h"

void PutObjects(Story& story, ObjectLayer layer, const std::vector<RoadsideObject>& objects) {
  const TrDictionary& classes = *GetCoreContext().workSpace->GetResCatalog()->GetDictionary(GetLayerName(layer));
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  writer.SetTopic(GetLayerName(layer));
  for (const auto& [acronym, at, attributes] : objects) {
    writer.AddObject(GeoToMap(at), {classes.GetCode(classes.FindObjByAcron(acronym)), attributes}, -1);
  }
  const auto set = std::make_shared<MapObjectSet>();
  if (!set->Open(std::make_unique<jMemStream>(writer.Finish()))) throw std::logic_error("The objects can't be read.");
  story.Do([=] { GetCoreContext().objects->SetUserLayer(layer, set); });
}
