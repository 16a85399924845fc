#include "MakeCharts.h"

#include <string>

#include "TrUtils/Paths.h"
#include "charts/Charts.h"
#include "charts/OwnPlaces.h"

bool WriteCharts() {
  const demo::Country country = demo::MakeCountry({});
  const std::string regions[] = {"West.trmap"};
  return demo::WriteRegionChart(country, country.regions[0], 1, MapsPath(u"West.trmap")) &&
         demo::WriteCountryChart(country, regions, MapsPath(u"Country.trmap")) &&
         demo::WriteGeneralMap(country, MapsPath(u"Ocean.trmap")) &&
         demo::WriteOwnPlaces(country, MapsPath(u"Poi.bkm"));
}
