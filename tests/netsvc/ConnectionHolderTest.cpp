#include "netsvc/ConnectionHolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>

#include "platform/Connections.h"
#include "platform/DeviceIni.h"
#include "support/TempDevice.h"

namespace {

struct Connections : testing::Test {
  void Configure(const std::string& lines) {
    std::ofstream(device.Root() + "/device.ini") << "journal=journal.txt\ndialup= Mobile , My phone,\n" << lines;
    platform::ForgetDeviceSettings();
  }
  std::string Take(const std::string& name = "journal.txt") {
    std::ifstream file(device.Root() + "/" + name);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    std::filesystem::remove(device.Root() + "/" + name);
    return text;
  }
  // Returns what the device was asked to do during a run in which four sessions start together.
  std::string Run(std::u16string_view entry, bool holds) {
    {
      ConnectionHolder holder;
      holder.SetDialEntry(entry);
      holder.SetHoldInternet(holds);
      std::vector<std::jthread> sessions;
      for (int i = 0; i < 4; ++i) sessions.emplace_back([&holder] { holder.ConnectInternet(); });
    }
    return Take();
  }

  TempDevice device;
};

}  // namespace

TEST_F(Connections, TheChosenEntryIsDialledOnceAndHungUpUnlessHeld) {
  Configure("lan=0\n");
  EXPECT_EQ(platform::DialUpEntries(), (std::vector<std::u16string>{u"Mobile", u"My phone"}));
  EXPECT_EQ(Run(u"My phone", false), "dial My phone\nhangup My phone\n");
  EXPECT_EQ(Run(u"Mobile", true), "dial Mobile\n");
  EXPECT_EQ(Run(u"", false), "");
  EXPECT_EQ(Run(u"Gone", false), "");

  Configure("");
  EXPECT_EQ(Run(u"Mobile", true), platform::IsLanOnline() ? "" : "dial Mobile\n");
}

TEST_F(Connections, TheDialerGetsTheNameAsOneWordAndAFailedCallIsRepeated) {
  const std::string dialer = device.Root() + "/dial";
  std::ofstream(dialer) << "#!/bin/sh\necho \"$1:$2\" >>\"$0.log\"\ntest -e \"$0.works\"\n";
  std::filesystem::permissions(dialer, std::filesystem::perms::owner_all);
  Configure("lan=0\ndialer=" + dialer + "\n");
  {
    ConnectionHolder holder;
    holder.SetDialEntry(u"My phone");
    holder.SetDialEntry(u"MY PHONE");
    holder.ConnectInternet();
    std::ofstream(dialer + ".works");
    holder.ConnectInternet();
  }
  EXPECT_EQ(Take("dial.log"), "up:My phone\nup:My phone\ndown:My phone\n");
}
