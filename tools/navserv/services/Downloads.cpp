// Serves the catalog of downloads and its items.
#include <fstream>
#include <sstream>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/text/CodePage.h"
#include "navserv/Service.h"

namespace navserv {
namespace {

namespace fs = std::filesystem;

constexpr uint32_t kMaps = 4;
constexpr uint16_t kNoSuchItem = 10;

struct Item {
  uint32_t number = 0;  // This is the item's line in the list, counted from 1.
  uint32_t kind = 0;
  uint32_t mapId = 0;
  uint32_t version = 0;
  uint32_t subversion = 0;
  std::string title;
  std::string file;
};

std::vector<Item> ReadList(const fs::path& folder) {
  std::vector<Item> items;
  std::ifstream list(folder / "catalog.txt");
  uint32_t number = 0;
  for (std::string line; std::getline(list, line);) {
    std::istringstream fields(line);
    Item item;
    item.number = ++number;
    char bar = 0;
    fields >> item.kind >> bar >> item.mapId >> bar >> item.version >> bar >> item.subversion >> bar;
    if (std::getline(fields, item.title, '|') && std::getline(fields, item.file)) items.push_back(item);
  }
  return items;
}

void WriteItem(ByteStream& out, const Item& item, uint32_t fileSize) {
  for (const uint32_t word : {item.kind, 0u, item.mapId, item.number, item.number}) out.WriteValue(word);
  for (const std::string& text : {std::string(), item.title, item.file}) out.WriteText(MbToWcs(text));
  for (const uint32_t word : {fileSize, item.version, item.subversion}) out.WriteValue(word);
  // Two doubles, two words, four flags and two texts that no client looks at.
  out.WriteValue(std::array<uint8_t, 2 * 8 + 2 * 4 + 4 + 2 * 4>{});
}

void ServeCatalog(Connection& client, const fs::path& folder) {
  const uint32_t kind = client.ReadRequest().parameterA & 0xFFFF;
  std::vector<Item> items = ReadList(folder);
  // The program's only command asks for maps, so packages are offered along with them.
  std::erase_if(items, [&](const Item& item) { return item.kind != kind && kind != kMaps; });

  MemoryByteStream catalog;
  catalog.Write("TrRD", 4);
  catalog.WriteValue(uint16_t{0});
  catalog.WriteValue(static_cast<uint32_t>(items.size()));
  for (const Item& item : items) {
    std::error_code missing;
    const uintmax_t size = fs::file_size(folder / item.file, missing);
    WriteItem(catalog, item, missing ? 0 : static_cast<uint32_t>(size));
  }
  client.Accept();
  client.WriteBlock(catalog.Bytes());
}

void ServeItem(Connection& client, const fs::path& folder) {
  const uint32_t number = client.ReadRequest().parameterA;
  const std::vector<Item> items = ReadList(folder);
  const auto item = std::ranges::find(items, number, &Item::number);
  const std::optional<Bytes> file = item != items.end() ? ReadFile(folder / item->file) : std::nullopt;
  if (!file) client.Refuse(kNoSuchItem);
  client.Accept();

  const size_t blockSize = client.ReadWord();
  const size_t offset = client.ReadWord();
  if (blockSize == 0) return;
  client.WriteWord(static_cast<uint32_t>(file->size()));
  for (size_t at = offset; at < file->size(); at += blockSize) {
    client.WriteBlock(std::span(*file).subspan(at, std::min(blockSize, file->size() - at)));
  }
}

}  // namespace

void AddDownloadServices(Services& services, const fs::path& folder) {
  services.push_back({"catalog", "RSC1", [folder](Connection& client) { ServeCatalog(client, folder); }});
  services.push_back({"items", "RSU2", [folder](Connection& client) { ServeItem(client, folder); }});
}

}  // namespace navserv
