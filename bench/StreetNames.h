// Many names to search among: in a full-text database, which is the yardstick, and in an object set's file.
#pragma once

#include <sqlite3.h>
#include <cstdlib>

#include <algorithm>
#include <set>

#include "TrUtils/files/UtilFile.h"
#include "mapdata/ObjectSets.h"

inline std::u16string RandomWord(std::minstd_rand& random) {
  constexpr std::u16string_view kSyllables[] = {u"ma", u"ne", u"ro", u"sti", u"la", u"gra", u"du",
                                                u"vi", u"ko", u"lo", u"be",  u"ha", u"ter", u"nov",
                                                u"so", u"pe", u"ži", u"mi",  u"ta", u"rin"};
  std::u16string word;
  for (uint32_t i = 2 + random() % 3; i > 0; --i) {
    // Some are much more common than others, as in any language.
    const uint32_t pick = random() % 400;
    word += kSyllables[pick * pick / 8000];
  }
  word[0] = WcharToUpper(word[0]);
  return word;
}

inline std::vector<std::u16string> StreetNames(size_t count) {
  constexpr std::u16string_view kKinds[] = {u" Street", u" Road", u" Lane", u" Square"};
  std::minstd_rand random(3);
  std::set<std::u16string> names;
  while (names.size() < count) {
    std::u16string name = RandomWord(random);
    if (random() % 2) name += u" " + RandomWord(random);
    names.insert(name.append(kKinds[random() % 4]));
  }
  std::vector<std::u16string> shuffled(names.begin(), names.end());
  std::ranges::shuffle(shuffled, random);
  return shuffled;
}

class Database {
public:
  // The query's one parameter is the prefix.
  Database(const std::vector<std::u16string>& names, const char* query) {
    sqlite3_open(":memory:", &database_);
    Run("create virtual table streets using fts5(name, prefix='1 2 3'); begin");
    sqlite3_stmt* insert = Prepare("insert into streets values (?)");
    for (const std::u16string& name : names) {
      const std::string text = WcsToMb(name);
      sqlite3_bind_text(insert, 1, text.data(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
      sqlite3_step(insert);
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    Run("commit; insert into streets(streets) values ('optimize')");
    query_ = Prepare(query);
  }
  ~Database() {
    sqlite3_finalize(query_);
    sqlite3_close(database_);
  }
  Database(const Database&) = delete;
  Database& operator=(const Database&) = delete;

  size_t Find(std::u16string_view prefix) {
    const std::string text = "\"" + WcsToMb(prefix) + "\" *";
    sqlite3_bind_text(query_, 1, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
    size_t count = 0;
    while (sqlite3_step(query_) == SQLITE_ROW) count += sqlite3_column_type(query_, 0) != SQLITE_NULL;
    sqlite3_reset(query_);
    return count;
  }

private:
  void Run(const char* statement) { sqlite3_exec(database_, statement, nullptr, nullptr, nullptr); }
  sqlite3_stmt* Prepare(const char* statement) {
    sqlite3_stmt* prepared = nullptr;
    sqlite3_prepare_v2(database_, statement, -1, &prepared, nullptr);
    return prepared;
  }

  sqlite3* database_ = nullptr;
  sqlite3_stmt* query_ = nullptr;
};

// The set as a chart has it: in a file.
inline MapObjectSet OpenFile(ObjectSetWriter& writer) {
  constexpr std::u16string_view kPath = u"\\objects";
  UtilFile file{std::u16string(kPath)};
  const std::vector<uint8_t> bytes = writer.Finish();
  file.OpenWrite();
  file.Write(bytes.data(), bytes.size());
  if (!file.Close()) std::abort();
  auto stream = std::make_unique<jFileStream>();
  stream->Open(kPath);
  MapObjectSet set;
  set.Open(std::move(stream), kCpUtf8);
  return set;
}
