// Brings the device online before a session connects, by dialling the entry that the user has chosen.
//
// It dials only while the device has no other connection, and keeps the line for all later sessions. When it is destroyed
// it hangs up what it has dialled, unless the user wants the connection held. Any thread may call it, and only
// ConnectInternet ever waits for the modem.
#pragma once

#include <atomic>
#include <mutex>
#include <string>

class ConnectionHolder {
public:
  ~ConnectionHolder();

  bool IsHoldInternet() const { return holds_; }
  void SetHoldInternet(bool holds) { holds_ = holds; }

  // With an empty name nothing is dialled. Names that differ only in letter case are the same entry.
  std::u16string GetDialEntryName() const;
  void SetDialEntry(std::u16string_view name);

  // May block for half a minute. A failure is only logged: the connect that follows tells the session.
  void ConnectInternet();

private:
  std::atomic<bool> holds_ = false;

  mutable std::mutex entryMutex_;
  std::u16string entry_;

  std::mutex dialMutex_;    // It is held while dialling, so that sessions which start together share one call.
  std::u16string dialled_;  // This entry is up because we dialled it.
};
