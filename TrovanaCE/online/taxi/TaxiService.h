// Turns the skin's "taxi_" actions and the items of its order form into changes of the program's one taxi order, and sends
// that order. The form is the skin's menu "taxi_user". Core thread only.
#pragma once

#include <string_view>

#include "online/taxi/TaxiOrder.h"

class SettingsList;
class TrApp;
class TrDialog;
struct SettingsNode;

class TaxiService {
public:
  // The application outlives it. While it lives, it is the one that Get answers.
  explicit TaxiService(TrApp& app);
  ~TaxiService();
  TaxiService(const TaxiService&) = delete;
  TaxiService& operator=(const TaxiService&) = delete;
  static TaxiService* Get();

  TaxiOrder& Order() { return order_; }

  // ---- Actions, in any case
  static bool IsAction(std::u16string_view action);
  // False when the action isn't the service's.
  bool OnAction(TrDialog* parent, std::u16string_view action);

  // ---- The form's items among the settings
  // Appends them, with the order's values or with empty ones.
  void FillItems(SettingsList& settings, bool empty) const;
  // False when the item isn't one of them.
  bool OnItemChanged(const SettingsNode& item);

private:
  struct Action;
  static const Action* FindAction(std::u16string_view word);

  // Each answers true when the form is to show next.
  bool SendOrder(TrDialog* parent);
  bool ClearOrder(TrDialog* parent);
  bool ChooseAddress(TrDialog* parent);
  bool EditTime(TrDialog* parent);
  bool DeletePoints(TrDialog* parent);
  bool ShowRoute(TrDialog* parent);
  bool OpenForm(TrDialog* parent);

  void CheckServiceArea();
  void PublishTexts() const;

  TrApp& app_;
  TaxiOrder order_;
  bool picksFrom_ = false;  // An action without a direction picks the start when this is set.
  int areaWarnings_ = 0;
};
