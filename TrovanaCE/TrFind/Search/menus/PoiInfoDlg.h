// Everything that is known of one place, as a list of lines: its kind, contacts, coordinates and opening hours. A tap on
// the phone line calls, and one on the web address opens the page. Core thread only.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"
#include "mapdata/objects/MapObjectSet.h"

// Returns true when the user went back. Returns false after any other ending, or when the screen can't open.
bool ShowPoiInfo(TrDialog* owner, const MapObjectSet& set, ObjectHandle object);

// A place that the online service advertises.
struct AdvPoiInfo {
  std::u16string title;
  // The names under which the caller has put its pictures into the image container, such as ":logo"; or empty.
  std::u16string picture;
  std::u16string infoPicture;
  ObjectText details;
  GeoPoint point;
};

class PoiInfoDlg final : public TrMenuDialog {
public:
  // Shows a map object. Its set needs a dictionary.
  PoiInfoDlg(TrDialog* owner, const MapObjectSet& set, ObjectHandle object);
  // Shows an advertised place. The screen may also end with the result text "more".
  PoiInfoDlg(TrDialog* owner, const AdvPoiInfo& place);

private:
  struct Contacts {
    std::u16string area = {}, street = {}, phone = {}, fax = {}, webPage = {}, email = {}, other = {};
  };

  void AddHeader(std::u16string_view text);
  void AddLine(std::u16string_view text, std::u16string_view value = {}, std::u16string_view layout = u"ListInfo");
  void AddContacts(const Contacts& contacts);
  void AddCoordinates(GeoPoint point);
  void AddInform(std::u16string_view hours, std::u16string_view text);

  void PublishTexts() override;
  void OnEdit() override;
  void OnActionButton() override { OnEdit(); }  // A tap on a line's icon counts as one on the line.

  SettingsList lines_;
  std::u16string name_;
};
