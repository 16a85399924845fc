#include "online/client/MapNotes.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/WideString.h"
#include "core/TrApp.h"

std::vector<MonitoredObject> LoadMonitoredObjects(std::u16string_view path) {
  std::u16string text;
  if (!ReadUtf16File(text, path)) return {};
  std::vector<MonitoredObject> objects;
  for (std::u16string& name : WStringSplit(text, u"\r\n")) {
    if (!name.empty()) objects.push_back({std::move(name)});
  }
  return objects;
}

void MapNotes::Add(MapNote note) {
  notes_.push_back(std::move(note));
  Publish();
}

void MapNotes::RemoveExpired() {
  const auto isExpired = [now = OleNow()](const MapNote& note) { return note.expiry < now; };
  if (std::erase_if(notes_, isExpired) > 0) Publish();
}

void MapNotes::Publish() {
  app_.ClearMapNotes();
  for (const MapNote& note : notes_) app_.AddMapNote(static_cast<int>(note.id), note.point, note.text);
}
