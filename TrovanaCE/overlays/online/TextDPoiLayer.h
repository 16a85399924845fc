// The layer of short texts that drivers leave at a place: each shows its age, and its beginning in a bubble.
//
// Data that doesn't add up is refused as a whole: the answer is false and nothing changes. Core thread only.
#pragma once

#include <optional>

#include "overlays/online/DynObjLayer.h"

class TextDPoiLayer final : public TrDynObjLayer {
public:
  static constexpr uint32_t kUserTexts = 0;  // The kind of what users write.
  static constexpr size_t kShownLength = 30;

  explicit TextDPoiLayer(TrResCatalog* catalog) : TrDynObjLayer(catalog, u"TextDPoi") {}

  // Replaces all texts by ReportGroups and their records: a ReportRecord, and a u32 count with that many UTF-16 units.
  // Without groups or without records there are none.
  bool SetObjects(std::span<const uint8_t> groups, std::span<const uint8_t> records);
  // Replaces or extends what earlier lists of this kind have brought. The list is a u32 version, 1, and its records have
  // doubles for latitude, longitude and time before the text.
  bool AddObjects(uint32_t kind, std::span<const uint8_t> list, size_t count, bool replace);
  // Appends a ReportRequest for each group of users' texts that the layer holds, or a single one for kNoGroup.
  void AppendKnownKeys(std::vector<uint8_t>& entries) const;

  // Finds the user's own texts too. The nearest comes first.
  std::vector<DinPoiHit> FindNear(GeoPoint centre, double radiusKm) const;
  // Selects a text and toggles its label; the same text once more only ends the selection.
  void SelectHit(const DinPoiHit& hit);
  std::optional<GeoPoint> GetSelection() const { return selection_; }

private:
  bool DrawObjectText(PointPainter& painter, const OnlinePoint& point, TextStyle style) override;
  void DrawWithoutStyles(PointPainter& painter, const OnlinePoint& point) override;

  std::optional<GeoPoint> selection_;
  std::u16string bubbleText_;  // It is a member so that a frame allocates nothing.
};
