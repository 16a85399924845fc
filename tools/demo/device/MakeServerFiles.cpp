#include "device/MakeServerFiles.h"

#include <cstring>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/CodePage.h"
#include "charts/Charts.h"
#include "country/Random.h"
#include "device/MakeCommunityFiles.h"
#include "packer/ZipWriter.h"

namespace {

constexpr std::u16string_view kFolder = u"\\Server\\";

std::u16string ServerPath(std::u16string_view name) { return std::u16string(kFolder).append(name); }

bool WriteText(const std::u16string& path, const std::string& text) {
  return WriteWholeFile(path, text.data(), text.size());
}

// Returns the jams of a rush hour: major roads are slow towards the town, some of them nearly stand still, and the way
// out is free. The speed varies only a little along one street.
std::string RushHour(const demo::Region& region) {
  constexpr int kMinutes = 60;
  const demo::Town& town = region.MainTown();
  std::string lines;
  for (size_t i = 0; i < region.roads.size(); ++i) {
    const demo::Road& road = region.roads[i];
    const double fromStart = Distance(road.points.front(), town.centre),
                 fromEnd = Distance(road.points.back(), town.centre);
    if (road.grade > demo::LineKind::kSecondaryRoad || std::min(fromStart, fromEnd) > 1.2 * town.radius) continue;
    demo::Random street(road.street), piece(i);
    const double inwardShare = street.OneIn(3) ? 0.12 : street.Between(0.35, 0.8);
    // On the ring road, one of the two directions is slow.
    const demo::Vec way = road.points.back() - road.points.front(), out = road.points.front() - town.centre;
    const bool isRing = std::abs(fromEnd - fromStart) < Length(way) / 2;
    const bool isSlowAlong = isRing ? way.x * out.y > way.y * out.x : fromEnd < fromStart;
    for (const int direction : {1, -1}) {
      if (direction < 0 && road.isOneWay) continue;
      const bool leadsIn = isSlowAlong == (direction > 0);
      const auto speed = static_cast<int>(road.speedKmh * (leadsIn ? inwardShare * piece.Between(0.85, 1.15) : 1));
      lines += std::to_string(direction * static_cast<int>(i + 1)) + " 0 " + std::to_string(kMinutes) + " " +
               std::to_string(std::max(speed, 3)) + "\n";
    }
  }
  return lines;
}

std::string VoiceDescription(const std::string& name) {
  const std::u16string text = u"\uFEFF" + MbToWcs("Id=en_" + name + "\r\nName=" + name + "\r\nFolder=en\\" + name +
                                                  "\r\nData=0\r\nPackageType=1\r\nVersion=1\r\n");
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

// Writes a voice package of the English prompts at a lower sample rate, which sounds deeper.
bool WriteDeepVoice(const std::u16string& path) {
  constexpr size_t kRates = 24;  // This is the offset of the sample rate and the byte rate in a wave file.
  const std::u16string folder = VoicePath(u"en\\default\\");
  std::vector<ZipMember> members = {{"pkg.ini", VoiceDescription("deep")}};
  for (const FileRecord& file : ListFiles(folder, u"*.wav")) {
    std::vector<uint8_t> wave;
    uint32_t rates[2];
    if (!ReadWholeFile(folder + file.name, wave) || wave.size() < kRates + sizeof rates) return false;
    std::memcpy(rates, &wave[kRates], sizeof rates);
    for (uint32_t& rate : rates) rate = rate / 25 * 21;
    std::memcpy(&wave[kRates], rates, sizeof rates);
    members.push_back({WcsToMb(file.name), {wave.begin(), wave.end()}});
  }
  // Once a voice package is installed, the program offers only voices with a pkg.ini, so the default voice needs one.
  return WriteZip(path, members) && WriteText(folder + u"pkg.ini", VoiceDescription("default"));
}

// Returns a line of the catalogue. The program shows only an item's title, so the title tells the size, too.
std::string CatalogLine(const std::string& numbers, const std::string& title, const std::string& file) {
  constexpr uint64_t kMegabyte = 1000000;
  FileRecord record;
  GetFileRecord(ServerPath(MbToWcs(file)), record);
  const std::string size = std::to_string(std::max<uint64_t>(1, (record.size + kMegabyte / 2) / kMegabyte));
  return numbers + '|' + title + ", " + size + " MB|" + file + '\n';
}

// The server's new files have the editions of the old ones, so the program would join the half of one to the rest of the
// other.
void DeleteUnfinishedDownloads() {
  for (const std::u16string& folder : {MapsPath(), GetProgramDir()}) {
    for (const FileRecord& file : ListFiles(folder, u"*.upl")) platform::DeleteFile(WithSeparator(folder) + file.name);
  }
}

}  // namespace

bool WriteServerFiles() {
  DeleteUnfinishedDownloads();
  MakeDirTree(kFolder);
  demo::Country country = demo::MakeCountry({});
  demo::AddSecondRegion(country);
  // The newer chart is not the capital's, or every first route would begin with the question whether to download it.
  demo::Region& south = country.regions[1];
  south.edition = 1;
  return WriteText(ServerPath(u"1.jams"), RushHour(country.regions[0])) &&
         demo::WriteRegionChart(country, south, 2, ServerPath(u"South.trmap"), kSheetFormatB) &&
         WriteDeepVoice(ServerPath(u"deep.pkg")) && WriteCommunityFiles(country, ServerPath(u"")) &&
         WriteText(ServerPath(u"catalog.txt"), CatalogLine("4|2|1|1", WcsToMb(south.title), "South.trmap") +
                                                   CatalogLine("3|0|1|0", "A deep English voice", "deep.pkg"));
}
