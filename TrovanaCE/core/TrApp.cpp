#include "core/TrApp.h"

#include <cassert>

#include "TrUtils/CoreThread.h"

namespace {

std::vector<TrApp*>& Applications() {
  static auto& applications = *new std::vector<TrApp*>;
  return applications;
}

}  // namespace

TrApp::TrApp() { Applications().push_back(this); }
TrApp::~TrApp() { std::erase(Applications(), this); }

TrApp& GetApp() {
  assert(IsCoreThread());
  assert(!Applications().empty());
  return *Applications().back();
}

void TrApp::OnSearchResult(FoundPlace place, GeoPoint point) {
  if (!point.IsSet()) return;
  switch (place) {
    case FoundPlace::kStart:
      return SetRouteStart(point);
    case FoundPlace::kFinish:
      return SetRouteFinish(point);
    case FoundPlace::kVia:
      return AddRouteVia(point);
  }
}

void TrApp::PlayTick() {
  if (IsPlayTick()) PlaySound(u"tick");
  if (IsVibroTick()) Vibrate();
}
