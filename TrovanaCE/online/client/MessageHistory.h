// Keeps and saves every text message and route offer that was sent or received, oldest first. Core thread only.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "TrUtils/files/UserFile.h"
#include "TrUtils/wire/OnlinePacket.h"

struct HistoryRecord {
  double time = 0;  // days since 1899-12-30, UTC
  MessageCode code = MessageCode::kText;
  std::u16string user;  // This is the other party.
  std::u16string text;
  bool isOutgoing = false;

  bool operator==(const HistoryRecord&) const = default;
};

class MessageHistory {
public:
  void Add(HistoryRecord record) { entries_.emplace_back(std::move(record)); }
  // Appends what was added since the last time to the file that Load was given. A history may be long, so what is old isn't
  // written again. Call it soon after Add, because a device may lose its power at any moment.
  [[nodiscard]] bool SaveNew();
  // Returns the records of this user, ignoring letter case, or all of them. They keep their addresses until the next
  // Load.
  std::vector<const HistoryRecord*> Select(std::optional<std::u16string_view> user = {}) const;

  // False, and the history stays, when the file is missing or of another format. Of a damaged file the entries before the
  // damage are taken.
  bool Load(std::u16string_view path);
  [[nodiscard]] bool Save(std::u16string_view path);

private:
  bool Append();

  std::deque<std::optional<HistoryRecord>> entries_;  // Files may hold empty slots, which are written back.
  std::u16string path_;
  UserFile file_;
  size_t savedCount_ = 0;
  uint32_t savedSize_ = 0;  // It is 0 while the file has to be written anew.
};
