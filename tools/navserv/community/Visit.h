// What the parts of the community's server share: one client's visit, and the tables that they answer from.
#pragma once

#include <filesystem>

#include "TrUtils/OnlinePacket.h"
#include "navserv/Connection.h"

namespace navserv {

// One exchange: who has come, on which channel, and what they will be answered.
struct Visit {
  std::u16string login;
  std::string channel;  // its role, such as "moni"
  std::vector<Bytes> answers = {};

  void Answer(const OutgoingMessage& message) { answers.push_back(message.Encode()); }
};

// A line of a table: UTF-8 with '|' between the fields. A field that is missing is empty, or 0.
class Row {
public:
  explicit Row(std::string_view line);

  std::u16string Text(size_t column) const;
  double Number(size_t column) const;
  int32_t Int(size_t column) const;
  GeoPoint Point(size_t column) const { return {Number(column), Number(column + 1)}; }
  size_t Size() const { return fields_.size(); }

private:
  std::vector<std::string> fields_;
};

// Without empty lines and those that begin with '#'. A missing file has no rows.
std::vector<Row> ReadTable(const std::filesystem::path& path);
// Separators and line breaks in the fields become blanks.
void AppendRow(const std::filesystem::path& path, std::initializer_list<std::u16string> fields);

// A position inside packed records.
struct WirePoint {
  explicit WirePoint(GeoPoint point);

  int32_t lat;
  int32_t lon;
};

}  // namespace navserv
