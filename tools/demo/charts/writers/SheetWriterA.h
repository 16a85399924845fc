// Writes a sheet of map objects in format A (mapdata/chart/SheetFormat.h). Lines that meet at an end share the point there.
#pragma once

#include <map>
#include <string>
#include <unordered_map>

#include "charts/writers/SheetBuilder.h"

namespace demo {

class SheetWriterA final : public SheetBuilder {
public:
  using SheetBuilder::SheetBuilder;

  std::vector<uint8_t> Finish() override;

private:
  struct Tables;

  uint32_t AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values) override;
  uint32_t AddText(std::u16string_view text);
  MapRect BoundsOf(const Object& object) const;
  void Encode(const Geometry& geometry, Tables& tables) const;
  void Encode(const Object& object, Tables& tables) const;
  SheetBlockHeader MakeHeader(const MapRect& extent, const Tables& tables) const;

  std::vector<uint8_t> attributes_;
  std::vector<uint8_t> texts_;
  std::vector<char16_t> alphabet_;
  uint32_t textUnits_ = 0;
  // Equal attributes and texts are stored once.
  std::unordered_map<std::string, uint32_t> attributePlaces_;
  std::unordered_map<std::u16string, uint32_t> textPlaces_;
  std::map<char16_t, uint8_t> letters_;
};

}  // namespace demo
