// Keeps messages that have to outlast the program, for each user of the device who has some. A device may lose its
// power at any moment, so each change is saved at once. What couldn't be saved counts as a changed setting, so that the
// next save of the settings tries again. Core thread only.
#pragma once

#include <map>

#include "TrUtils/files/UserFile.h"
#include "TrUtils/wire/OnlinePacket.h"

class MessageFile {
public:
  using Messages = std::vector<std::vector<uint8_t>>;

  // Before that it holds nothing, and saves nothing.
  void Load(std::u16string_view path);
  // All of these are about whole messages, as they travel.
  Messages Of(const ClientIdentity& user) const;
  Messages OfAll() const;
  void Set(const ClientIdentity& user, const Messages& messages);
  [[nodiscard]] bool Save();

private:
  std::vector<uint8_t> Pack() const;

  std::map<ClientIdentity, Messages> messages_;
  std::u16string path_;
  UserFile file_;
};
