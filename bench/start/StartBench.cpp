// From the start of the process until the map is on the screen, beside a program that only opens an SDL2 window. Also what
// memory the program takes. Without a display Xvfb gives one.
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "Bench.h"
#include "platform/Files.h"
#include "platform/Window.h"
#include "platform/machine/DeviceRoot.h"

namespace fs = std::filesystem;

namespace {

const std::string kDevice = START_DEVICE;
const std::string kJournal = kDevice + "/journal.txt";

class Process {
public:
  explicit Process(std::vector<const char*> words) {
    words.push_back(nullptr);
    if (posix_spawnp(&id_, words[0], nullptr, nullptr, const_cast<char**>(words.data()), environ) != 0) id_ = 0;
  }
  ~Process() {
    if (id_ == 0) return;
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
  }
  Process(const Process&) = delete;
  Process& operator=(const Process&) = delete;

  double MemoryMb() const {
    std::ifstream status("/proc/" + std::to_string(id_) + "/status");
    for (std::string line; std::getline(status, line);) {
      if (line.starts_with("VmRSS:")) return std::stod(line.substr(6)) / 1024;
    }
    return 0;
  }

private:
  pid_t id_ = 0;
};

// Both programs tell in the journal when their picture is on the screen.
bool IsShown() {
  std::ifstream journal(kJournal);
  for (std::string line; std::getline(journal, line);) {
    if (line.ends_with("InitFinished")) return true;
  }
  return false;
}

void WaitUntilShown() {
  for (int i = 0; i < 100'000 && !IsShown(); ++i) usleep(500);
}

uint64_t Start(const char* program) {
  fs::remove(kJournal);
  Process process({program, kJournal.c_str()});
  WaitUntilShown();
  return 1;
}

void RemoveCaches() {
  for (const auto& entry : fs::directory_iterator(kDevice + "/Navi")) {
    if (entry.path().extension() == ".bxml" || entry.path().filename() == "trfmem.bin") fs::remove(entry);
  }
  fs::remove(kDevice + "/Navi/TrMaps/TrMaps.atlas");
}

// A finger that drags the map around for a minute.
void Pan() {
  constexpr int kSteps = 40, kStepPx = 12, kStepMs = 15;
  const auto send = [](uint32_t message, int x, int y) {
    platform::SendToWindow("NAVI", message, 1, platform::PackPoint(x, y));
  };
  for (int drag = 0; drag < 60'000 / (kSteps * kStepMs); ++drag) {
    const int sense = drag / 20 % 2 ? 1 : -1, start = 500 - sense * kSteps * kStepPx / 2;
    send(platform::WM_LBUTTONDOWN, start, 300);
    for (int step = 1; step <= kSteps; ++step) {
      send(platform::WM_MOUSEMOVE, start + sense * step * kStepPx, 300 + step % 7);
      usleep(kStepMs * 1000);
    }
    send(platform::WM_LBUTTONUP, start + sense * kSteps * kStepPx, 300);
  }
}

const Bench start([] {
  if (std::system(("'" DEMO_PROGRAM "' '" + kDevice + "'").c_str()) != 0) std::abort();
  std::ofstream(kDevice + "/device.ini", std::ios::app) << "journal=journal.txt\n";
  setenv("NAVI_DEVICE", kDevice.c_str(), 1);
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  platform::SetDeviceRoot(kDevice);

  std::unique_ptr<Process> server;
  if (!getenv("DISPLAY") && !getenv("WAYLAND_DISPLAY")) {
    server = std::make_unique<Process>(std::vector<const char*>{"Xvfb", ":94", "-screen", "0", "1280x800x24"});
    setenv("DISPLAY", ":94", 1);
    sleep(2);
  }
  const auto empty = [] { return Start(EMPTY_WINDOW); };
  CompareWithYardstick(
      "start_to_map", [] { return Start(PROGRAM); }, empty);
  CompareWithYardstick(
      "first_start_to_map", [] { return RemoveCaches(), Start(PROGRAM); }, empty);

  fs::remove(kJournal);
  Process program({PROGRAM});
  WaitUntilShown();
  const double before = program.MemoryMb();
  Pan();
  std::fprintf(stderr, "memory: %.1f MB after the start, %.1f MB after a minute of panning\n", before,
               program.MemoryMb());
});

}  // namespace
