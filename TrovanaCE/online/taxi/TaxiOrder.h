// A taxi order as the user fills it in, with the tariffs that the service has sent and the price that follows from both.
//
// An order has at most two points: where the taxi picks up, and where it goes. The form is never written to a file, but an
// order that waits to be sent is, as other messages are. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "TrUtils/MapTypes.h"

struct TaxiPoint {
  GeoPoint position;  // It is unset while the point only holds the place before a destination that was chosen first.
  std::u16string name;
};

struct TaxiTariff {
  enum Kind : int32_t { kBuiltIn, kOrdinary, kSoberDriver };

  int32_t kind = kBuiltIn;
  int32_t minimumPrice = 300;
  int32_t includedKm = 5;
  int32_t pricePerKm = 32;
  std::u16string region = {};  // The tariff applies on the chart with this title.

  // Beyond the included distance, the price is the next multiple of ten above the fare.
  int32_t Price(double distanceM) const;
};

struct TaxiPrice {
  int32_t amount = 0;
  bool isGuess = false;  // The service has sent no tariff that applies.
};

struct TaxiTrip {
  int32_t distanceM = 0;  // It is 0 when there is no route.
  int32_t timeSec = 0;
  TaxiPrice price;
};

class TaxiOrder {
public:
  enum Wish : uint32_t { kSoberDriver = 1, kAnimal = 2, kWomanDriver = 4, kChild = 8, kDisabled = 16 };

  // ---- Who orders, and what
  std::u16string userName;
  std::u16string phone;
  std::u16string comment;
  double time = 0;  // It is local time in days since 1899-12-30. 0 means as soon as possible.

  void SetWish(Wish wish, bool on) { wishes_ = on ? wishes_ | wish : wishes_ & ~wish; }
  bool HasWish(Wish wish) const { return (wishes_ & wish) != 0; }
  bool HasWishes() const { return wishes_ != 0; }
  // Forgets points, comment and time.
  void Clear();

  // ---- The points
  std::span<const TaxiPoint> Points() const { return points_; }
  void SetPoint(GeoPoint position, std::u16string name, bool isFrom);
  // An index that no point has changes nothing.
  void RenamePoint(size_t index, std::u16string name);
  void RemovePoint(int index);
  bool AllPointsSet() const;
  // Both return "-" when the point has no name.
  std::u16string FromText() const;
  std::u16string ToText() const;
  // Encodes the points as the order's message carries them, without the length word.
  std::vector<uint8_t> EncodeRoute() const;
  // Returns the title of the first chart that holds the point.
  static std::optional<std::u16string> MapTitleAt(GeoPoint point);

  // ---- The price
  // True at most once in twelve hours.
  bool TariffRequestDue();
  // A tariff that lacks one of its values is ignored.
  void SetTariff(const TaxiTariff& tariff);
  // Without a region, any tariff of the order's kind applies.
  TaxiPrice PriceFor(int32_t distanceM, const std::optional<std::u16string>& region) const;
  // Plans the shortest route, unless it is known already. Empty until all points are set.
  std::optional<TaxiTrip> Calculate();

private:
  uint32_t wishes_ = 0;
  std::vector<TaxiPoint> points_;
  TaxiTrip trip_;
  std::vector<TaxiTariff> tariffs_;
  double lastTariffRequest_ = 0;
};
