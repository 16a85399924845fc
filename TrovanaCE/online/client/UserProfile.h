// The user's profile of the online services: the states that they can report with their position. The program only reads
// and writes its file. Core thread only.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "TrUtils/files/UserFile.h"

// The id is a mask over the client's options word. Its bits are all set or all clear, or hold the id of one variant.
struct OnlineCategory {
  static constexpr uint32_t kHiddenKind = 1;
  struct Variant {
    std::u16string name;
    uint32_t id = 0;

    bool operator==(const Variant&) const = default;
  };

  std::u16string name;
  uint32_t id = 0;
  uint32_t kind = 0;
  std::vector<Variant> variants;

  bool operator==(const OnlineCategory&) const = default;
};

class UserProfile {
public:
  // False, and the profile stays, when the file is missing or of another format. Of a damaged file the groups before the
  // damage are taken.
  bool Load(std::u16string_view path);
  [[nodiscard]] bool Save(std::u16string_view path);

  std::u16string name;
  std::vector<OnlineCategory> groups;

private:
  UserFile file_;
};
