#include "core/Listeners.h"

#include <gtest/gtest.h>

namespace {

struct Ear {
  char name;
  std::function<void()> onCall = [] {};
  Subscription subscription = {};
};

struct ListenersTest : testing::Test {
  std::string Call() {
    std::string heard;
    list.CallEach([&](Ear& ear) {
      heard += ear.name;
      ear.onCall();
    });
    return heard;
  }
  void Join(Ear& ear) { ear.subscription = list.Add(ear); }

  Ear a{'a'}, b{'b'}, c{'c'}, d{'d'};  // They outlive the list.
  Listeners<Ear> list;
};

}  // namespace

TEST_F(ListenersTest, NobodyMissesACallWhenOthersLeaveOrCome) {
  for (Ear* ear : {&a, &b, &c}) Join(*ear);
  a.onCall = [&] { a.subscription.reset(); };
  b.onCall = [&] { Join(d); };
  EXPECT_EQ(Call(), "abc");
  b.onCall = [&] { c.subscription.reset(); };
  EXPECT_EQ(Call(), "bd");
}

TEST_F(ListenersTest, WhoHasLeftIsGoneForANestedCallToo) {
  Join(a);
  Join(b);
  std::string nested;
  a.onCall = [&] {
    a.subscription.reset();
    Join(c);
    nested = Call();
  };
  EXPECT_EQ(Call(), "ab");
  EXPECT_EQ(nested, "bc");
}
