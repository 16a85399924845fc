#include "device/MakeCharts.h"

#include <string>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "charts/Charts.h"
#include "charts/OwnPlaces.h"
#include "country/roads/Drive.h"

bool WriteCharts() {
  demo::Country country = demo::MakeCountry({});
  demo::AddSecondRegion(country);
  const demo::Country neighbour = demo::MakeNeighbour();
  const std::string regions[] = {"West.trmap", "South.trmap"};
  const std::string drive = demo::RecordDrive(country);
  if (!WriteWholeFile(ProgramPath(u"drive.nmea"), drive.data(), drive.size())) return false;
  const std::string standing = demo::RecordStanding(country);
  if (!WriteWholeFile(ProgramPath(u"standing.nmea"), standing.data(), standing.size())) return false;
  return demo::WriteRegionChart(country, country.regions[0], 1, MapsPath(u"West.trmap")) &&
         demo::WriteRegionChart(country, country.regions[1], 2, MapsPath(u"South.trmap"), kSheetFormatB) &&
         demo::WriteRegionChart(neighbour, neighbour.regions[0], 3, MapsPath(u"Vedranija.trmap")) &&
         demo::WriteCountryChart(country, regions, MapsPath(u"Country.trmap")) &&
         demo::WriteGeneralMap(country, MapsPath(u"Ocean.trmap")) &&
         demo::WriteOwnPlaces(country, MapsPath(u"Poi.bkm"));
}
