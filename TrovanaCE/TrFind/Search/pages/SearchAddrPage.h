// The page on which the user finds an address step by step: country, region, town, street, and a house or a crossing. Each
// step opens a list. Core thread only.
#pragma once

#include "TrFind/Search/lists/AddressLists.h"
#include "TrFind/Search/pages/SearchPage.h"

struct ChartRecord;

class SearchAddrPage final : public SearchPage {
public:
  // The skin has the page under several names: "SearchSelectAddrPage" only picks a place.
  explicit SearchAddrPage(TrDialog* owner, std::u16string_view pageName = u"SearchAddrPage");

  std::optional<SearchActionRecord> GetRecord() const override;

private:
  // The steps that the maps have data for.
  struct Offer {
    bool towns = false;
    bool streets = false;
    bool houses = false;
    bool crossings = false;
  };

  bool Start() override;
  void SaveSearch() override;
  Display GetDisplay() const override;
  void EnableItems() override;
  void PublishTexts() override;

  void ChooseCountry();
  void ChooseRegion(const AddressSearchState& country);
  void ChooseTown();
  void ChooseStreet();
  void ChooseStreetPoint(AddrItemListDlg::Items items);
  void TakeChart(const ChartRecord& chart, uint32_t scale);
  void TakePoint(GeoPoint point, uint32_t scale, AddressSearchState::Step step);
  void EndStep(ListExit exit);
  void DropWhatTheMapsLack();
  void FindOffer();

  AddressSearchState state_;
  Offer offer_;
};
