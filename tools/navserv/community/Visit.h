// Declares what the parts of the community server share: one client's exchange, and the text tables that they answer
// from.
#pragma once

#include <filesystem>

#include "TrUtils/wire/OnlinePacket.h"
#include "navserv/Connection.h"

namespace navserv {

// One exchange with a client: its login, its channel, and the messages of the reply.
struct Visit {
  std::u16string login;
  std::string channel;  // This is the role of the service, such as "moni".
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

// Skips empty lines and those that begin with '#'. A missing file has no rows.
std::vector<Row> ReadTable(const std::filesystem::path& path);
// Separators and line breaks in the fields become blanks.
void AppendRow(const std::filesystem::path& path, std::initializer_list<std::u16string> fields);

}  // namespace navserv
