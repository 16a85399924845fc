#include "online/screens/MessageDialogs.h"

#include <algorithm>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/keyboard/TrInputDialog.h"
#include "core/CoreUtils.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/screens/FriendsDialogs.h"
#include "online/screens/ItemsScreen.h"
#include "skin/TrResources.h"

namespace {

constexpr std::u16string_view kSend = u"send_message";
constexpr std::u16string_view kReceived = u"trinhis", kSent = u"trouthis", kShow = u"show";
constexpr std::u16string_view kRow = u"Action_legend";

// A row has room for one line.
std::u16string InOneLine(std::u16string text) {
  std::ranges::replace(text, u'\n', u' ');
  return Words(text);
}

std::u16string TimeOf(const TextMessages& texts, const HistoryRecord& record) {
  if (texts.IsWaiting(record)) return Localize(u"@message_waits", u"not sent yet");
  return FormatDateTime(record.time, false);
}

class MessageView final : public TrSkinDialog {
public:
  MessageView(TrDialog* owner, HistoryRecord record)
      : TrSkinDialog(owner, u"showmessage"), record_(std::move(record)) {}

private:
  void OnBack() override { OnAction(kGoBack); }
  void PublishTexts() override {
    TrResources& skin = GetSkinResources();
    skin.SetString(u"his_text1", FillName(Localize(record_.isOutgoing ? u"@msg_to" : u"@msg_from"), record_.user));
    skin.SetString(u"his_text2", FormatDateTime(record_.time, false));
    skin.SetString(u"his_text3", Words(record_.text));
  }

  const HistoryRecord record_;
};

// Shows one message. True when the user went back from it.
bool ShowHistoryMessage(TrDialog* owner, const MessageHistory& history, int32_t index) {
  const std::vector<const HistoryRecord*> records = history.Select();
  if (index < 0 || index >= std::ssize(records)) return false;
  MessageView view(owner, *records[static_cast<size_t>(index)]);
  view.DoModal();
  return SameWord(view.GetAction(), kGoBack);
}

class FriendMsgDlg final : public ItemsScreen {
public:
  FriendMsgDlg(TrDialog* owner, TrOnlineClient& client, int32_t id)
      : ItemsScreen(owner, u"FriendMsgDlg"), client_(client), id_(id) {
    const UserRecord* user = client.contacts.users.FindById(id);
    name_ = user ? user->GetDisplayName() : Localize(u"@monitoring_service_msg", u"Service messages");
    if (user || id == UserRecord::kNoId) {
      title = Words(FormatWide(u"%s, %s", name_, Localize(u"@monitoring_message_list", u"message list")));
    }
    SetActionHandler(kSend, [this] {
      Send();
      Refill();
    });
  }

  void ShortenTitle() { title = Words(name_); }

private:
  bool FillItems() override {
    items.Clear();
    items.AddString(kSend, draft_, false);
    const UserRecord* user = client_.contacts.users.FindById(id_);
    const std::vector<const HistoryRecord*> records = client_.texts.history.Select();
    for (size_t i = records.size(); user && i-- > 0;) {
      const HistoryRecord& record = *records[i];
      if (!SameWord(record.user, user->nickname)) continue;
      const std::u16string_view icon = record.isOutgoing ? kSent : kReceived;
      items.AddAction(InOneLine(record.text), icon, false, kRow, TimeOf(client_.texts, record)).index =
          static_cast<int32_t>(i);
    }
    return true;
  }

  void EditSetting(SettingsNode& item) override {
    const std::u16string whom = Localize(u"@monitoring_message_whom", u"message to: ") + u'"' + name_ + u'"';
    TrInputDialog input(u"EditKbd_Dlg", this, whom, draft_);
    if (input.DoModal() != kDialogOk) return;
    draft_ = input.text;
    const bool isSent = Send();
    item.value = draft_;
    RefreshRows();
    if (!isSent) return;
    GetApp().ShowMessage(
        FillName(Localize(u"@monitoring_message_to_user_sended", u"message to user %s sended"), name_));
    CloseWith({});
  }

  // A text that can't be queued stays in its row.
  bool Send() {
    if (draft_.empty() || !CheckQueued(client_.texts.SendToUsers({&id_, 1}, draft_))) return false;
    draft_.clear();
    return true;
  }

  TrOnlineClient& client_;
  const int32_t id_;
  std::u16string name_;
  std::u16string draft_;
};

}  // namespace

std::u16string RunFriendMsgDlg(TrDialog* owner, TrOnlineClient& client, int32_t id) {
  for (FriendMsgDlg screen(owner, client, id);;) {
    std::u16string action = screen.Run();
    if (action == kReceived || action == kSent) {
      if (!ShowHistoryMessage(owner, client.texts.history, screen.SelectedId())) return std::u16string(kCloseAll);
      screen.ShortenTitle();
    } else if (action != u"more") {
      return action;
    } else if (id != UserRecord::kNoId) {
      action = RunFriendInfoDlg(owner, client, id);
      if (action != kGoBack || !client.contacts.users.FindById(id)) return action;
    }
  }
}

bool RunMessageHistoryDlg(TrDialog* owner, std::optional<std::u16string_view> peer, bool sent, std::u16string* next) {
  const TrOnlineClient* client = GetOnlineClient();
  if (!client) return false;
  ItemsScreen screen(owner, u"SendMessage", u"send_message_title");
  screen.offersNext = false;
  screen.title = sent ? u"@troutgouing" : u"@trincoming";
  const std::vector<const HistoryRecord*> records = client->texts.history.Select();
  for (size_t i = 0; i < records.size(); ++i) {
    const HistoryRecord& record = *records[i];
    if (record.isOutgoing != sent || (peer && !SameWord(record.user, *peer))) continue;
    const std::u16string time = TimeOf(client->texts, record);
    const std::u16string info = peer ? time : InOneLine(FormatWide(u"%s (%s)", record.text, time));
    screen.items.AddAction(InOneLine(peer ? record.text : record.user), kShow, false, kRow, info).index =
        static_cast<int32_t>(i);
  }
  for (;;) {
    const std::u16string action = screen.Run();
    if (action != kShow) return HandOn(action, next);
    if (!ShowHistoryMessage(owner, client->texts.history, screen.SelectedId())) return true;
  }
}
