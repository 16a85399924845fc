// Good sheets of format B with a few words changed and the end cut off: whatever opens can be read to its end, and soon.
// In one of them each object lists the parts of all others.
#include "Sheets.h"
#include "mapdata/SheetSketchB.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Bytes good[] = {SheetSketchB::OfEverything().Build(),
                               SheetSketchB::OfSharedParts(2000, sheetb::Object::kMultipartArea).Build()};
  if (size >= 2) ReadSheet(DecodeSheetB(Damaged(good[size % 2], data, size)));
  return 0;
}
