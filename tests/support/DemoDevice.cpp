#include "support/DemoDevice.h"

#include <cstring>
#include <fstream>
#include <numeric>
#include <sstream>

#include "support/Folders.h"

namespace fs = std::filesystem;

namespace {

constexpr int32_t kBmpHeaderBytes = 54;

std::string ReadFile(const std::string& path) {
  std::ostringstream bytes;
  bytes << std::ifstream(path, std::ios::binary).rdbuf();
  return std::move(bytes).str();
}

std::string Utf16(const std::string& ascii) {
  std::string bytes;
  for (const char c : ascii) bytes += {c, '\0'};
  return bytes;
}

}  // namespace

DemoDevice::DemoDevice(const std::string& screen) {
  fs::copy(BuildFolder() + "/test-device", Root(), fs::copy_options::recursive | fs::copy_options::overwrite_existing);
  std::ofstream(Root() + "/device.ini") << "screen=" << screen << "\njournal=journal.txt\n";
  SetSetting("subset_autostartgps", "0");  // This device has no receiver unless the test gives it one.
  SetSetting("subset_COM_port", "0");
}

std::string DemoDevice::Read(const std::string& name) const { return ReadFile(Path(name)); }

void DemoDevice::Write(const std::string& name, const std::string& bytes) const {
  std::ofstream(Path(name), std::ios::binary) << bytes;
}

void DemoDevice::SetSetting(const std::string& key, const std::string& value) const {
  const std::string name = fs::exists(Path("settings.ini")) ? "settings.ini" : "default.ini";
  std::string bytes = Read(name);
  const std::string lineEnd = Utf16("\r\n"), line = Utf16(key + "=" + value) + lineEnd;
  const size_t first = bytes.starts_with("\xFF\xFE") ? 2 : 0;
  // The first line has no line end before it, so one is put there for the search.
  const size_t found = (lineEnd + bytes.substr(first)).find(lineEnd + Utf16(key + "="));
  if (found == std::string::npos) {
    bytes.insert(first, line);
  } else {
    bytes.replace(first + found, bytes.find(lineEnd, first + found) + lineEnd.size() - (first + found), line);
  }
  Write(name, bytes);
}

ScreenPicture::ScreenPicture(const TempDevice& device) {
  const std::string bytes = ReadFile(device.Root() + "/screen.bmp");
  if (bytes.size() < kBmpHeaderBytes) return;
  std::memcpy(&size.width, &bytes[18], 4);
  std::memcpy(&size.height, &bytes[22], 4);
  pixels.assign(bytes.begin() + kBmpHeaderBytes, bytes.end());
}

ScreenPicture::ScreenPicture(std::span<const uint16_t> pixels565, platform::Size size)
    : size(size), pixels(static_cast<size_t>(RowBytes()) * size.height) {
  for (int y = 0; y < size.height; ++y) {
    uint8_t* out = &pixels[RowBytes() * (size.height - 1 - y)];
    for (const uint16_t pixel : pixels565.subspan(y * size.width, size.width)) {
      *out++ = static_cast<uint8_t>((pixel & 31) * 255 / 31);
      *out++ = static_cast<uint8_t>((pixel >> 5 & 63) * 255 / 63);
      *out++ = static_cast<uint8_t>((pixel >> 11) * 255 / 31);
    }
  }
}

double ScreenPicture::SharedWith(const ScreenPicture& other, int right, int down) const {
  if (size != other.size) return 0;
  int same = 0, all = 0;
  for (int y = std::max(0, -down); y < size.height - std::max(0, down); ++y) {
    for (int x = std::max(0, -right); x < size.width - std::max(0, right); ++x, ++all) {
      same += std::memcmp(At(x, y), other.At(x + right, y + down), 3) == 0;
    }
  }
  return all ? 1.0 * same / all : 0;
}

double ScreenPicture::Brightness() const {
  return pixels.empty() ? 0 : std::accumulate(pixels.begin(), pixels.end(), 0.0) / pixels.size() / 255;
}

void ScreenPicture::Save(const std::string& bmpPath) const {
  constexpr int32_t kInfoBytes = 40, kOnePlaneOf24Bits = 24 << 16 | 1;
  const int32_t header[13] = {kBmpHeaderBytes + static_cast<int32_t>(pixels.size()),
                              0,
                              kBmpHeaderBytes,
                              kInfoBytes,
                              size.width,
                              size.height,
                              kOnePlaneOf24Bits};
  std::ofstream file(bmpPath, std::ios::binary);
  file.write("BM", 2).write(reinterpret_cast<const char*>(header), sizeof header);
  file.write(reinterpret_cast<const char*>(pixels.data()), static_cast<std::streamsize>(pixels.size()));
}
