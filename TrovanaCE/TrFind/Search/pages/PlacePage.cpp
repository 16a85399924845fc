#include "TrFind/Search/pages/PlacePage.h"

#include "TrFind/Search/lists/ObjectListDlg.h"
#include "TrFind/Search/menus/PoiInfoDlg.h"
#include "TrUtils/text/Format.h"
#include "mapview/TrScaleTable.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"

namespace {

struct DetailLine {
  std::u16string PlaceInfo::*text;
  std::u16string PlaceInfo::*image;
};
constexpr DetailLine kDetailLines[] = {{&PlaceInfo::Attr1Val, &PlaceInfo::Attr1Img},
                                       {&PlaceInfo::Attr2Val, &PlaceInfo::Attr2Img},
                                       {&PlaceInfo::Attr3Val, &PlaceInfo::Attr3Img},
                                       {&PlaceInfo::Attr4Val, &PlaceInfo::Attr4Img}};

// The address, the phone and the web page move up into the lines that would be empty.
void SetDetails(PlaceInfo& state, const PoiText& text, size_t lines) {
  std::vector<std::pair<std::u16string, std::u16string_view>> details = {{text.GetStreetLine(), u"@poi_address"},
                                                                         {text.Get(u"PHONES"), u"@PHONES_img"},
                                                                         {text.Get(u"WEBPGE"), u"@WEBPGE_img"}};
  details.resize(lines);
  std::erase_if(details, [](const auto& detail) { return detail.first.empty(); });
  details.resize(lines);
  for (size_t i = 0; i < lines; ++i) {
    state.*kDetailLines[i].text = details[i].first;
    state.*kDetailLines[i].image = details[i].second;
  }
}

}  // namespace

PlacePage::PlacePage(TrDialog* owner, std::u16string_view pageName, std::u16string_view prefix, size_t detailLines)
    : SearchPage(owner, pageName), prefix_(prefix), detailLines_(detailLines) {
  AddAction(prefix_ + u"_info", [this] { ShowInfo(); });
}

bool PlacePage::TakePlace(const ObjectListDlg& list) {
  const std::optional<SearchHit>& hit = list.GetChosen();
  if (!hit) return false;
  const PoiText text(*hit->set, hit->object);
  set_ = hit->set;
  state_.PoiTitle = list.GetChosenRow()->name;
  state_.CatTitle = text.GetTypeName();
  state_.nPoiInd = static_cast<int32_t>(hit->object);
  state_.point = state_.nw = state_.se = hit->point;
  state_.scale = static_cast<int32_t>(Scales().build);
  state_.res = PlaceInfo::kPoi;
  SetDetails(state_, text, detailLines_);
  return true;
}

std::optional<SearchActionRecord> PlacePage::GetRecord() const {
  if (!HasPlace()) return {};
  SearchActionRecord record = {.place = {}, .set = set_, .layer = static_cast<ObjectLayer>(state_.resName)};
  record.place.point = state_.point;
  record.place.object = state_.nPoiInd;
  record.place.name = PoiText(*set_, static_cast<ObjectHandle>(state_.nPoiInd)).GetName();  // without the distance
  record.place.description = state_.CatTitle;
  return record;
}

void PlacePage::PublishTexts() {
  SearchPage::PublishTexts();
  const auto setOfPlace = [this](std::u16string_view suffix, std::u16string_view text) {
    SetText(std::u16string(prefix_).append(suffix), HasPlace() ? text : u"");
  };
  SetText(prefix_ + u"_cat_val", state_.res >= PlaceInfo::kCategory ? state_.CatTitle : u"");
  setOfPlace(u"_val", Words(state_.PoiTitle));
  setOfPlace(u"_info_txt", u"@search_poi_show_info_txt");
  for (size_t i = 0; i < std::size(kDetailLines); ++i) {
    setOfPlace(FormatWide(u"_attr%d_val", i + 1), state_.*kDetailLines[i].text);
    setOfPlace(FormatWide(u"_attr%d_img", i + 1), state_.*kDetailLines[i].image);
  }
}

void PlacePage::EnableItems() {
  EnableItem(prefix_ + u"_info", HasPlace());
  if (HasPlace()) MarkChosenPoi(state_);
}

void PlacePage::ShowInfo() {
  if (HasPlace() && !ShowPoiInfo(this, *set_, static_cast<ObjectHandle>(state_.nPoiInd))) EndCancel();
}
