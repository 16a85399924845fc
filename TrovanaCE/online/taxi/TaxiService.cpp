#include "online/taxi/TaxiService.h"

#include <algorithm>

#include "TrUtils/text/WideString.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/screens/ItemsScreen.h"
#include "online/taxi/TaxiDialogs.h"
#include "online/taxi/TaxiPages.h"
#include "online/taxi/TaxiText.h"
#include "skin/TrResources.h"

namespace {

TaxiService* service = nullptr;

constexpr std::u16string_view kComment = u"taxi_comment", kSoberDriver = u"taxi_sober_driver",
                              kWishes = u"taxi_advance";

struct TextItem {
  std::u16string_view key;
  std::u16string TaxiOrder::*text;
  bool isSaved;
};
constexpr TextItem kTextItems[] = {{u"taxi_user_telephone_def", &TaxiOrder::phone, true},
                                   {u"taxi_user_name_def", &TaxiOrder::userName, true},
                                   {kComment, &TaxiOrder::comment, false}};

constexpr std::pair<std::u16string_view, TaxiOrder::Wish> kWishOptions[] = {
    {u"taxi_animal", TaxiOrder::kAnimal},
    {u"taxi_womandriver", TaxiOrder::kWomanDriver},
    {u"taxi_child", TaxiOrder::kChild},
    {u"taxi_invalid", TaxiOrder::kDisabled},
    {kSoberDriver, TaxiOrder::kSoberDriver}};

}  // namespace

TaxiService::TaxiService(TrApp& app) : app_(app) { service = this; }

TaxiService::~TaxiService() {
  if (service == this) service = nullptr;
}

TaxiService* TaxiService::Get() { return service; }

// Actions

// An action with a direction is about that point, and returns to the form.
struct TaxiService::Action {
  enum Direction { kNone, kFrom, kTo };

  std::u16string_view word;
  Direction direction = kNone;
  std::optional<TaxiPoint> (*pick)(TrDialog*) = nullptr;
  bool (TaxiService::*run)(TrDialog*) = nullptr;
};

const TaxiService::Action* TaxiService::FindAction(std::u16string_view word) {
  using enum Action::Direction;
  static constexpr Action kActions[] = {
      {.word = u"taxi_user", .run = &TaxiService::OpenForm},
      {.word = u"taxi_vieworder", .run = &TaxiService::SendOrder},
      {.word = u"taxi_clearorder", .run = &TaxiService::ClearOrder},
      {.word = u"taxi_user_timestamp", .run = &TaxiService::EditTime},
      {.word = u"taxi_delete_destpoint", .run = &TaxiService::DeletePoints},
      {.word = u"taxi_user_route", .run = &TaxiService::ShowRoute},
      {.word = u"taxi_add_from_address", .direction = kFrom, .run = &TaxiService::ChooseAddress},
      {.word = u"taxi_add_address", .direction = kTo, .run = &TaxiService::ChooseAddress},
      {u"taxi_add_from_gpspos", kFrom, PickTaxiGpsPosition},
      {u"taxi_add_gpspos", kTo, PickTaxiGpsPosition},
      {u"taxi_address", kNone, PickTaxiAddress},
      {u"taxi_from_address", kFrom, PickTaxiAddress},
      {u"taxi_to_address", kTo, PickTaxiAddress},
      {u"taxi_poi", kNone, PickTaxiPoi},
      {u"taxi_from_poi", kFrom, PickTaxiPoi},
      {u"taxi_to_poi", kTo, PickTaxiPoi},
      {u"taxi_setcoords", kNone, PickTaxiCoordinates},
      {u"taxi_from_setcoords", kFrom, PickTaxiCoordinates},
      {u"taxi_to_setcoords", kTo, PickTaxiCoordinates},
      {u"taxi_last10", kNone, PickTaxiFromHistory},
      {u"taxi_from_last10", kFrom, PickTaxiFromHistory},
      {u"taxi_to_last10", kTo, PickTaxiFromHistory},
      // Skins may have these, which do nothing of their own.
      {u"taxi_highlight_off"},
      {u"taxi_from_highlight_off", kFrom},
      {u"taxi_to_highlight_off", kTo},
      {u"taxi_user_telephone_def"},
  };
  const Action* found =
      std::ranges::find_if(kActions, [word](const Action& action) { return SameWord(action.word, word); });
  return found == std::end(kActions) ? nullptr : found;
}

bool TaxiService::IsAction(std::u16string_view action) { return FindAction(action); }

