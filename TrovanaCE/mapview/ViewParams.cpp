#include "mapview/ViewParams.h"

#include "TrUtils/NumCast.h"
#include "style/TrResCatalog.h"

namespace {

ViewParams::Reach ReadReach(const ParamXml& catalog, std::u16string_view section, const ViewParams::Reach& byDefault,
                            const ViewParams::Reach& minimum, const ViewParams::Reach& maximum) {
  return {catalog.ReadParamDouble(section, u"ScreenPart", byDefault.screenPart, minimum.screenPart, maximum.screenPart),
          catalog.ReadParamDouble(section, u"HorizMeters", byDefault.metres, minimum.metres, maximum.metres)};
}

double ReadUnlimited(const ParamXml& catalog, std::u16string_view section, std::u16string_view key, double value) {
  catalog.GetParam(section, key, value);
  return value;
}

}  // namespace

ViewParams::ViewParams(const TrResCatalog& catalog)
    : zoomMs(catalog.ReadParamUInt(u"time_camera_move", u"CameraMoveZoomMs", 500, 0, 5000)),
      leanMs(catalog.ReadParamUInt(u"time_camera_move", u"CameraMoveLeanMs", 500, 0, 5000)),
      shiftMs(catalog.ReadParamUInt(u"time_camera_move", u"CameraMoveShiftMs", 200, 0, 1000)),
      northUpMs(catalog.ReadParamUInt(u"time_camera_move", u"CameraMoveLongZoomMs", 500, 50, 3000)),
      longZoomMinMs(catalog.ReadParamUInt(u"long_zoom", u"LongZoomMinTime", 50, 20, 150)),
      longZoomMaxMs(catalog.ReadParamUInt(u"long_zoom", u"LongZoomMaxTime", 300, 160, 500)),
      longZoomMinStep(catalog.ReadParamDouble(u"long_zoom", u"LongZoomMinScaleCoeff", 1.3, 0.5, 2)),
      longZoomMaxStep(catalog.ReadParamDouble(u"long_zoom", u"LongZoomMaxScaleCoeff", 2.5, 2.1, 5)),
      resolutionFactor(catalog.ReadParamDouble(u"projection", u"ResFactor", 6, 0.5, 20)),
      roadWidthGain(catalog.ReadParamDouble(u"view_roads_coeffs", u"WidthDirectionCoeff", 0.9, 0.5, 1.5)),
      textSize(catalog.ReadParamDouble(u"drawSizeCoeffs", u"texts", 1, 0.5, 2)),
      poiSize(catalog.ReadParamDouble(u"drawSizeCoeffs", u"poi", 1, 0.5, 2)),
      labelMargin(SaturateCast<int32_t>(ReadUnlimited(catalog, u"cluttering", u"Margin", 8))),
      smallScreen(catalog.ReadParamDouble(u"res_bmp", u"StepSize", 7, 2, 10)),
      coarseScreen(catalog.ReadParamDouble(u"res_bmp", u"StepResolution", 40, 10, 80)),
      slowDeviceMs(catalog.ReadParamUInt(u"drawTime", u"frame3DCritDrawTime", 180, 100, 500)),
      slowDeviceDepthScale(catalog.ReadParamDouble(u"drawTime", u"coeff3DCritDrawTime", 0.1, 0.01, 0.2)),
      horizonScreenHeights(ReadUnlimited(catalog, u"horizont3d", u"HorizScreenHeight", 3)),
      horizonMetres(ReadUnlimited(catalog, u"horizont3d", u"HorizMeters", 2000)),
      buildingMetres(catalog.ReadParamDouble(u"horizont3dHighObjs", u"HorizMeters", 1000, 200, 5000)),
      raisedBuildingMetres(catalog.ReadParamDouble(u"horizont3dHighObjs3D", u"HorizMeters", 700, 200, 10000)),
      lines(ReadReach(catalog, u"horizont3dLines", {0.8, 2000}, {0.3, 800}, {2, 5000})),
      route(ReadReach(catalog, u"horizont3dRoute", {0.95, 2000}, {0.3, 800}, {2, 10000})),
      texts(ReadReach(catalog, u"horizont3dTexts", {0.6, 1000}, {0.2, 500}, {0.95, 5000})),
      pois(ReadReach(catalog, u"horizontPois", {0.5, 400}, {0.2, 200}, {0.95, 1000})),
      jams(ReadReach(catalog, u"horizontJams", {0.3, 200}, {0.1, 100}, {0.7, 800})),
      minJamDepthScale(catalog.ReadParamDouble(u"horizontJams", u"MinYCoeff", 0.2, 0.05, 0.8)),
      dayTextBackground(catalog.ReadParamUInt(u"view_texts", u"DayTextColorBkg", 0xE0E0E0, 0, UINT32_MAX)),
      nightTextBackground(catalog.ReadParamUInt(u"view_texts", u"NightTextColorBkg", 0xA0A0A0, 0, UINT32_MAX)),
      nightLum(catalog.ReadParamDouble(u"colors", u"CoeffNightLum", 0.5, 0.2, 0.9)),
      nightSat(catalog.ReadParamDouble(u"colors", u"CoeffNightSat", 0.7, 0.2, 0.9)) {
  catalog.GetDayNightBackground(dayBackground, nightBackground);
}
