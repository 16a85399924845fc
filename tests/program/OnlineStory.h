// A program on a test server, for the stories of the community's screens. Its user is "guest".
#pragma once

#include <gtest/gtest.h>

#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "support/CommunityPeer.h"
#include "support/StoryDrive.h"
#include "support/StorySearch.h"
#include "support/TestServer.h"

struct OnlineStory : testing::Test {
  static constexpr GeoPoint kTown = {46.5, -14};

  void Start(uint32_t channels = 0) {
    story.Start();
    story.Do([channels] { GetApp().SetOnlineChannels(GetApp().GetOnlineChannels() | channels); });
  }
  bool WaitFor(std::u16string_view text) {
    return story.WaitUntil([&] { return TopScreen() && ScreenShows(text); }, 130'000);
  }
  // Waits for a box with this text, and taps one of its buttons.
  void Answer(std::u16string_view text, std::u16string_view button = u"MB_OK") {
    if (!WaitFor(text)) TapOn(story, text);  // This throws, and tells what there is.
    TapOn(story, button);
  }
  void Enter(std::u16string_view row, std::u16string_view text) {
    Choose(story, row);
    Type(story, text);
    story.Press(kKeyEnter);
  }
  void GoOffline(bool offline = true) {
    story.Do([offline] { GetApp().SetReceiveUpdates(!offline); });
  }

  // The peer accepts the request of the program's user, who keeps the name that he proposes.
  void BecomeFriends(CommunityPeer& bob, int32_t user) {
    using enum FieldId;
    OutgoingMessage answer(ContactOperation::kAnswer);
    bob.Send("moni", answer.Int(kUser, user).Text(kName, u"Bob").Int(kKind, kPermitAll).Int(kVariant, 1));
    bob.Send("moni", OutgoingMessage(ContactOperation::kAdd).Int(kUser, user).Int(kKind, kPermitAll));
    Answer(u"has accepted");
    story.Press(kKeyEnter);
    CloseScreens(story);
  }
  // True when the program has hung up on the connection that stalls. The server needs a moment to notice.
  bool IsBrokenOff() {
    for (int i = 0; i < 2000 && server.StalledConnections() != 0; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return server.StalledConnections() == 0;
  }

  Story story{{.started = false}};
  TestServer server;
};
