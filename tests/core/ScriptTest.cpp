#include "core/Script.h"

#include <gtest/gtest.h>

#include <cstring>

#include "core/HostCommandQueue.h"

namespace {

// The block as text: type, size and, for the records that have them, the numbers.
std::string Describe(std::u16string_view script) {
  const ScriptCommandBlock block = BuildScriptCommands(script);
  std::string text;
  for (size_t at = 0; at + 8 <= block.size();) {
    uint32_t head[3];
    std::memcpy(head, &block[at], 8);
    if (head[1] < 8 || head[1] > block.size() - at) return "damaged";
    text += head[0] == kScriptEnd ? "end" : std::to_string(head[0]) + ":" + std::to_string(head[1]);
    size_t numbers = at + 8;
    if (head[0] == kScriptSetRoute) {
      std::memcpy(&head[2], &block[numbers], 4);
      text += "," + std::to_string(head[2]);
      numbers += 4;
    }
    for (; (head[0] == kScriptView || head[0] == kScriptSetRoute) && numbers < at + head[1]; numbers += 8) {
      double value;
      std::memcpy(&value, &block[numbers], 8);
      text += "," + std::to_string(value).substr(0, 4);
    }
    text += " ";
    at += head[1];
  }
  return text;
}

}  // namespace

TEST(Script, CommandsBecomeRecordsInTheOrderOfTheText) {
  const struct {
    const char16_t* script;
    const char* block;
  } cases[] = {
      {u"trcmd show hide", "6:8 7:8 end "},
      {u"trcmd hide view 1 2 3 4 -5", "7:8 1:48,1.00,2.00,3.00,4.00,-5.0 end "},
      {u"trcmd setroute 2 10 20 30 40 delroute", "4:44,2,10.0,20.0,30.0,40.0 5:8 end "},
      {u"trcmd speechrecognize now", "8:48 end "},
      {u"trcmd speechrecognize\u0020\nshow\nhide", "8:68 end "},
      {u"trcmd ", "end "},
      {u"trcmd setroute 300 1 2 show", "6:8 end "},
      {u"trcmd delroute setroute -1", "5:8 end "},
      // Not a script, or an incomplete one.
      {u"", ""},
      {u"TRCMD show", ""},
      {u"trcmd delroute setroute 2 10 20 30", ""},
      {u"trcmd hide view 1 2 3 4", ""},
      {u"trcmd view 1 2 nan 4 5", ""},
  };
  for (const auto& test : cases) EXPECT_EQ(Describe(test.script), test.block) << std::u16string(test.script).size();

  std::u16string many = u"trcmd";
  for (int i = 0; i < 40; ++i) many += u" show";
  EXPECT_EQ(BuildScriptCommands(many).size(), 32u * 8);
}

TEST(HostCommandQueue, TakesSixteenAndNothingThatWouldBeCut) {
  EXPECT_FALSE(PushHostCommand("WWW " + std::string(256, 'a')));
  EXPECT_FALSE(PushHostCommand(std::string_view("Minimize\0x", 10)));
  EXPECT_TRUE(PushHostCommand(std::string(259, 'a')));
  EXPECT_EQ(PopHostCommand(), std::string(259, 'a'));
  for (int i = 0; i < 17; ++i) EXPECT_EQ(PushHostCommand(std::to_string(i)), i < 16);
  for (int i = 0; i < 16; ++i) EXPECT_EQ(PopHostCommand(), std::to_string(i));
  EXPECT_EQ(PopHostCommand(), std::nullopt);
}
