#include "netsvc/Servers.h"

#include <charconv>
#include <sstream>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Strings.h"
#include "platform/Text.h"

using platform::Trimmed;

namespace {

std::optional<AddressRecord> ParseAddress(std::string_view text, uint32_t port) {
  if (const size_t colon = text.find(':'); colon != text.npos) {
    const char* end = text.data() + text.size();
    const auto [used, error] = std::from_chars(text.data() + colon + 1, end, port);
    if (error != std::errc() || used != end) return std::nullopt;
    text = text.substr(0, colon);
  }
  if (text.empty()) return std::nullopt;
  return AddressRecord{std::string(text), port};
}

}  // namespace

std::vector<AddressRecord> ServerAddresses(std::string_view role, uint32_t usualPort) {
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(ProgramPath(u"servers.ini"), bytes)) return {};
  std::vector<AddressRecord> addresses;
  std::istringstream lines(std::string(bytes.begin(), bytes.end()));
  for (std::string line; std::getline(lines, line);) {
    const size_t equals = line.find('=');
    if (equals == line.npos || StrICmp(Trimmed(std::string_view(line).substr(0, equals)), role) != 0) continue;
    std::istringstream list(line.substr(equals + 1));
    for (std::string item; std::getline(list, item, ',');) {
      if (const auto address = ParseAddress(Trimmed(item), usualPort)) addresses.push_back(*address);
    }
  }
  return addresses;
}
