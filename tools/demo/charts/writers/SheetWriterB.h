// Writes a sheet of map objects in format B (mapdata/chart/SheetFormatB.h). Objects and lines are numbered from 1.
#pragma once

#include <string>
#include <unordered_map>

#include "charts/writers/SheetBuilder.h"

namespace demo {

class SheetWriterB final : public SheetBuilder {
public:
  explicit SheetWriterB(GeoPoint centre, uint32_t coarseness = 1);

  int32_t ReadersUnit() const override;
  std::vector<uint8_t> Finish() override;

private:
  uint32_t AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values) override;
  uint32_t AddText(std::u16string_view text);

  void PutCount(size_t count);
  void PutDouble(double value);
  void PutPlane();
  void PutGeometry(uint32_t geometry);
  void PutHeights();

  std::vector<uint8_t> records_;
  std::vector<char16_t> texts_;
  // Equal attributes and texts are stored once.
  std::unordered_map<std::string, uint32_t> recordNumbers_;
  std::unordered_map<std::u16string, uint32_t> textPlaces_;

  std::vector<uint8_t> bytes_;
  uint32_t mask_ = 0;
};

}  // namespace demo
