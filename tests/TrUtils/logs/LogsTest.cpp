// The program's two logs.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <thread>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/logs/HistoryLog.h"
#include "VmJCore/jMem.h"
#include "support/TempDevice.h"

namespace {

std::string Read(std::u16string_view path) {
  std::vector<uint8_t> bytes;
  ReadWholeFile(path, bytes);
  return {bytes.begin(), bytes.end()};
}

void Fill(std::u16string_view path, size_t size) {
  const std::string text(size, '.');
  ASSERT_TRUE(WriteWholeFile(path, text.data(), text.size()));
}

// Times change from run to run.
std::string WithoutDigits(std::string text) {
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; }, '#');
  return text;
}

int Count(const std::string& text, const std::string& word) {
  int count = 0;
  for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) ++count;
  return count;
}

}  // namespace

TEST(ErrorLogTest, ARunBeginsWithOneHeader) {
  if (std::getenv("LOG_THREE_LINES")) {  // the program started below
    LogPrintf("first %d%%", 1);
    LogText(std::string_view("100%s"));
    LogText(std::u16string_view(u"Жук"));
    return;
  }
  TempDevice device;
  std::fflush(stdout);
  for (int run = 0; run < 2; ++run) {
    const pid_t child = fork();
    if (child == 0) {
      setenv("NAVI_DEVICE", device.Root().c_str(), 1);
      setenv("LOG_THREE_LINES", "1", 1);
      (void)!std::freopen("/dev/null", "w", stdout);
      execl("/proc/self/exe", "test", "--gtest_filter=ErrorLogTest.ARunBegins*", "--gtest_brief=1", nullptr);
      _exit(1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    ASSERT_EQ(status, 0);
  }
  const std::string run = ">\r\n####-##-## ##:##:## start log\r\nfirst #%\r\n###%s\r\nЖук\r\n";
  EXPECT_EQ(WithoutDigits(Read(LogPath(u"errors.txt"))), run + run);
}

TEST(ErrorLogTest, StartsAfreshWhenItIsLarge) {
  TempDevice device;
  LogPrintf("the header of this run is written");
  Fill(LogPath(u"errors.txt"), 65535);
  LogPrintf("kept");
  EXPECT_EQ(Read(LogPath(u"errors.txt")).size(), 65535u + 6);
  LogPrintf("afresh");
  EXPECT_EQ(Read(LogPath(u"errors.txt")), "afresh\r\n");
  LogPrintf("%s", std::string(5000, 'x').c_str());
  EXPECT_EQ(Read(LogPath(u"errors.txt")).size(), 8u + 4095 + 2);
}

TEST(ErrorLogTest, TakesLinesFromAllThreadsAndTheAllocator) {
  TempDevice device;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([] {
      for (int line = 0; line < 50; ++line) LogPrintf("a whole line");
    });
  }
  EXPECT_EQ(jMemAlloc(SIZE_MAX / 4, "caller.cpp", 77), nullptr);
  for (std::thread& thread : threads) thread.join();
  const std::string text = Read(LogPath(u"errors.txt"));
  EXPECT_EQ(Count(text, "\na whole line\r") + text.starts_with("a whole line\r"), 200);
  EXPECT_EQ(Count(text, "caller.cpp"), 1) << text;
}

TEST(HistoryLogTest, RecordsStepsOfOpenSessions) {
  TempDevice device;
  HistoryLogger logger(true);
  EXPECT_TRUE(logger.Report(u"Sync", u"dropped", 1, 0));
  EXPECT_TRUE(logger.BeginSession(u"Sync"));
  EXPECT_TRUE(logger.BeginSession(u"Inner"));
  logger.EndSession();
  EXPECT_TRUE(logger.Report(u"Sync", u"Upload", 3, 0));
  EXPECT_TRUE(logger.Report(u"Sync", u"a\r\nb\x1B[J\u009BЖ", 3, 0));  // named by a server
  EXPECT_FALSE(logger.Report(u"Sync", u"100%s", 4, 3));
  logger.EndSession();
  logger.EndSession();  // one too many
  EXPECT_FALSE(logger.Report(u"Sync", u"dropped", 1, 9));
  HistoryLogger nameless(false);
  nameless.BeginSession(u"Map");
  nameless.Report(u"Sync", u"Load", 5, 2);

  EXPECT_EQ(WithoutDigits(Read(ProgramPath(u"History.txt"))),
            "##:##:## START HISTORY\r\n"
            "##:##:## START SESSION: Sync ####-##-##\r\n"
            "##:##:## START SESSION: Inner ####-##-##\r\n"
            "##:##:## Sync Upload # ok\r\n"
            "##:##:## Sync a  b [J  Ж # ok\r\n"
            "##:##:## Sync ###%s # - failed (net error)\r\n"
            "##:##:## START HISTORY\r\n"
            "##:##:## START SESSION: Map ####-##-##\r\n"
            "##:##:## Load # - failed (unknown error (#))\r\n");
}

TEST(HistoryLogTest, KeepsTheLastPart) {
  TempDevice device;
  HistoryLogger logger(true);
  const std::u16string path = ProgramPath(u"History.txt");
  for (const auto& [size, kept] : {std::pair(69630, 69630), std::pair(69631, 65535)}) {
    Fill(path, size);
    logger.BeginSession(u"x");
    EXPECT_EQ(Read(path).find_first_not_of('.'), static_cast<size_t>(kept));
    logger.EndSession();
  }
}
