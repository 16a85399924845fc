#include "app/online/AppCommunity.h"

#include "online/OnlineClient.h"

// ---- The client's settings and files

uint32_t AppCommunity::GetOnlineChannels() const { return GetOnlineClient() ? GetOnlineClient()->GetServiceMask() : 0; }

void AppCommunity::SetOnlineChannels(uint32_t channels) {
  if (GetOnlineClient()) GetOnlineClient()->SetServiceMask(channels);
}

void AppCommunity::SetPagingActive(bool on) {
  TrApp::SetPagingActive(on);
  ApplyPaging();
}

void AppCommunity::SetLogin(std::u16string_view login) {
  TrApp::SetLogin(login);
  if (GetOnlineClient()) GetOnlineClient()->ChangeLogin(login);
}

void AppCommunity::ApplyPaging() {
  if (GetOnlineClient()) GetOnlineClient()->ApplyPagingSetting(IsPagingActive() && IsReceiveUpdates());
}

bool AppCommunity::SaveCommunityData() { return !GetOnlineClient() || GetOnlineClient()->SaveFiles(); }
