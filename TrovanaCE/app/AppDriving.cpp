#include "app/AppDriving.h"

#include "app/Shared.h"
#include "navi/TrNaviView.h"

CarPosition AppDriving::GetCarPosition() const {
  if (!View()) return {};
  const NaviState& navi = View()->Params().navi;
  const bool isKnown = navi.position == NaviState::kFix || navi.position == NaviState::kOtherFix;
  return isKnown ? CarPosition{navi.fix, navi.speedKmh} : CarPosition{};
}

void AppDriving::ShowBottomPanel() {
  if (GetStatusBarItems() & kBarStatus) bottomPanelHidden_ = false;
}
