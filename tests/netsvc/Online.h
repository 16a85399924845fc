// The process manager on the test clock, with the core's handling of socket events and a server to talk to.
#pragma once

#include <gtest/gtest.h>

#include <fstream>

#include "TrUtils/logs/HistoryLog.h"
#include "core/CoreContext.h"
#include "netsvc/SrvProtRequest.h"
#include "netsvc/TcpSocket.h"
#include "platform/Clock.h"
#include "platform/Files.h"
#include "support/FakeApp.h"
#include "support/ScriptedNetwork.h"
#include "support/TestServer.h"

using navserv::Fault;
using Bytes = std::vector<uint8_t>;

// Pairs of hex digits, and texts in apostrophes.
inline Bytes Hex(std::string_view text) {
  Bytes bytes;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\'') {
      while (text[++i] != '\'') bytes.push_back(static_cast<uint8_t>(text[i]));
    } else if (std::isxdigit(text[i])) {
      bytes.push_back(static_cast<uint8_t>(std::stoi(std::string(text.substr(i++, 2)), nullptr, 16)));
    }
  }
  return bytes;
}

// Needs a device that is open.
class Online {
public:
  static constexpr int64_t kStartSeconds = 1'262'347'200;  // 2010-01-01 12:00, which is day 40179.5

  // Each second lasts until the network is quiet.
  void RunSeconds(int seconds) {
    for (int i = 0; i < seconds; ++i) {
      clock.Advance(1001);
      root.Tick(platform::TickCount());
      scripted.Run();
      while (!server.IsQuiet()) HandleEvents();
    }
  }
  // Lets time pass slowly enough for waiting workers to notice it, until all have given up.
  void WaitForTimeouts(uint32_t stepMs = 1000) {
    for (int step = 0; step < 10'000 && TcpSocket::PendingOperations() > 0; ++step) {
      clock.Advance(stepMs);
      HandleEvents();
    }
  }
  // From now on every connection gets this reply, and the server nothing.
  void Script(Bytes reply) {
    scripted.reply = std::move(reply);
    manager.SetLinkFactory(scripted.Factory());
  }
  std::string History() const {
    std::ifstream file(platform::HostPath(u"\\Navi\\History.txt"));
    return {std::istreambuf_iterator<char>(file), {}};
  }

  struct App : FakeApp {
    void FillRequestHeader(SrvProtRequest& request) override {
      request.login = u"ab";
      request.password = u"xyz";
      request.service = 4096;
      request.time = 40179.5;
    }
    bool IsReceiveUpdates() const override { return receivesUpdates; }
    bool receivesUpdates = true;
  } app;
  platform::TestClock clock{0xFFFFF000, kStartSeconds * 1'000'000};
  TestServer server;
  ScriptedNetwork scripted;
  HistoryLogger logger{true};
  TaskScheduler root;
  SrvProtProcessManager manager{root, logger};

private:
  static void HandleEvents() {
    EventQueue& events = GetCoreContext().events;
    events.Wait(1);
    for (SystemMessage message; events.Take(message);) {
      if (message.id == SystemMessageId::kSocket) TcpSocket::DispatchSocketEvent(message.P(1), message.P(2));
    }
  }
};
