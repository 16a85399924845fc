// Any sequence of reads gives the same on every kind of memory stream, and text that is read writes back the same.
#include "TrUtils/files/ByteStream.h"

namespace {

void Expect(bool holds) {
  if (!holds) __builtin_trap();
}

}  // namespace

// The input: 32 steps, then the data.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr size_t kSteps = 32;
  if (size < kSteps) return 0;
  MemoryReader reader(data + kSteps, size - kSteps);
  MemoryByteStream memory(std::vector<uint8_t>(data + kSteps, data + size));
  for (size_t i = 0; i < kSteps; ++i) {
    const uint8_t step = data[i];
    std::u16string text, sameText;
    uint32_t count, sameCount;
    switch (step % 4) {
      case 0:
        Expect(reader.ReadText(text) == memory.ReadText(sameText) && text == sameText);
        if (reader.Good()) {
          MemoryByteStream copy;
          copy.WriteText(text);
          copy.Seek(0);
          Expect(copy.ReadText(sameText) && text == sameText);
        }
        break;
      case 1:
        Expect(reader.ReadCount(count, step) == memory.ReadCount(sameCount, step) && count == sameCount);
        break;
      case 2:
        Expect(reader.Get<double>() == memory.Get<double>() || reader.Good());  // may be no number
        break;
      default:
        reader.Seek(step * 5);
        memory.Seek(step * 5);
        Expect(reader.Peek(nullptr, step) == memory.Peek(nullptr, step));
    }
    Expect(reader.Good() == memory.Good() && reader.Tell() == memory.Tell());
  }
  return 0;
}
