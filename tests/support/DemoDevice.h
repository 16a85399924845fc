// Gives each test its own copy of the demo device, with a journal, and reads what its screen shows.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "platform/Window.h"
#include "support/TempDevice.h"

class DemoDevice : public TempDevice {
public:
  explicit DemoDevice(const std::string& screen = "400x300");

  // Names are paths below the program's folder with forward slashes, such as "TrMaps/West.trmap".
  std::string Path(const std::string& name) const { return Root() + "/Navi/" + name; }
  std::string Read(const std::string& name) const;
  void Write(const std::string& name, const std::string& bytes) const;
  // Truncates a file to this size.
  void Cut(const std::string& name, size_t size) const { std::filesystem::resize_file(Path(name), size); }
  // Gives a key of settings.ini a value, as an editor would; before the first start, a key of default.ini.
  void SetSetting(const std::string& key, const std::string& value) const;
};

struct ScreenPicture {
  // Reads screen.bmp, which a program without a display keeps up to date.
  explicit ScreenPicture(const TempDevice& device);
  ScreenPicture(std::span<const uint16_t> pixels565, platform::Size size);
  bool operator==(const ScreenPicture&) const = default;

  // The pixel's blue, green and red.
  const uint8_t* At(int x, int y) const { return &pixels[RowBytes() * (size.height - 1 - y) + 3 * x]; }
  // Returns the share of pixels, from 0 to 1, that the other picture shows too, shifted by this many pixels right and
  // down.
  double SharedWith(const ScreenPicture& other, int right = 0, int down = 0) const;
  double Brightness() const;
  void Save(const std::string& bmpPath) const;

  platform::Size size;
  std::vector<uint8_t> pixels;  // The rows run from the bottom up, and are padded to four bytes.

private:
  int RowBytes() const { return (size.width * 3 + 3) / 4 * 4; }
};
