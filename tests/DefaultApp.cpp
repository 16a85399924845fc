#include "support/FakeApp.h"

namespace {
FakeApp defaultApp;  // It lies below the applications that tests make.
}
