#include "online/OnlineServices.h"

#include "TrUtils/text/Format.h"
#include "controls/keyboard/TrInputDialog.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "online/screens/ContactDialogs.h"
#include "online/taxi/TaxiService.h"
#include "skin/TrResources.h"

namespace {

constexpr uint32_t kJobPeriodMs = 1000;

std::optional<std::u16string> AskContactName(std::u16string_view login, std::u16string_view proposal) {
  TrInputDialog dialog(u"EditKbd_Dlg", nullptr, FillName(Localize(u"@msg_enter_name_for_login"), login), proposal);
  return dialog.DoModal() == kDialogOk ? std::optional(dialog.text) : std::nullopt;
}

std::vector<AdStatsReport> TakeAdStats() {
  TrNaviView* view = GetCoreContext().view;
  return view ? view->OnlineLayers().Ads().Stats().TakeFinishedSlot() : std::vector<AdStatsReport>();
}

}  // namespace

OnlineServices::OnlineServices(TrApp& app, WorkSpace& workSpace)
    : app_(app),
      workSpace_(workSpace),
      prompts_(app),
      news_(app),
      client_(app, *workSpace.processManager, prompts_, news_) {
  client_.contacts.askName = AskContactName;
  client_.contacts.askPermission = [](std::u16string_view requester) { return RunUserEditDlg(nullptr, requester); };
  if (TaxiService* taxi = TaxiService::Get()) {
    client_.isTariffRequestDue = [taxi] { return taxi->Order().TariffRequestDue(); };
    client_.setTariff = [taxi](const ServedTariff& served) {
      taxi->Order().SetTariff({served.kind, served.minimumPrice, served.includedKm, served.pricePerKm, served.name});
    };
  }
  client_.map.takeAdStats = TakeAdStats;

  workSpace_.onlineClient = &client_;
  PublishUsersList(&client_.contacts.users);
  PublishNewsService(&news_);
}

OnlineServices::~OnlineServices() {
  workSpace_.processManager->RemoveTask(&news_);
  workSpace_.processManager->RemoveTask(&prompts_);
  PublishNewsService(nullptr);
  PublishUsersList(nullptr);
  workSpace_.onlineClient = nullptr;
}

void OnlineServices::Start() {
  client_.Start(app_.GetLogin());
  workSpace_.processManager->AddTask(TaskScheduler::kRepeat, kJobPeriodMs, &prompts_);
  workSpace_.processManager->AddTask(TaskScheduler::kRepeat, kJobPeriodMs, &news_);
}
