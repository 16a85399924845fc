#include "online/taxi/TaxiDialogs.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/text/WideString.h"
#include "controls/keyboard/TrInputDialog.h"
#include "core/TrApp.h"
#include "online/screens/ItemsScreen.h"
#include "online/taxi/TaxiText.h"

namespace {

constexpr std::u16string_view kPrice = u"taxi_route", kName = u"taxi_user_name_def",
                              kPhone = u"taxi_user_telephone_def";
constexpr std::u16string_view kComment = u"taxi_comment", kTime = u"taxi_timestamp";

// Returns nothing when the user cancelled.
std::optional<std::u16string> AskTime(TrDialog* parent, double time) {
  TrInputDialog input(u"EditKbd_Dlg", parent, u"@taxi_timestamp_full", FormatOleDateTime(time), true);
  input.keyboardLanguage = u"en";
  if (input.DoModal() != kDialogOk) return {};
  return std::u16string(Trimmed(input.text));
}

class TaxiScreen : public ItemsScreen {
public:
  TaxiScreen(TrDialog* parent, const std::u16string& name, const std::u16string& titleText)
      : ItemsScreen(parent, name, u"taxi_user_title") {
    title = titleText;
  }

  // A row that only shows its value.
  SettingsNode& AddFact(std::u16string_view key, std::u16string_view value) {
    SettingsNode& item = items.AddString(key, value, false);
    item.layout = u"String_fact";
    return item;
  }

protected:
  static std::u16string_view PointKey(size_t index) { return index == 0 ? u"taxi_user_from" : u"taxi_user_to"; }

  void EditSetting(SettingsNode&) override {}
};

class TaxiOrderView final : public TaxiScreen {
public:
  TaxiOrderView(TrDialog* parent, TaxiOrder& order)
      : TaxiScreen(parent, u"taxi_vieworder", u"@taxi_vieworder"),
        order_(order),
        trip_(order.Calculate().value_or(TaxiTrip{})),
        time_(order.time) {
    AddFact(kPrice, trip_.distanceM > 0 ? FormatTaxiPrice(trip_.price) : u"-");
    items.AddString(kName, order.userName, false);
    items.AddString(kPhone, order.phone, false);
    AddFact(kComment, FormatTaxiComment(order));
    items.AddString(kTime, FormatTaxiTime(time_), false);
    for (size_t i = 0; i < order.Points().size(); ++i) {
      items.AddString(PointKey(i), order.Points()[i].name, false).index = static_cast<int32_t>(i);
    }
  }

  TaxiRequest Commit() {
    order_.userName = TextOf(kName);
    order_.phone = TextOf(kPhone);
    order_.time = time_;
    for (const SettingsNode& item : items) {
      if (item.index >= 0) order_.RenamePoint(static_cast<size_t>(item.index), item.Text());
    }
    return {TextOf(kComment), trip_.price.amount};
  }

private:
  bool IsComplete() const override {
    return order_.AllPointsSet() && !TextOf(kName).empty() && !TextOf(kPhone).empty();
  }

  void EditSetting(SettingsNode& item) override {
    const auto points = order_.Points();
    const bool isPoint = item.index >= 0 && item.index < std::ssize(points);
    const bool isOpenPoint = isPoint && !points[static_cast<size_t>(item.index)].position.IsSet();
    if (item.key == kTime) return EditTime(item);
    if (item.key != kPrice && item.key != kComment && !isOpenPoint) TrMenuDialog::EditSetting(item);
  }

  void EditTime(SettingsNode& item) {
    const std::optional<std::u16string> typed = AskTime(this, time_);
    if (!typed) return;
    const std::optional<double> time = ParseTaxiTime(*typed, NowLocal());
    if (!time) GetApp().ShowMessage(u"@taxi_invalidtimestamp");
    time_ = time.value_or(time_);
    item.value = FormatTaxiTime(time_);
    SetChanged();
    RefreshRows();
  }

  TaxiOrder& order_;
  const TaxiTrip trip_;
  double time_;
};

class TaxiDeletePointsDialog final : public TaxiScreen {
public:
  TaxiDeletePointsDialog(TrDialog* parent, const TaxiOrder& order)
      : TaxiScreen(parent, u"taxi_deladdresses", u"@taxi_delete_destpoint") {
    for (size_t i = 0; i < order.Points().size(); ++i) AddFact(PointKey(i), order.Points()[i].name);
  }

private:
  bool IsComplete() const override { return GetSelectedIndex() >= 0; }
};

}  // namespace

std::optional<TaxiRequest> ShowTaxiOrderView(TrDialog* parent, TaxiOrder& order) {
  TaxiOrderView view(parent, order);
  if (!view.Run().empty()) return {};
  const TaxiRequest request = view.Commit();
  GetApp().SetSettingsChanged();
  GetApp().SaveSettings(false);  // The menu may still be open when the ignition goes off.
  return view.IsConfirmed() ? std::optional(request) : std::nullopt;
}

void ShowTaxiDeletePoints(TrDialog* parent, TaxiOrder& order) {
  TaxiDeletePointsDialog dialog(parent, order);
  dialog.Run();
  if (dialog.IsConfirmed()) order.RemovePoint(dialog.GetSelectedIndex());
}

bool ShowTaxiRouteDialog(TrDialog* parent, TaxiOrder& order) {
  TaxiScreen dialog(parent, u"taxi_user_route", u"@taxi_user_route");
  if (const std::optional<TaxiTrip> trip = order.Calculate()) {
    dialog.AddFact(u"taxi_order_cost", FormatTaxiPrice(trip->price));
    dialog.AddFact(u"taxi_route_len", FormatTaxiDistance(trip->distanceM));
    dialog.AddFact(u"taxi_route_time", FormatTaxiDuration(trip->timeSec));
  }
  dialog.Run();
  if (dialog.IsConfirmed()) GetApp().ShowWholeRoute();
  return dialog.IsConfirmed();
}

void EditTaxiOrderTime(TrDialog* parent, TaxiOrder& order) {
  if (const auto typed = AskTime(parent, order.time))
    order.time = ParseTaxiTime(*typed, NowLocal()).value_or(order.time);
}
