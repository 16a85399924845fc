#include "platform/Serial.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <termios.h>
#include <unistd.h>

#include <fstream>
#include <string>
#include <thread>

#include "platform/Clock.h"
#include "support/TempDevice.h"

using namespace platform;

namespace {

constexpr uint32_t kLong = 60000;

std::string ReadText(SerialPort& port, uint32_t timeoutMs) {
  char buffer[256];
  const int count = port.Read(buffer, sizeof buffer, timeoutMs);
  return count < 0 ? "closed" : std::string(buffer, static_cast<size_t>(count));
}

}  // namespace

TEST(SerialTest, ReadsFromATerminalUntilClosed) {
  TempDevice device;
  const int receiver = posix_openpt(O_RDWR | O_NOCTTY);
  if (receiver < 0) GTEST_SKIP() << "This machine has no pseudo-terminals.";
  ASSERT_TRUE(grantpt(receiver) == 0 && unlockpt(receiver) == 0);
  std::ofstream(device.Root() + "/device.ini") << "COM3=" << ptsname(receiver) << "\nCOM4=/dev/no-such-port\n";

  SerialPort port, second;
  EXPECT_FALSE(port.Open(1, 4800));
  EXPECT_FALSE(port.Open(4, 4800));
  ASSERT_TRUE(port.Open(3, 14400));
  EXPECT_FALSE(second.Open(3, 4800));  // one program a port
  EXPECT_EQ(ReadText(port, 0), "");
  const std::string sentence = "$GPGGA,\x04\r\n";  // nothing of it means anything to the terminal
  ASSERT_EQ(write(receiver, sentence.data(), sentence.size()), static_cast<ssize_t>(sentence.size()));
  std::string text;
  while (text.size() < sentence.size()) text += ReadText(port, kLong);
  EXPECT_EQ(text, sentence);

  std::thread closing([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    port.Close();
  });
  EXPECT_EQ(ReadText(port, kLong), "closed");
  closing.join();
  EXPECT_EQ(ReadText(port, kLong), "closed");
  EXPECT_FALSE(port.IsOpen());

  ASSERT_TRUE(port.Open(3, 0));
  close(receiver);  // the receiver is unplugged
  EXPECT_EQ(ReadText(port, kLong), "closed");
}

TEST(SerialTest, ALoopedRecordingBeginsAgain) {
  TempDevice device;
  std::ofstream(device.Root() + "/Navi/standing.txt") << "abc";
  std::ofstream(device.Root() + "/device.ini") << "COM1=loop:\\Navi\\standing.txt\n";
  TestClock clock(0, 0);
  SerialPort port;
  ASSERT_TRUE(port.Open(1, 9600));
  for (int round = 0; round < 3; ++round) EXPECT_EQ(ReadText(port, 100), "abc");
}

TEST(SerialTest, ARecordingArrivesAtThePortsSpeed) {
  TempDevice device;
  std::ofstream(device.Root() + "/Navi/drive.txt") << std::string(100, 'a') << std::string(100, 'b');
  std::ofstream(device.Root() + "/device.ini")
      << "COM1=\\Navi\\drive.txt\nCOM2=" << device.Root() << "/Navi/drive.txt\n";
  TestClock clock(0xFFFFFFF0, 0);  // wraps on the way
  for (const int number : {1, 2}) {
    SerialPort port;
    ASSERT_TRUE(port.Open(number, 9600));
    EXPECT_EQ(ReadText(port, 0), "");
    clock.Advance(100);
    EXPECT_EQ(ReadText(port, 0), std::string(96, 'a'));
    EXPECT_EQ(ReadText(port, 1000).substr(0, 4), "aaaa");  // waits for what comes next
    clock.Advance(1000);
    EXPECT_EQ(ReadText(port, 0).back(), 'b');
    EXPECT_EQ(ReadText(port, 500), "");  // the drive is over
  }
}
