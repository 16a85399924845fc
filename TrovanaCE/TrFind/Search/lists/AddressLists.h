// The lists through which an address is narrowed down: countries, regions, towns, streets, and then houses or crossings.
// Each takes the address as far as it is known, which must outlive it. Core thread only.
#pragma once

#include "TrFind/Search/lists/ObjectListDlg.h"

class ChartListDlg final : public SearchListDlg {
public:
  enum class Mode { kCountries, kRegions };
  // The last row of the countries stands for the charts that belong to none.
  static constexpr int kNoCountry = -1;

  // Without a country's file, the list shows the regions that belong to no country.
  ChartListDlg(TrDialog* owner, Mode mode, std::u16string_view countryFile = {});

  // Returns the chart's present number, or nothing when no row was chosen or its chart is gone.
  std::optional<int> GetChosenChart() const;

private:
  ListExit Fill() override;

  const Mode mode_;
  const std::u16string countryFile_;
  // A chart that is installed while the list is open renumbers the others, so they are found again by their files.
  std::vector<std::u16string> paths_;
};

class TownListDlg final : public ObjectListDlg {
public:
  TownListDlg(TrDialog* owner, const AddressSearchState& address)
      : ObjectListDlg(owner, u"SearchAddr_townsDlg"), address_(address) {}

private:
  ListExit Fill() override;

  const AddressSearchState& address_;
};

class StreetListDlg final : public ObjectListDlg {
public:
  StreetListDlg(TrDialog* owner, const AddressSearchState& address)
      : ObjectListDlg(owner, u"SearchAddr_streetDlg"), address_(address) {}

private:
  ListExit Fill() override;

  const AddressSearchState& address_;
};

// The houses or crossings of one street, in the chart's order. An empty list is accepted at once, with no row.
class AddrItemListDlg final : public SearchListDlg {
public:
  enum class Items { kHouses, kCrossings };

  AddrItemListDlg(TrDialog* owner, Items items, const AddressSearchState& address);

  // The houses are typed on the keyboard of digits.
  ListExit Run();
  // It requires a chosen row.
  GeoPoint GetChosenPoint() const;

private:
  ListExit Fill() override;
  void AddPoint(std::u16string name, MapPoint at);

  const Items items_;
  const AddressSearchState& address_;
  std::vector<MapPoint> points_;  // They are indexed by the rows' ids.
};
