#include "TrUtils/files/UtilFile.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <filesystem>

#include "support/TempDevice.h"

namespace {

// Runs the body in a process of its own and answers its exit code.
template <class Body>
pid_t Fork(Body body) {
  const pid_t child = fork();
  if (child == 0) _exit(body());
  return child;
}

int Wait(pid_t child) {
  int status = 0;
  waitpid(child, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::string Read(std::u16string_view path) {
  std::vector<uint8_t> bytes;
  return ReadWholeFile(path, bytes) ? std::string(bytes.begin(), bytes.end()) : "(none)";
}

std::string Names(std::u16string_view folder) {
  std::string names;
  for (const platform::FileEntry& entry : platform::ListFolder(folder)) {
    names.append(entry.name.begin(), entry.name.end());
    names += ' ';
  }
  return names;
}

bool Save(std::u16string_view path, const std::string& text) { return WriteWholeFile(path, text.data(), text.size()); }

}  // namespace

TEST(UtilFileTest, ASaveIsWholeOrDoesNotHappen) {
  TempDevice device;
  for (const std::u16string path : {u"\\Navi\\data.xml", u"\\Navi\\plain"}) {
    ASSERT_TRUE(Save(path, "old"));
    {
      UtilFile dies(path);
      ASSERT_TRUE(dies.OpenWrite());
      dies.Printf("%d", 5);
    }
    EXPECT_EQ(Read(path), "old");

    UtilFile file;
    ASSERT_TRUE(file.OpenWrite(path));
    EXPECT_TRUE(file.Printf("ne%c", 'w'));
    EXPECT_EQ(file.Size(), 3u);
    EXPECT_EQ(Read(path), "old");
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(Read(path), "new");
    EXPECT_FALSE(file.Close());
  }
  EXPECT_EQ(Names(u"\\Navi"), "data.xml plain ");
  EXPECT_FALSE(Save(u"\\missing\\data.xml", "x"));
}

TEST(UtilFileTest, AFullDiskLeavesTheOldFile) {
  TempDevice device;
  const std::u16string path = u"\\Navi\\data.xml";
  ASSERT_TRUE(Save(path, "old"));
  for (const size_t size : {size_t{2000}, size_t{100000}}) {  // fails when the buffer is written out, or at once
    const pid_t child = Fork([&] {
      std::signal(SIGXFSZ, SIG_IGN);
      const rlimit limit = {1000, 1000};
      setrlimit(RLIMIT_FSIZE, &limit);
      return Save(path, std::string(size, 'x')) ? 1 : 0;
    });
    EXPECT_EQ(Wait(child), 0);
    EXPECT_EQ(Read(path), "old");
    EXPECT_FALSE(Names(u"\\Navi").find("._") != std::string::npos);
  }
}

TEST(UtilFileTest, SavesOfSeveralProcessesDoNotMix) {
  TempDevice device;
  const std::u16string path = u"\\Navi\\data.xml";
  std::vector<pid_t> children;
  for (int i = 0; i < 4; ++i) {
    children.push_back(Fork([&] {
      for (int round = 0; round < 25; ++round) {
        UtilFile file;
        if (!file.OpenWrite(path)) return 1;
        for (int part = 0; part < 50; ++part) {
          file.Write(std::string(100, static_cast<char>('a' + i)).data(), 100);
          (void)file.Flush();  // Only the state of the file afterwards matters here.
        }
        if (!file.Close()) return 2;
        const std::string text = Read(path);
        if (text != std::string(5000, text[0])) return 3;
      }
      return 0;
    }));
  }
  for (const pid_t child : children) EXPECT_EQ(Wait(child), 0);
  EXPECT_EQ(Names(u"\\Navi"), "data.xml ");
}

TEST(UtilFileTest, ReadsUpdatesAndAppends) {
  TempDevice device;
  const std::u16string path = u"\\Navi\\data";
  EXPECT_FALSE(UtilFile().OpenRead(path));
  EXPECT_FALSE(UtilFile().OpenUpdate(path));
  UtilFile file(path);
  ASSERT_TRUE(file.OpenAppend());
  EXPECT_TRUE(file.Write("0123", 4));
  EXPECT_TRUE(file.Close());
  ASSERT_TRUE(file.OpenUpdate());
  EXPECT_TRUE(file.Seek(1));
  EXPECT_TRUE(file.Write("x", 1));
  ASSERT_TRUE(file.OpenRead());  // closes what was open
  EXPECT_EQ(file.Size(), 4u);
  char buffer[8] = {};
  EXPECT_TRUE(file.Seek(1));
  EXPECT_EQ(file.ReadSome(buffer, sizeof buffer), 3u);
  EXPECT_STREQ(buffer, "x23");
  EXPECT_EQ(file.Tell(), 4u);
  EXPECT_FALSE(file.ReadExact(buffer, 1));
  EXPECT_FALSE(file.Write("x", 1));
  EXPECT_FALSE(file.Close());

  UtilFile moved;
  ASSERT_TRUE(file.OpenWrite());
  file.Write("moved", 5);
  moved = std::move(file);
  EXPECT_TRUE(moved.Close());
  EXPECT_EQ(Read(path), "moved");
}
