// Settings items: typed values with a key, in lists that the settings screens show and settings.ini keeps.
//
// One list holds all of the user's settings. Menus, choices and message screens are made of the same items: a list
// control picks an item's look by its kind. Core thread only.
//
// A list owns its items, an item owns its choices, and copies go all the way down. A reference to an item holds until
// its list changes: so fill in the choices of a group before the next item is added beside it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

class ByteStream;
struct SettingsNode;

// The numbers are also those of the skin's item templates.
enum class SettingsKind : uint8_t {
  kNone,
  kBoolean,        // bool
  kString,         // text, edited by the user
  kCheckList,      // its value is which of its choices are checked
  kRadioGroup,     // its value is the one choice that is checked
  kAction,         // text: the action that it stands for, or its image
  kInteger,        // int32_t
  kText,           // text, not shown in lists
  kDouble,         // double
  kCheckBox,       // how a check list shows a choice
  kRadioButton,    // how a radio group does
  kImageList,      // text: its image; and its choices
  kImageItem,      // how an image list shows a choice
  kAdvCheckList,   // int32_t: 0 none, 1 all, 2 some of its choices are checked
  kOption,         // bool: a choice of one of the groups above
  kAdvCheckList2,  // how a list with colours is shown
  kProgress,       // int32_t: percent; -1 failed, -2 nothing to show
};

using SettingsValue = std::variant<std::monostate, bool, int32_t, double, std::u16string>;

// The password never goes into a backup or a log, and is shown as asterisks.
constexpr std::u16string_view kPasswordKey = u"subset_password";

class SettingsList {
public:
  size_t Count() const;
  bool IsEmpty() const { return Count() == 0; }
  // For an index past the end it logs "VIn" and returns the last item, or a detached empty item when the list is empty.
  SettingsNode& At(size_t index);
  const SettingsNode& At(size_t index) const;
  // Returns the first item with this key, ignoring case, or null. It doesn't search inside groups.
  SettingsNode* FindByKey(std::u16string_view key);
  const SettingsNode* FindByKey(std::u16string_view key) const;

  SettingsNode* begin();
  SettingsNode* end();
  const SettingsNode* begin() const;
  const SettingsNode* end() const;

  SettingsNode& Append(SettingsNode item);
  // Inserts before the item at this index. For an index past the end it logs "VIn" and appends.
  SettingsNode& Insert(size_t index, SettingsNode item);
  void Clear();

  // Each appends an item of its kind. Unsaved items are shown and applied, but never stored or sent.
  SettingsNode& AddBool(std::u16string_view key, bool value, bool save);
  SettingsNode& AddString(std::u16string_view key, std::u16string_view value, bool save);
  SettingsNode& AddText(std::u16string_view key, std::u16string_view value, bool save);
  SettingsNode& AddInt(std::u16string_view key, int32_t value, bool save);
  SettingsNode& AddDouble(std::u16string_view key, double value, bool save);
  SettingsNode& AddProgress(std::u16string_view key, int32_t percent, bool save);
  SettingsNode& AddAction(std::u16string_view key, std::u16string_view value, bool save,
                          std::u16string_view layout = {}, std::u16string_view info = {});
  // These answer the new group's choices, to be filled with AddOption.
  SettingsList& AddGroup(std::u16string_view key, bool save);  // a check list
  SettingsList& AddList(std::u16string_view key, bool save);   // a radio group
  SettingsList& AddImageList(std::u16string_view key, std::u16string_view image, bool save,
                             std::u16string_view layout = {});
  SettingsList& AddAdvCheckList(std::u16string_view key, int32_t value, bool save);
  SettingsNode& AddOption(std::u16string_view key, bool checked, std::u16string_view info = {});

  // Writes the saved items to settings.ini. Returns true when the file is in place.
  [[nodiscard]] bool WriteIni() const;
  // Reads the saved items from a file in the program's folder. Items whose value changes get their changed flag and the
  // others lose it; items that the file lacks stay. Returns false, and changes nothing, when the file can't be read.
  bool ReadIni(std::u16string_view fileName);
  // Sets a saved item from its value's text form: what a backup holds.
  void SetValueByKey(std::u16string_view key, std::u16string_view text);
  // The backup: pairs of key and text up to the stream's end. It holds the saved items but for the password and the
  // list's last item. False when the stream failed; what came before is then written, or applied.
  bool WriteToStream(ByteStream& stream) const;
  bool ReadFromStream(ByteStream& stream);

private:
  SettingsNode& Add(SettingsKind kind, std::u16string_view key, SettingsValue value, bool save);

  std::vector<SettingsNode> items_;
};

struct SettingsNode {
  SettingsKind kind = SettingsKind::kNone;
  std::u16string key;     // in settings.ini, and the text key of what the screens show
  SettingsValue value;    // see SettingsKind
  std::u16string layout;  // the template that draws it; empty: its kind's own
  std::u16string info;    // the second line of an action or a choice; the image of an image list's choice
  uint32_t color = 0;     // an action's colour field; 0: none
  int32_t index = -1;     // for whoever made the list
  bool changed = false;   // to be applied
  bool save = true;
  SettingsList children;

  // These return the value as one type, or false, 0 or an empty text when it has another type.
  bool IsChecked() const { return Get<bool>(); }
  int32_t Int() const { return Get<int32_t>(); }
  double Double() const { return Get<double>(); }
  const std::u16string& Text() const;

  // Returns a bit for each checked choice among the first 32.
  uint32_t GetCheckedMask() const;
  void SetCheckedMask(uint32_t mask);
  // Returns the index of the first checked choice, or -1. Setting an index that no choice has leaves none checked.
  int32_t GetSelectedIndex() const;
  void SetSelection(int32_t index);
  // Returns the key of the selected choice, or null.
  const std::u16string* GetSelectedText() const;

private:
  template <class T>
  T Get() const {
    const T* held = std::get_if<T>(&value);
    return held ? *held : T{};
  }
};
