#include "navserv/Service.h"

#include <fstream>

namespace navserv {

Services AllServices(const std::filesystem::path& folder) {
  Services services;
  AddDownloadServices(services, folder);
  AddTrafficServices(services, folder);
  AddCommunityServices(services, folder);
  return services;
}

std::optional<Bytes> ReadFile(const std::filesystem::path& path) {
  std::error_code missing;
  const auto size = std::filesystem::file_size(path, missing);
  if (missing) return std::nullopt;
  Bytes bytes(size);
  if (!std::ifstream(path, std::ios::binary).read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes))) return {};
  return bytes;
}

}  // namespace navserv