bool TaxiService::OnAction(TrDialog* parent, std::u16string_view word) {
  const Action* action = FindAction(word);
  if (!action) return word.empty();
  const bool hasDirection = action->direction != Action::kNone;
  const bool isFrom = hasDirection ? action->direction == Action::kFrom : picksFrom_;
  if (action->run == &TaxiService::ChooseAddress) picksFrom_ = isFrom;
  if (const auto point = action->pick ? action->pick(parent) : std::nullopt) {
    order_.SetPoint(point->position, point->name, isFrom);
  }
  if (action->run ? (this->*action->run)(parent) : hasDirection) {
    PublishTexts();
    app_.ShowScreen(parent, u"taxi_user");
  }
  return true;
}

bool TaxiService::OpenForm(TrDialog*) {
  CheckServiceArea();
  return true;
}

bool TaxiService::SendOrder(TrDialog* parent) {
  CheckServiceArea();
  const std::optional<TaxiRequest> request = ShowTaxiOrderView(parent, order_);
  if (!request) return true;
  TrOnlineClient* client = GetOnlineClient();
  const bool isQueued =
      client && client->SendTaxiOrder(order_.userName, order_.phone, request->comment, order_.time, request->price,
                                      order_.HasWish(TaxiOrder::kSoberDriver), order_.EncodeRoute());
  if (CheckQueued(isQueued))
    app_.ShowMessage(Localize(u"@taxi_order_queued", u"Your order is on its way to the taxi service."));
  return !isQueued;
}

bool TaxiService::ClearOrder(TrDialog*) {
  if (app_.ShowMessage(Localize(u"@taxi_clearorder") + u'?', MessageButtons::kYesNo) != MessageAnswer::kYes)
    return true;
  order_.Clear();
  return true;
}

bool TaxiService::ChooseAddress(TrDialog* parent) {
  app_.ShowScreen(parent, u"taxisearch");
  return true;
}

bool TaxiService::EditTime(TrDialog* parent) {
  EditTaxiOrderTime(parent, order_);
  return true;
}

bool TaxiService::DeletePoints(TrDialog* parent) {
  ShowTaxiDeletePoints(parent, order_);
  return true;
}

bool TaxiService::ShowRoute(TrDialog* parent) { return !ShowTaxiRouteDialog(parent, order_); }

void TaxiService::CheckServiceArea() {
  constexpr int kMaxWarnings = 2;
  const std::optional<std::u16string> region = TaxiOrder::MapTitleAt(app_.GetCarPosition().point);
  if ((region && SameWord(*region, Localize(u"@taxi_user_service_map"))) || areaWarnings_ >= kMaxWarnings) return;
  ++areaWarnings_;
  app_.ShowMessage(u"@taxi_user_service_98_spb");
}

void TaxiService::PublishTexts() const {
  TrResources& skin = GetSkinResources();
  skin.SetString(u"taxi_from", Words(order_.FromText()));
  skin.SetString(u"taxi_to", Words(order_.ToText()));
  skin.SetString(u"taxi_user_timestamp", FormatTaxiTime(order_.time));
}

// The form's items

void TaxiService::FillItems(SettingsList& settings, bool empty) const {
  const bool isSober = order_.HasWish(TaxiOrder::kSoberDriver);
  for (const TextItem& item : kTextItems) {  // A reset keeps who the user is.
    settings.AddString(item.key, empty && !item.isSaved ? u"" : order_.*item.text, item.isSaved);
  }
  settings.AddBool(kSoberDriver, isSober && !empty, false);
  SettingsList& wishes = settings.AddList(kWishes, false);
  wishes.AddOption(u"taxi_noadvance", !order_.HasWishes());
  wishes.AddOption(kSoberDriver, isSober);
  PublishTexts();
}

bool TaxiService::OnItemChanged(const SettingsNode& item) {
  const TextItem* text =
      std::ranges::find_if(kTextItems, [&](const TextItem& known) { return SameWord(known.key, item.key); });
  if (text != std::end(kTextItems)) {
    order_.*text->text = item.Text();
  } else if (SameWord(item.key, kSoberDriver)) {
    order_.SetWish(TaxiOrder::kSoberDriver, item.IsChecked());
  } else if (SameWord(item.key, kWishes)) {
    for (const auto& [key, wish] : kWishOptions) {
      if (const SettingsNode* option = item.children.FindByKey(key)) order_.SetWish(wish, option->IsChecked());
    }
  } else {
    return false;
  }
  return true;
}
