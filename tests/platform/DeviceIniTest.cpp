#include "platform/DeviceIni.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "platform/Memory.h"
#include "support/TempDevice.h"

using namespace platform;

TEST(DeviceIniTest, AnswersTheFileOrTheFallback) {
  TempDevice device;
  EXPECT_EQ(DeviceSetting("dpi", "none"), "none");
  EXPECT_EQ(ProgramFolder(), u"\\Navi");
  EXPECT_EQ(GetMemoryStatus().totalPhysical, 512u << 20);

  std::ofstream(device.Root() + "/device.ini")
      << "dpi = 160\r\n\nno setting\nCOM1=/dev/ttyUSB0\nprogram=\\Карта\\\nmemory=64\nscreen=wide\nopener=a=b";
  ForgetDeviceSettings();
  EXPECT_EQ(DeviceNumber("dpi", 96), 160);
  EXPECT_EQ(DeviceNumber("screen", 96), 96);
  EXPECT_EQ(DeviceSetting("COM1"), "/dev/ttyUSB0");
  EXPECT_EQ(DeviceSetting("opener"), "a=b");
  EXPECT_EQ(ProgramFolder(), u"\\Карта");
  EXPECT_EQ(GetMemoryStatus().totalPhysical, 64u << 20);
}

TEST(DeviceIniTest, TheJournalTakesWholeLines) {
  TempDevice device;
  std::ofstream(device.Root() + "/device.ini") << "journal=journal.txt\n";
  std::vector<std::thread> threads;
  const std::string text(5000, 'x');  // more than a stream's buffer
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int line = 0; line < 25; ++line) Journal("open " + text + "\n.");
    });
  }
  for (std::thread& thread : threads) thread.join();
  std::ifstream journal(device.Root() + "/journal.txt");
  int lines = 0;
  for (std::string line; std::getline(journal, line); ++lines) EXPECT_EQ(line, "open " + text + " .");
  EXPECT_EQ(lines, 100);
}
