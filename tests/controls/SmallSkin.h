// A screen of 200 x 100 pixels with a skin that a test writes itself, and a layout control whose actions are recorded.
#pragma once

#include <gtest/gtest.h>

#include "TrUtils/xml/XmlDoc.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardRegistry.h"
#include "core/CoreScope.h"
#include "platform/Clock.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/cells/TextCell.h"
#include "support/FakeApp.h"

class SmallSkin : public testing::Test, public ItemActionHandler {
protected:
  using Texts = std::vector<std::u16string>;

  SmallSkin() { SetScreen(200, 100); }
  ~SmallSkin() override {
    keyboard.reset();
    KeyboardRegistry::Shutdown();
    LayoutStyles::Clear();
    GetSkinResources().ClearStrings();
  }

  void SetScreen(int width, int height) {
    GetCoreContext().screenWidth = width;
    GetCoreContext().screenHeight = height;
    surface = jGraphics::Create(nullptr, width, height);
  }
  // Attributes are written in single quotes.
  static void AddSkin(std::u16string elements) {
    std::ranges::replace(elements, u'\'', u'"');
    const auto doc = std::make_shared<XmlDoc>();
    ASSERT_TRUE(doc->LoadText(u"<skin>" + elements +
                              u"<stringtable><table langid=\"0\"><string name=\"a\" value=\"a\"/>"
                              u"</table></stringtable></skin>"));
    GetSkinResources().AddDocument(doc);
    GetSkinResources().LoadStringTable(*doc);
  }
  void Show(std::u16string_view layout) {
    keyboard = KeyboardRegistry::Get(layout);
    ASSERT_TRUE(keyboard);
    keyboard->SetHandler(this);
    Paint();
  }
  void Paint() { keyboard->Paint({}, *surface); }

  static ScreenPoint Middle(const LayoutCell& cell) {
    const MapRect& rect = cell.GetFullRect();
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
  }
  ScreenPoint Middle(std::u16string_view cellName) { return Middle(*keyboard->Find(cellName)); }
  void Down(ScreenPoint point) { keyboard->OnMouseDown(point), Paint(); }
  void Move(ScreenPoint point) { keyboard->OnMouseMove(point), Paint(); }
  void Up(ScreenPoint point) { keyboard->OnMouseUp(point), Paint(); }
  void Tap(ScreenPoint point) { Down(point), clock.Advance(50), Up(point); }
  void Tap(std::u16string_view cellName) { Tap(Middle(cellName)); }

  void OnControlNotify(ListItem*) override {}
  bool OnItemClick(std::u16string_view action) override {
    actions.emplace_back(action);
    if (onClick) onClick();
    return true;
  }

  CoreScope scope;
  FakeApp app;
  platform::TestClock clock{0xFFFFFF00, 0};  // The ticks wrap soon.
  std::unique_ptr<jGraphics> surface;
  std::shared_ptr<Keyboard> keyboard;
  Texts actions;
  std::function<void()> onClick;
};

// Two keyboards of letters and one of digits over a list of rows that are 19 pixels high.
constexpr char16_t kTypingSkin[] =
    uR"(
<Keyboard name='en1' type='Qwerty' lang='en' layout='keys'><items>
  <item key='k1' name='a' type='search'/><item key='k2' name='b' type='search'/><item key='k3' name='lnr' type='search'/>
  <item key='key_backspace' name=''/><item key='key_showkeyboard' name='12'/><item name='x'/></items></Keyboard>
<Keyboard name='en2' type='Extra' lang='en' layout='keys' flags='0x1'/>
<Keyboard name='en3' type='Digits' lang='en' layout='digits' flags='0x2'><items><item key='k1' name='1'/></items></Keyboard>
<Keyboard name='en4' type='Panel' lang='en' layout='keys' flags='0x4'/>
<Keyboard name='sr1' type='Qwerty' lang='sr' layout='keys'><items><item key='k1' name='ж'/></items></Keyboard>
<layout name='keys_hor'><Keyboard name='keyboard'><HorizontalPanel>
  <ImageLabel name='k1' width='-1' invoke='k1'/><ImageLabel name='k2' width='-1' invoke='k2'/>
  <ImageLabel name='k3' width='-1' invoke='k3'/><ImageLabel name='key_backspace' width='-1' invoke='delete'/>
  <ImageLabel name='key_showkeyboard' width='-1' invoke='Digits'/></HorizontalPanel></Keyboard></layout>
<layout name='digits_hor'><Keyboard name='keyboard'><ImageLabel name='k1' invoke='k1'/></Keyboard></layout>
<layout name='find'><VerticalPanel>
  <VerticalPanel height='10'><EditBox name='editbox' type='text'/></VerticalPanel>
  <VerticalPanel height='10'><HorizontalPanel><ImageLabel name='next' width='-1' invoke='StdButtonNext'/>
    <ImageLabel name='SeacrhResNum' width='-1' type='text' text='@kbd_search_res_num_txt'/></HorizontalPanel></VerticalPanel>
  <VerticalPanel height='-1'><ScrollList name='list'/></VerticalPanel>
  <VerticalPanel name='KeyboardRoot' height='20'/></VerticalPanel></layout>
<layout name='other' ref='find'/>
<layout name='Hit_hor' height='19'><HorizontalPanel><ImageLabel name='largeText' width='-1' type='text'/>
  <ImageLabel name='smallText' width='-1' type='text'/><ImageLabel name='action' width='20'/></HorizontalPanel></layout>)";
