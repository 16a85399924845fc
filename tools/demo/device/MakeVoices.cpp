#include "device/MakeVoices.h"

#include <filesystem>

#include "TrUtils/files/Paths.h"
#include "platform/Files.h"

bool WriteVoices() {
  using enum std::filesystem::copy_options;
  std::error_code error;
  std::filesystem::copy(DEMO_VOICE_FOLDER, platform::HostPath(VoicePath()), recursive | overwrite_existing, error);
  return !error;
}
