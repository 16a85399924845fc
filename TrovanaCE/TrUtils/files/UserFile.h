// A file that holds what the user made: the one door through which it is read and saved.
//
// A file that can't be read isn't a missing one. A bad sector, too many open files or one damaged line may keep its
// reader from some of it, or from all, and the next save would then cost the user the rest. So whatever stands on the
// disk and wasn't taken in whole is kept under another name before it is replaced, and the error log says so. These
// files are readable by their owner alone.
//
// Its owner keeps one of these for as long as it holds the content. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class UserFile {
public:
  // Both read the whole file. They fail when there is none, or when it can't be read. Even if a later attempt succeeds, the
  // file is then kept before the next save: by that time the program may work with other values.
  bool Load(std::u16string_view path, std::vector<uint8_t>& bytes);
  std::optional<std::string> LoadText(std::u16string_view path);

  // The reader calls this when it couldn't use what it loaded.
  void Refuse();
  // The reader of a text tells here how many lines it couldn't use, or nothing when it refused the whole text. False then.
  bool Take(std::optional<uint32_t> lostLines);

  // Puts the new content in place in one step, and returns when no power cut can take it away. When it returns false, the old
  // file is still there.
  [[nodiscard]] bool Save(std::u16string_view path, const void* data, size_t size);
  // Removes the file when it holds nothing but what was loaded or saved.
  void Delete(std::u16string_view path);

private:
  bool KeepOld(std::u16string_view path);

  std::u16string path_;
  bool isKnown_ = false;    // All that the file holds was loaded, was saved or is kept under another name.
  bool wasUnread_ = false;  // An attempt to load it has failed since the last save.
};
