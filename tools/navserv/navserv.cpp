// navserv FOLDER HOSTS_FILE [PROCESS_ID]: plays the online services from the files of the folder, on this machine only.
//
// It writes their addresses into the hosts file, which is a program's servers.ini, and takes that away when it ends: on
// a signal, or when the named process has gone. A hosts file that somebody else wrote is left alone.
#include <fcntl.h>
#include <signal.h>
#include <sys/file.h>

#include <cstdio>
#include <fstream>
#include <thread>

#include "navserv/Server.h"

namespace {

constexpr std::string_view kOwnHeading = "# Written by navserv, and good while that runs.";

bool IsSomebodyElses(const std::filesystem::path& hosts) {
  std::string heading;
  return std::getline(std::ifstream(hosts), heading) && heading != kOwnHeading;
}

bool IsGone(pid_t process) { return process != 0 && kill(process, 0) != 0; }

// Returns on one of the signals, or when the process is gone.
void WaitForEnd(const sigset_t& signals, pid_t process) {
  const timespec pause{.tv_sec = 0, .tv_nsec = 200'000'000};
  while (sigtimedwait(&signals, nullptr, &pause) < 0 && !IsGone(process)) continue;
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 3 && count != 4) {
    std::fprintf(stderr, "Usage: %s FOLDER HOSTS_FILE [PROCESS_ID]\n", arguments[0]);
    return 2;
  }
  if (!std::filesystem::is_directory(arguments[1]))
    throw std::runtime_error(std::string(arguments[1]) + " is no folder");
  const std::filesystem::path hosts = arguments[2];
  const pid_t watched = count == 4 ? std::stoi(arguments[3]) : 0;
  if (IsSomebodyElses(hosts)) {
    std::fprintf(stderr, "%s names other servers, so the demo's own are not started.\n", hosts.c_str());
    return 1;
  }
  // A second start only brings the program to the front, and must not take its servers away. So this one waits its turn.
  const int folder = open(arguments[1], O_RDONLY | O_CLOEXEC);
  while (flock(folder, LOCK_EX | LOCK_NB) != 0) {
    if (errno != EWOULDBLOCK || IsGone(watched)) return 1;
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  sigset_t signals;
  sigemptyset(&signals);
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&signals, signal);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);

  navserv::Server server(navserv::AllServices(arguments[1]));
  const std::string text = std::string(kOwnHeading) + "\n" + server.HostsText();
  std::filesystem::remove(hosts);  // One that root's server left can't be written, but replaced.
  if (!(std::ofstream(hosts) << text << std::flush)) throw std::runtime_error("Can't write " + hosts.string());
  WaitForEnd(signals, watched);
  // A later server may have written its own addresses meanwhile.
  if (navserv::ReadFile(hosts) == navserv::Bytes(text.begin(), text.end())) std::filesystem::remove(hosts);
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
