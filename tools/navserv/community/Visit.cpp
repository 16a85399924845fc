#include "navserv/community/Visit.h"

#include <fstream>

#include "TrUtils/NumCast.h"
#include "TrUtils/files/FieldLines.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"

namespace navserv {

Row::Row(std::string_view line) {
  for (const std::string_view field : SplitFields(line)) fields_.emplace_back(field);
}

std::u16string Row::Text(size_t column) const { return column < Size() ? MbToWcs(fields_[column]) : u""; }
double Row::Number(size_t column) const { return column < Size() ? NumberOf(fields_[column]).value_or(0) : 0; }
int32_t Row::Int(size_t column) const { return SaturateCast<int32_t>(Number(column)); }

std::vector<Row> ReadTable(const std::filesystem::path& path) {
  std::vector<Row> rows;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    if (!line.empty() && line[0] != '#') rows.emplace_back(line);
  }
  return rows;
}

void AppendRow(const std::filesystem::path& path, std::initializer_list<std::u16string> fields) {
  std::u16string line;
  for (const std::u16string& field : fields) line += CleanField(field, u"|") + u'|';
  line.back() = u'\n';
  std::ofstream(path, std::ios::app) << WcsToMb(line);
}

}  // namespace navserv
