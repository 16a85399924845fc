// Gives a test a device of its own: a temporary root folder that holds only the program's folder, and is deleted at the
// end.
#pragma once

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <system_error>

#include "platform/Files.h"

class TempDevice {
public:
  TempDevice() : before_(platform::DeviceRoot()) {
    std::string name = (std::filesystem::temp_directory_path() / "device-XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
    root_ = name;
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
