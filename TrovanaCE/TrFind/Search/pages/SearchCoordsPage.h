// The page on which the user types a latitude and a longitude. It starts from the point that was typed last, or else from
// the middle of the map. Core thread only.
#pragma once

#include "TrFind/Search/pages/SearchPage.h"

class SearchCoordsPage final : public SearchPage {
public:
  explicit SearchCoordsPage(TrDialog* owner);

  std::optional<SearchActionRecord> GetRecord() const override;

private:
  using Parser = std::optional<double> (*)(std::u16string_view);

  bool Start() override;
  void SaveSearch() override;
  Display GetDisplay() const override;
  void PublishTexts() override;

  void Edit(double& degrees, std::u16string_view title, std::u16string_view text, Parser parse);

  GeoPoint point_;
};
