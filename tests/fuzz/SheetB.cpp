// A good sheet of format B with a few words changed and its end cut off: whatever opens can be read to its end.
#include "Sheets.h"
#include "mapdata/SheetSketchB.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Bytes good = SheetSketchB::OfEverything().Build();
  if (size >= 2) ReadSheet(DecodeSheetB(Damaged(good, data, size)));
  return 0;
}
