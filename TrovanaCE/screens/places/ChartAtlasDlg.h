// The charts on the device by country, with check marks for those that the program uses. Its action "info" tells more of
// the selected one. However the user leaves, the marks take effect. Core thread only.
#pragma once

#include <vector>

#include "controls/dialogs/TrMenuDialog.h"

class MapsDocument;

class ChartAtlasDlg final : public TrMenuDialog {
public:
  // The result and `next` have the meaning that they have for TrApp::ExecuteCommand.
  static bool Show(TrDialog* owner, std::u16string* next);

private:
  ChartAtlasDlg(TrDialog* owner, MapsDocument& maps);

  void EnableButtons() override { EnableButton(u"info", GetSelectedItem().child != -1); }
  void OnInfo();
  void Apply();

  MapsDocument& maps_;
  SettingsList items_;
  // Charts are identified by their files, because switching a country on or off renumbers all of them. An option's
  // index is the index of its file here.
  std::vector<std::u16string> files_;
  std::u16string chosenFile_;
};
