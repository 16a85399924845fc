// The screen with the details of one chart: its title, version and dates, and above them the coordinates and the
// address of a point when one is given. Its action "show" moves the map to the chart. Core thread only.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"

struct ChartRecord;

class ChartInfoDlg final : public TrMenuDialog {
public:
  // False when the user went back. The point may be unset. For a chart without a file or a title nothing opens.
  static bool Show(TrDialog* owner, int chart, GeoPoint point, std::u16string_view screenName);

private:
  ChartInfoDlg(TrDialog* owner, std::u16string_view screenName, const ChartRecord& chart);

  void AddHeading(std::u16string_view key) { items_.AddAction(key, {}, true, u"ListHeader"); }
  void AddLine(std::u16string_view text);
  void AddPoint(GeoPoint point);
  void AddChart(int chart, const ChartRecord& record);

  void PublishTexts() override;
  void OnEdit() override {}

  SettingsList items_;
};
