// The demo device, a copy for each test, with a journal; and what its screen shows.
#pragma once

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "platform/Window.h"
#include "support/Folders.h"
#include "support/TempDevice.h"

class DemoDevice : public TempDevice {
public:
  explicit DemoDevice(const std::string& screen = "400x300") {
    std::filesystem::copy(BuildFolder() + "/test-device", Root(),
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
    std::ofstream(Root() + "/device.ini") << "screen=" << screen << "\njournal=journal.txt\n";
  }

  std::string Path(const std::string& name) const { return Root() + "/Navi/" + name; }
  std::string Read(const std::string& name) const {
    std::ifstream file(Path(name), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Leaves so much of a file.
  void Cut(const std::string& name, size_t size) const { std::filesystem::resize_file(Path(name), size); }
};

struct ScreenPicture {
  explicit ScreenPicture(const TempDevice& device) {
    std::ifstream file(device.Root() + "/screen.bmp", std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    constexpr size_t kHeader = 54;
    if (bytes.size() < kHeader) return;
    std::memcpy(&size.width, &bytes[18], 4);
    std::memcpy(&size.height, &bytes[22], 4);
    pixels.assign(bytes.begin() + kHeader, bytes.end());
  }
  bool operator==(const ScreenPicture&) const = default;

  // Rows lie from the bottom up, in whole words.
  const uint8_t* At(int x, int y) const {
    return &pixels[(size.width * 3 + 3) / 4 * 4 * (size.height - 1 - y) + 3 * x];
  }
  // How much of this picture the other one shows too, so many pixels further right and down: 0 to 1.
  double SharedWith(const ScreenPicture& other, int right = 0, int down = 0) const {
    if (size != other.size) return 0;
    int same = 0, all = 0;
    for (int y = std::max(0, -down); y < size.height - std::max(0, down); ++y) {
      for (int x = std::max(0, -right); x < size.width - std::max(0, right); ++x, ++all) {
        same += std::memcmp(At(x, y), other.At(x + right, y + down), 3) == 0;
      }
    }
    return all ? 1.0 * same / all : 0;
  }
  double Brightness() const {
    double sum = 0;
    for (const uint8_t value : pixels) sum += value;
    return pixels.empty() ? 0 : sum / static_cast<double>(pixels.size()) / 255;
  }

  platform::Size size;
  std::vector<uint8_t> pixels;
};
