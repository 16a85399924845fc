#include "navi/NaviOnlineLayers.h"

#include "TrUtils/files/Paths.h"

NaviOnlineLayers::NaviOnlineLayers(TrResCatalog* catalog)
    : reports_(catalog), texts_(catalog), ads_(catalog, ProgramPath(u"AdvPoiCache")), friends_(catalog) {}

void NaviOnlineLayers::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                            TrDeclutterGrid& grid) {
  reports_.Draw(device, params, camera, grid);
  texts_.Draw(device, params, camera, grid);
  ads_.Draw(device, params, camera, grid);
  friends_.Draw(device, params, camera, grid);
}
