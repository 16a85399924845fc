#include "online/screens/NewsDlg.h"

#include <algorithm>
#include <utility>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "netsvc/Servers.h"
#include "online/OnlineClient.h"
#include "online/screens/ItemsScreen.h"
#include "platform/Clock.h"
#include "poidata/NewsService.h"
#include "skin/TrResources.h"
#include "skin/cells/LayoutCell.h"

namespace {

constexpr std::u16string_view kNext = u"next_showinfo", kClose = u"close_showinfo", kAbort = u"abort_showinfo";
constexpr uint32_t kStepTimer = 1765, kStepPeriodMs = 1000;
constexpr uint32_t kFirstItemMs = 15000;

std::u16string WithoutEntities(std::u16string text) {
  WStringReplaceAll(text, u"&quot;", u"\"");
  WStringReplaceAll(text, u"&nbsp;", u" ");
  return text;
}

void ShowNewsEntry(const NewsService& news) {
  if (!news.GetLayout()) return GetApp().OpenWebPage(news.GetCurrent().address);
  std::u16string page = *news.GetLayout();
  WStringReplaceAll(page, u"$header", news.GetCurrent().caption);
  WStringReplaceAll(page, u"$text", news.GetCurrentText());
  GetApp().SetWebPageText(page);
}

// False when the layout has no cell for it.
bool PlaceWebView(Keyboard& layout) {
  const CellPtr cell = layout.Find<LayoutCell>(u"webview");
  if (cell) GetApp().ShowWebView(true, cell->GetFullRect());
  return cell != nullptr;
}

// Empty when servers.ini names no web service.
std::u16string SubscriptionAddress(int32_t ownId) {
  constexpr uint32_t kHttpPort = 80;
  const std::vector<AddressRecord> hosts = ServerAddresses("web", kHttpPort);
  if (hosts.empty()) return {};
  const std::u16string port = hosts[0].port == kHttpPort ? u"" : FormatWide(u":%u", hosts[0].port);
  return FormatWide(u"http://%s%s/NewsSubscriber.aspx?InstID=%d", hosts[0].host, port, ownId);
}

class NewsSubscribeDlg final : public TrSkinDialog {
public:
  explicit NewsSubscribeDlg(TrDialog* owner) : TrSkinDialog(owner, u"Subscribe") {}

private:
  void OnLayoutBound() override { PlaceWebView(*GetKeyboard()); }
  void OnClose() override { GetApp().ShowWebView(false, {}); }
};

}  // namespace

// The entry points

bool NewsDlg::Show(TrDialog* owner) {
  constexpr int kLookBack = 10;
  NewsService* news = GetNewsService();
  const int before = news ? std::exchange(news->current, std::max(news->current - kLookBack, 0)) : 0;
  const bool hasNews = news && !news->GetCurrentText().empty();
  if (hasNews) NewsDlg(owner, *news, false).DoModal();
  if (news) news->current = before;
  if (!hasNews) GetApp().ShowMessage(u"@say_no_news");
  return hasNews;
}

bool NewsDlg::Subscribe(TrDialog* owner) {
  const TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  GetApp().OpenWebPage(SubscriptionAddress(client->contacts.ownId));
  GetApp().SetWebPageText({});
  NewsSubscribeDlg(owner).DoModal();
  if (GetNewsService()) ShowNewsEntry(*GetNewsService());
  return false;  // Its only way out is back to the menu.
}

void NewsDlg::InfoShow() {
  constexpr int kNewsServiceBit = 11;
  NewsService* news = GetNewsService();
  if (!news || !news->isReady || GetApp().IsMapCovered() || news->GetCurrentText().empty()) return;
  news->isReady = false;
  NewsDlg popup(nullptr, *news, true);
  news->closePopup = [&popup] { popup.EndCancel(); };
  popup.DoModal();
  news->closePopup = {};

  if (SameWord(popup.GetAction(), kClose)) {
    news->Postpone();
    ++news->current;
  } else if (SameWord(popup.GetAction(), kAbort)) {
    news->Clear();
    if (GetOnlineClient()) GetOnlineClient()->SetServiceBit(kNewsServiceBit, false);
    GetApp().SetSettingsChanged();
  }
  GetApp().RedrawMap(false);
}

// The screen

NewsDlg::NewsDlg(TrDialog* owner, NewsService& news, bool isPopup)
    : TrSkinDialog(owner, u"InfoShow"), news_(news), isPopup_(isPopup) {}

bool NewsDlg::OnInit() {
  if (!TrSkinDialog::OnInit()) return false;
  startTick_ = platform::TickCount();
  SetTimer(kStepTimer, kStepPeriodMs);
  return true;
}

void NewsDlg::OnLayoutBound() {
  GetKeyboard()->SetItemEnabled(kAbort, isPopup_);
  if (PlaceWebView(*GetKeyboard())) ShowNewsEntry(news_);
}

void NewsDlg::PublishTexts() {
  std::u16string text = WithoutEntities(news_.GetCurrentText());
  WStringReplaceAll(text, u"\r\n", u" ");
  GetSkinResources().SetString(u"InfoShowText", Words(text));
  GetSkinResources().SetString(u"InfoShowCaption", Words(WithoutEntities(news_.GetCurrent().caption)));
}

void NewsDlg::OnTimer(uint32_t id) {
  TrSkinDialog::OnTimer(id);
  if (id == kStepTimer && platform::TickCount() - startTick_ > kFirstItemMs) OnAction(kNext);
}

// After the last item the action ends the screen, as any other does.
bool NewsDlg::OnAction(std::u16string_view action) {
  if (action == kNext) ++news_.current;
  if (action != kNext || news_.GetCurrentText().empty()) return TrSkinDialog::OnAction(action);
  ShowNewsEntry(news_);
  PublishTexts();
  Paint();
  return true;
}

// Escape closes as the button does; otherwise the pop-up would be back within a second.
void NewsDlg::OnBack() { OnAction(kClose); }

void NewsDlg::OnClose() { GetApp().ShowWebView(false, {}); }
