// A device of a test's own: an empty folder as its root, with the program's folder in it, gone at the end.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/Files.h"

class TempDevice {
public:
  TempDevice() : before_(platform::DeviceRoot()) {
    std::string name = (std::filesystem::temp_directory_path() / "device-XXXXXX").string();
    root_ = mkdtemp(name.data());
    platform::SetDeviceRoot(root_);
    std::filesystem::create_directory(root_ + "/Navi");
  }
  ~TempDevice() {
    platform::SetDeviceRoot(before_);
    std::error_code ignored;
    std::filesystem::remove_all(root_, ignored);
  }
  TempDevice(const TempDevice&) = delete;
  TempDevice& operator=(const TempDevice&) = delete;

  // The machine's path of the root.
  const std::string& Root() const { return root_; }

private:
  std::string before_;
  std::string root_;
};
