// The online community: messages, road reports, backups, and what the services send for the map.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppCommunity : public virtual TrApp {
public:
  uint32_t GetOnlineChannels() const override;
  void SetOnlineChannels(uint32_t channels) override;
  void SetPagingActive(bool on) override;
  void SetLogin(std::u16string_view login) override;

protected:
  // The client works while the program is online and its paging is switched on.
  void ApplyPaging();
  [[nodiscard]] bool SaveCommunityData();
};
