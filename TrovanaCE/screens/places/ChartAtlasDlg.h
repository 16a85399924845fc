// The charts on the device by country, with check marks for those that the program uses. Its action "info" tells more of
// the selected one. However the user leaves, the marks take effect. Core thread only.
#pragma once

#include <vector>

#include "controls/dialogs/TrMenuDialog.h"

class MapsDocument;

class ChartAtlasDlg final : public TrMenuDialog {
public:
  // It answers as a command of the application does.
  static bool Show(TrDialog* owner, std::u16string* next);

private:
  ChartAtlasDlg(TrDialog* owner, MapsDocument& maps);

  void OnInfo();
  void Apply();

  MapsDocument& maps_;
  SettingsList items_;
  // Charts are known by their files, since switching a country on or off gives all of them other numbers. An option's
  // index is that of its file here.
  std::vector<std::u16string> files_;
  std::u16string chosenFile_;
};
