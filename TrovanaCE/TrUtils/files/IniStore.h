// The program's settings: lines key=value in settings.ini, kept in memory as a sorted map of texts.
//
// For the core thread alone. Reads answer the default for a key that isn't there. Writes only mark the store; Save puts
// the whole file in place in one step.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"
#include "TrUtils/files/UserFile.h"

class IniStore {
public:
  static IniStore& Instance();

  // Binds the store to a file of the program's folder and loads it. When that fails the entries stay: so the defaults,
  // loaded first, become the new settings.ini with the next save. A file that is bound already isn't read again; the
  // answer is then whether anything was ever loaded.
  bool Open(std::u16string_view fileName);
  // Returns false, and changes nothing, when the file is missing, empty or malformed.
  bool Load();
  // True when nothing had to be saved or the file is in place.
  [[nodiscard]] bool Save();
  // True when the entries came from the bound file. When that couldn't be read, they are still those of the previous
  // file.
  bool HoldsFile() const { return holdsFile_; }

  // Numbers are read as by C's "%i": 0x10 is 16, 010 is 8, and any other text is 0.
  int64_t GetInt(std::u16string_view key, int64_t fallback) const;
  bool GetBool(std::u16string_view key, bool fallback) const;
  std::u16string GetString(std::u16string_view key, std::u16string_view fallback) const;
  // The value is stored in whole millionths.
  double GetMicroDeg(std::u16string_view key, double fallback) const;
  // A point is stored under two keys that end in "_lat" and "_lon". A fallback is cut to whole millionths too.
  GeoPoint GetPoint(const std::u16string& key, GeoPoint fallback) const;

  void SetInt(std::u16string_view key, int64_t value);
  void SetBool(std::u16string_view key, bool value) { SetInt(key, value); }
  // CR and NUL would end the line or the file, and become blanks.
  void SetString(std::u16string_view key, std::u16string_view value);
  // An unset value (DBL_MAX) removes its key.
  void SetMicroDeg(std::u16string_view key, double value);
  void SetPoint(const std::u16string& key, GeoPoint value);

private:
  using Entries = std::map<std::u16string, std::u16string, std::less<>>;
  static bool Parse(std::u16string_view text, Entries& out);
  const std::u16string* Find(std::u16string_view key) const;

  Entries entries_;
  std::u16string path_;
  bool dirty_ = false;
  bool loaded_ = false;                       // Some file has been loaded.
  bool holdsFile_ = false;                    // The entries were loaded from the bound file or saved to it.
  std::map<std::u16string, UserFile> files_;  // by their paths
};

// These shortcuts work on the program's one store.
inline bool IniOpen(std::u16string_view fileName) { return IniStore::Instance().Open(fileName); }
[[nodiscard]] inline bool IniSave() { return IniStore::Instance().Save(); }
inline int64_t IniGetInt(std::u16string_view key, int64_t fallback) {
  return IniStore::Instance().GetInt(key, fallback);
}
inline bool IniGetBool(std::u16string_view key, bool fallback) { return IniStore::Instance().GetBool(key, fallback); }
inline double IniGetMicroDeg(std::u16string_view key, double fallback) {
  return IniStore::Instance().GetMicroDeg(key, fallback);
}
inline std::u16string IniGetString(std::u16string_view key, std::u16string_view fallback) {
  return IniStore::Instance().GetString(key, fallback);
}
inline GeoPoint IniGetPoint(const std::u16string& key, GeoPoint fallback) {
  return IniStore::Instance().GetPoint(key, fallback);
}
inline void IniSetInt(std::u16string_view key, int64_t value) { IniStore::Instance().SetInt(key, value); }
inline void IniSetBool(std::u16string_view key, bool value) { IniStore::Instance().SetBool(key, value); }
inline void IniSetMicroDeg(std::u16string_view key, double value) { IniStore::Instance().SetMicroDeg(key, value); }
inline void IniSetString(std::u16string_view key, std::u16string_view value) {
  IniStore::Instance().SetString(key, value);
}
inline void IniSetPoint(const std::u16string& key, GeoPoint value) { IniStore::Instance().SetPoint(key, value); }
