// Copies the user's favourites ("Bookmark"), settings ("Setting") and quick menu ("QMenu") to their account and back.
//
// The application waits from a request to its answer, behind a notice that the user may put away. A backup that can't be
// read changes nothing. Its questions and notices go through the prompt queue, since an answer may come at any time. The
// manager keeps no state. Core thread only.
#pragma once

#include <functional>
#include <string_view>

#include "TrUtils/wire/OnlinePacket.h"

class TrApp;
class TrOnlineClient;

class TrBackupManager {
public:
  TrBackupManager(TrApp& app, TrOnlineClient& client) : app_(app), client_(client) {}

  void Upload(std::u16string_view kind);
  void StartDownload(std::u16string_view kind);
  // No data means that the service has no such backup.
  void OnItemReceived(std::u16string_view kind, ByteSpan data);

private:
  bool HasLogin() const;
  std::vector<uint8_t> Export(std::u16string_view kind) const;
  void WaitForAnswer(bool isQueued, const std::function<bool()>& isOver);
  void AskAndTakeFavourites(ByteSpan data);
  bool TakeSettings(ByteSpan data);
  void TellOutcome(bool isRestored);

  TrApp& app_;
  TrOnlineClient& client_;
};
