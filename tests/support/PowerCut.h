// What a power cut would leave of the open device: of each file the content, and of each folder the names, that it had when
// the program last waited for them to be on the disk.
//
//   PowerCut power;    // All that the device holds now is on its disk.
//   places.Save();
//   power.Cut();
//   power.Restore();   // The device now holds what was left at the cut.
//
// Real disks lose less, each in its own way. There is one at a time.
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>

class PowerCut {
public:
  PowerCut();
  ~PowerCut();
  PowerCut(const PowerCut&) = delete;
  PowerCut& operator=(const PowerCut&) = delete;

  // What happens from now on leaves no trace.
  void Cut();
  // Gives the device the content of its disk, which then keeps up again.
  void Restore();

  // How often the program has waited for the disk.
  int CountWaits();
  // For the system calls that wait.
  static void OnSync(int file);
  static void OnSyncAll();

private:
  // A number is given again once its file is gone, so the time of its making belongs to it.
  struct Id {
    uint64_t number = 0;
    int64_t madeNs = 0;
    auto operator<=>(const Id&) const = default;
  };
  static Id IdOf(const std::string& path);
  void Take(const std::string& path);
  void TakeAll();
  void Put(Id id, const std::string& path) const;

  std::mutex mutex_;  // guards what follows
  Id root_;
  std::map<Id, std::map<std::string, Id>> folders_;
  std::map<Id, std::string> files_;
  bool isCut_ = false;
  int waits_ = 0;
};
