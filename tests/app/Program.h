// The program as far as its settings need it: application, catalogue with dictionaries, map view. Another one on the same
// device is the next start.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "TrUtils/files/IniStore.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "app/Application.h"
#include "core/CoreScope.h"
#include "gpsrx/TrackLog.h"
#include "navi/TrNaviView.h"
#include "style/TrResCatalog.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

class SettingsDevice : public TempDevice {
public:
  SettingsDevice() {
    const auto dictionary = [](const char16_t* a, const char16_t* b) {
      std::u16string text = u"\uFEFF<d><objects>";
      for (const char16_t* category : {a, b}) {
        text += std::u16string(u"<category acron=\"") + category + u"\" flags=\"0b110001\"><obj acron=\"" +
                category[0] + u"\" code=\"1\" flags=\"0b0\"/></category>";
      }
      return Bytes(text + u"</objects></d>");
    };
    const std::u16string catalog =
        u"\uFEFF<r><dictionary Topic=\"GeneralPOI\" FileName=\"poi.xml\"/><dictionary Topic=\"TrafficSign\" "
        u"FileName=\"signs.xml\"/><dictionary Topic=\"Radars\" FileName=\"radars.xml\"/></r>";
    EXPECT_TRUE(WriteTestZip(Root() + "/Navi/Resources.rsr", {{"ResCatalog.xml", Bytes(catalog)},
                                                              {"poi.xml", dictionary(u"FOOD__", u"SIGHTS")},
                                                              {"signs.xml", dictionary(u"LIMITS", u"BANS__")},
                                                              {"radars.xml", dictionary(u"RADAR_", u"POSTS_")}}));
  }

  static std::string Bytes(std::u16string_view text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * 2};
  }
  void Write(std::u16string_view name, std::u16string_view text) const {
    EXPECT_TRUE(WriteWholeFile(ProgramPath(name), text.data(), text.size() * 2));
  }
  std::u16string Read(std::u16string_view name) const {
    std::vector<uint8_t> bytes;
    ReadWholeFile(ProgramPath(name), bytes);
    return {reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / 2};
  }
  // The line's value in settings.ini; "-" when there is none.
  std::u16string Saved(const std::u16string& key) const {
    const std::u16string text = u"\r\n" + Read(u"settings.ini");
    const size_t begin = text.find(u"\r\n" + key + u"=");
    if (begin == text.npos) return u"-";
    const size_t value = begin + key.size() + 3;
    return text.substr(value, text.find(u"\r\n", value) - value);
  }
};

class Program {
public:
  explicit Program(bool withMap = true) {
    EXPECT_TRUE(catalog_.Load(u"\\Navi\\Resources.rsr", u"\\Navi", u"\\Navi"));
    workSpace_.resCatalog = &catalog_;
    workSpace_.trackLog = &trackLog_;
    GetCoreContext().workSpace = &workSpace_;
    if (withMap) ShowMap();
  }

  void ShowMap() {
    EXPECT_TRUE(picture_.Init(workSpace_, 800, 480, 96 / 25.4));
    view_.emplace(workSpace_);
    view_->OnResize(picture_);
    GetCoreContext().view = &*view_;
  }
  TrNaviView& View() { return *view_; }

  // The setting as the user sees it.
  SettingsNode Look(std::u16string_view key) {
    SettingsList list;
    app.BuildSettingsTree(list, false);
    const SettingsNode* item = list.FindByKey(key);
    EXPECT_TRUE(item) << std::string(key.begin(), key.end());
    return item ? *item : SettingsNode();
  }
  // And sets it.
  void Apply(SettingsNode item) {
    item.changed = true;
    SettingsList list;
    list.Append(std::move(item));
    app.ApplySettingsItem(list, false);
  }
  void Choose(std::u16string_view key, int32_t position) {
    SettingsNode item = Look(key);
    item.SetSelection(position);
    Apply(item);
  }

private:
  CoreScope scope_;
  TrResCatalog catalog_;
  TrackLog trackLog_;
  WorkSpace workSpace_;
  MapOutputDevice picture_;
  std::optional<TrNaviView> view_;

public:
  TrApplication app;
};
