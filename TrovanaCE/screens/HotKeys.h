// Keys of the device that stand for a command, as the user assigned them. They are kept in HotKeys.dat.
//
// Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "TrUtils/files/UserFile.h"

// The file's reader skips texts of fewer than two characters, so each text must have at least two.
struct HotKey {
  std::u16string first;
  std::u16string second;
  std::u16string command;

  bool operator==(const HotKey&) const = default;
};

// Ends the program at once.
constexpr int kExitKey = 'E';
// False for the keys that mean the same on every map: they come before any hot key.
bool CanBeHotKey(int key);

class HotKeys {
public:
  // False without a file; then there are no keys.
  bool Load();
  // When it returns false, the old file is still in place.
  [[nodiscard]] bool Save();

  const HotKey* Find(uint32_t key) const;
  std::map<uint32_t, HotKey>& Keys() { return keys_; }

private:
  // False when something of the line is missing.
  bool ReadLine(std::u16string_view line);

  std::map<uint32_t, HotKey> keys_;  // The map's key is the virtual-key code.
  UserFile file_;
};
