// Serves jams and road updates to the program, and takes the passages that it uploads.
#include <lzf.h>

#include <fstream>
#include <mutex>
#include <sstream>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/wire/Crc.h"
#include "navserv/JamPacketWriter.h"
#include "navserv/Service.h"

namespace navserv {
namespace {

namespace fs = std::filesystem;

// The client sends one such request for each of its charts.
struct Wish {
  enum : uint32_t { kJams = 1, kUpdates = 2 };
  uint32_t index = 0;
  uint32_t mapId = 0;
  uint32_t flags = 0;
  uint32_t updateVersion = 0;
};

constexpr uint8_t kYardSpeedKmh = 10;  // The routers read the first byte of a chunk as the speed in yards.

enum Type : uint32_t { kJams, kUpdate };
enum Variant : uint32_t { kSnapshot, kRecords };

std::vector<Wish> ReadWishes(const Bytes& block) {
  MemoryReader list(block.data(), block.size());
  std::vector<Wish> wishes;
  for (uint32_t index = 0, count = list.Get<uint32_t>(); index < count; ++index) {
    Wish wish{.index = index, .mapId = list.Get<uint32_t>()};
    list.Get<std::array<uint32_t, 3>>();  // This skips the chart's versions, its stamp and a zero.
    list.ReadValue(wish.flags);
    if (wish.flags & Wish::kJams) list.Get<uint32_t>();
    if (wish.flags & Wish::kUpdates) list.ReadValue(wish.updateVersion);
    if (!list.Good()) throw Hangup();
    wishes.push_back(wish);
  }
  return wishes;
}

// Compresses the data. The result is empty when compression gains nothing.
Bytes Packed(const Bytes& data) {
  Bytes packed(data.size());
  const auto size = static_cast<unsigned>(data.size());
  packed.resize(size < 2 ? 0 : lzf_compress(data.data(), size, packed.data(), size - 1));
  return packed;
}

// The server never sends differences. It says so with a base version that equals the version.
void WriteChunk(Connection& client, const Wish& wish, Type type, uint32_t version, Variant variant, const Bytes& data) {
  const Bytes packed = type == kJams ? Packed(data) : Bytes();
  const Bytes& payload = packed.empty() ? data : packed;
  MemoryByteStream chunk;
  chunk.WriteValue(kYardSpeedKmh);
  for (const uint32_t word : {wish.index, wish.mapId, uint32_t{type}, version, version}) chunk.WriteValue(word);
  chunk.WriteValue(OleNow());
  chunk.WriteValue(variant);
  chunk.WriteValue(static_cast<uint32_t>(packed.empty() ? 0 : data.size()));
  chunk.Write(payload.data(), payload.size());
  client.WriteBlock(chunk.Bytes());
}

Bytes PacketOf(const Bytes& list) {
  std::vector<Jam> jams;
  std::istringstream lines(std::string(list.begin(), list.end()));
  for (std::string line; std::getline(lines, line);) {
    Jam jam;
    if (std::istringstream(line) >> jam.way >> jam.nextWay >> jam.minutes >> jam.speedKmh) jams.push_back(jam);
  }
  return WriteJamPacket(jams);
}

void ServeChart(Connection& client, const Wish& wish, const fs::path& folder) {
  const auto read = [&](const char* extension) { return ReadFile(folder / (std::to_string(wish.mapId) + extension)); };
  const auto writeJams = [&](Variant variant, const Bytes& data) {
    WriteChunk(client, wish, kJams, Crc32(data.data(), data.size()) | 1, variant, data);
  };
  if (const auto update = read(".upd"); update && (wish.flags & Wish::kUpdates)) {
    const uint32_t number = MemoryReader(update->data(), update->size()).Get<std::array<uint32_t, 3>>()[2];
    if (number != wish.updateVersion) WriteChunk(client, wish, kUpdate, number, kSnapshot, *update);
  }
  if (!(wish.flags & Wish::kJams)) return;
  if (const auto snapshot = read(".snapshot")) return writeJams(kSnapshot, *snapshot);
  if (const auto list = read(".jams")) writeJams(kRecords, PacketOf(*list));
}

void ServeJams(Connection& client, const fs::path& folder) {
  client.ReadRequest();
  const std::vector<Wish> wishes = ReadWishes(client.ReadBlock());
  client.Accept();
  for (const Wish& wish : wishes) ServeChart(client, wish, folder);
  client.WriteWord(0);
}

// Appends a line for each passage: the map id, the way, and the times at which the car entered and left it.
void TakePassages(Connection& client, const fs::path& folder) {
  client.ReadRequest();
  const Bytes block = client.ReadBlock();
  MemoryReader records(block.data(), block.size());
  std::ostringstream lines;
  for (uint32_t left = records.Get<uint32_t>(); left > 0; --left) {
    lines << records.Get<uint32_t>() << ' ';
    records.Get<uint16_t>();
    lines << records.Get<int32_t>() << ' ' << records.Get<uint32_t>() << ' ' << records.Get<uint32_t>() << '\n';
    records.Get<std::array<uint8_t, 8>>();
    if (!records.Good()) return;
  }
  static std::mutex mutex;
  std::lock_guard lock(mutex);
  std::ofstream(folder / "passages.txt", std::ios::app) << lines.str();
}

}  // namespace

void AddTrafficServices(Services& services, const fs::path& folder) {
  services.push_back({"jams", "VM08", [folder](Connection& client) { ServeJams(client, folder); }});
  services.push_back({"passages", "TA09", [folder](Connection& client) { TakePassages(client, folder); }});
}

}  // namespace navserv
