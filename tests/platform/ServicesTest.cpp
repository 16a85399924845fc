#include "platform/Services.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <chrono>
#include <fstream>
#include <iterator>
#include <thread>

#include "support/TempDevice.h"

using namespace platform;

namespace {

std::string ReadAll(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

TEST(ServicesTest, PagesAndCallsReachTheOpenerAsOneArgument) {
  TempDevice device;
  const std::string opener = device.Root() + "/opener", log = device.Root() + "/log";
  std::ofstream(opener) << "#!/bin/sh\nprintf '%s|%s\\n' \"$#\" \"$1\" >> '" << log << "'\n";
  chmod(opener.c_str(), 0755);
  std::ofstream(device.Root() + "/device.ini") << "journal=journal.txt\nopener=" << opener << "\n";

  for (const char* refused : {"", "file:///etc/passwd", "/bin/sh", "httpx://a", "javascript:alert(1)", " http://a",
                              "http://a\nb", "--help"}) {
    EXPECT_FALSE(OpenWebPage(refused)) << refused;
  }
  EXPECT_FALSE(MakeCall(""));
  std::string expected;
  const std::string address = "HTTPS://example.org/?a=$(touch x)&b='; rm -rf y `id`";
  EXPECT_TRUE(OpenWebPage(address));
  expected = "1|" + address + "\n";
  while (ReadAll(log) != expected) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  EXPECT_TRUE(MakeCall("+43 1 234, fax: 5"));
  expected += "1|tel:+43 1 234, fax: 5\n";
  while (ReadAll(log) != expected) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  EXPECT_EQ(ReadAll(device.Root() + "/journal.txt"), "open " + address + "\nopen tel:+43 1 234, fax: 5\n");
}

TEST(ServicesTest, WhatIsMissingSaysSo) {
  TempDevice device;
  std::ofstream(device.Root() + "/device.ini") << "opener=" << device.Root() << "/none\n";
  EXPECT_FALSE(Vibrate(1000));
  EXPECT_FALSE(OpenWebPage("http://example.org"));
}

TEST(ServicesTest, TheVibratorTakesItsTime) {
  TempDevice device;
  std::ofstream(device.Root() + "/device.ini") << "vibrator=" << device.Root() << "/enable\n";
  EXPECT_TRUE(Vibrate(1000));
  EXPECT_EQ(ReadAll(device.Root() + "/enable"), "1000\n");
}
