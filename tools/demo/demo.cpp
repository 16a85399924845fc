// demo OUTPUT_FOLDER [--server]: writes the demo device into an empty or existing folder, and with the option also the
// files that navserv offers it.
//
// Everything in it is our own or made from free sources. The same arguments give the same bytes.
//
//   device/   has one writer for each part of the device; start reading there
//   country/  generates the model of the country, and charts/ turns that model into chart files
//   fonts/    makes outline fonts, and images/ paints bitmaps from the SVG files in icons/
//   packer/   expands the XML in skin/ and packs it into archives
//   voice/    is a program of its own that speaks the prompts
#include <cstdio>
#include <exception>
#include <filesystem>

#include "TrUtils/files/Paths.h"
#include "device/MakeCharts.h"
#include "device/MakeDefaults.h"
#include "device/MakeFont.h"
#include "device/MakeLangPack.h"
#include "device/MakeResources.h"
#include "device/MakeServerFiles.h"
#include "device/MakeSplash.h"
#include "device/MakeVoices.h"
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
  const bool withServer = count == 3 && std::string_view(arguments[2]) == "--server";
  if ((count != 2 && !withServer) || arguments[1][0] == '-') {
    std::fprintf(stderr, "Usage: %s OUTPUT_FOLDER [--server]\n", arguments[0]);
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
  if (withServer && !WriteServerFiles()) throw std::runtime_error("Can't write the server's files");
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
