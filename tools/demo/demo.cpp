// demo OUTPUT_FOLDER: writes the demo device into an empty or existing folder.
//
// Everything in it is our own or made from free sources. The same arguments give the same bytes.
#include <cstdio>
#include <exception>
#include <filesystem>

#include "MakeCharts.h"
#include "MakeDefaults.h"
#include "MakeFont.h"
#include "MakeLangPack.h"
#include "MakeResources.h"
#include "MakeSplash.h"
#include "MakeVoices.h"
#include "TrUtils/Paths.h"
#include "platform/Files.h"

namespace {

constexpr struct {
  const char* what;
  bool (*write)();
} kWriters[] = {
    {"fonts", WriteFonts},
    {"map styles", WriteResources},
    {"language pack", WriteLangPack},
    {"splash pictures", WriteSplash},
    {"charts", WriteCharts},
    {"voices", WriteVoices},
    {"defaults", WriteDefaults},
};

}  // namespace

int main(int count, char** arguments) try {
  if (count != 2) {
    std::fprintf(stderr, "Usage: %s OUTPUT_FOLDER\n", arguments[0]);
    return 2;
  }
  std::filesystem::create_directories(arguments[1]);
  platform::SetDeviceRoot(arguments[1]);
  MakeDirTree(GetProgramDir());
  for (const auto& writer : kWriters) {
    if (!writer.write()) {
      std::fprintf(stderr, "Can't write the %s\n", writer.what);
      return 1;
    }
  }
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
