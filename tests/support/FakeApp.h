// An application that does nothing and answers that there is nothing. A test overrides the few operations that it watches:
//
//   struct : FakeApp {
//     void SetRouteFinish(GeoPoint point) override { finish = point; }
//     GeoPoint finish;
//   } app;
#pragma once

#include "core/TrApp.h"

class FakeApp : public virtual TrApp {};
