#include "navi/follow/AutoScaleParams.h"

#include "style/TrResCatalog.h"

AutoScaleParams::AutoScaleParams(const TrResCatalog* catalog) {
  ParamXml file;
  const auto view = [source = catalog ? catalog : &file](std::u16string_view key, uint32_t byDefault, uint32_t minimum,
                                                         uint32_t maximum) {
    return source->ReadParamUInt(u"navi_view_params", key, byDefault, minimum, maximum);
  };
  shortDelayMs = 1000 * view(u"DelayToFollowCarShortSec", 3, 1, 10);
  normalDelayMs = 1000 * view(u"DelayToFollowCarSec", 10, 3, 30);
  longDelayMs = 1000 * view(u"DelayToFollowCarLongSec", 60, 10, 300);
  stepIntervalMs = view(u"MinProcIntervalMs", 50, 20, 500);
  scaleDrawRouteManeuver = view(u"ScaleDrawRouteManeuver", 50000, 100000, 500000);
  minShiftPixels = view(u"MinPixelsToShiftMap", 2, 1, 5);

  if (catalog) catalog->LoadParamXml(u"autoscale.xml", file);
  const auto read = [&file](std::u16string_view key, uint32_t byDefault, uint32_t minimum, uint32_t maximum) {
    return file.ReadParamUInt(u"auto_scale", key, byDefault, minimum, maximum);
  };
  zoomInRatio = file.ReadParamDouble(u"auto_scale", u"ThresholdZoomInCoeff", 0.7, 0.4, 2.2);
  zoomOutRatio = file.ReadParamDouble(u"auto_scale", u"ThresholdZoomOutCoeff", 1.5, 1.1, 2.0);
  maneuverShare = file.ReadParamDouble(u"auto_scale", u"ScreenManeuverPosCoeff", 0.8, 0.4, 0.9);
  minTurnDeg = read(u"ThresholdYawChangeDeg", 3, 1, 30);
  maxManeuverM = read(u"MaxDistManeuverMet", 700, 0, 3000);
  minScale = read(u"MinScale", 20000, 10000, 40000);
  maxScale = read(u"MaxScale", 300000, 100000, 500000);
  minSpeed = read(u"MinSpeedKmH", 30, 10, 50);
  maxSpeed = read(u"MaxSpeedKmH", 120, 80, 200);
  zoomInBelowSpeed = read(u"SpeedZoomInModeKmH", 30, 0, 50);
  zoomOutAboveSpeed = read(u"SpeedZoomOutModeKmH", 50, 0, 90);
  tiltedPitchDeg = read(u"Pitch3DDeg", 60, 30, 70);
  maxScaleDraw3dBuildings = read(u"MaxScaleDraw3dBuildings", 20000, 0, 50000);
  minScaleDraw3dBuildings = read(u"MinScaleDraw3dBuildings", 10000, 0, 50000);
  zoomMs = read(u"TimeCameraMoveZoomMs", 700, 0, 3000);
  tiltMs = read(u"TimeCameraMoveLeanMs", 1200, 0, 3000);
  turnMs = read(u"TimeCameraMoveCourseMs", 200, 0, 1000);
  turnMsPerDeg = read(u"TimeCameraMoveCourse1DegMs", 5, 0, 20);
  holdAfterManeuverMs = read(u"DelayAfterManuverMs", 3000, 0, 10000);
  closeManeuversM = read(u"MinDistManeuvScaleMet", 200, 0, 500);
  noTurnWithinM = read(u"MinDistManeuvYawMet", 70, 0, 200);

  tiltAboveSpeed = file.ReadParamUInt(u"scale_2D_3D", u"SpeedToSwitchOn3DKmh", 50, 20, 100);
  untiltAtSpeed = file.ReadParamUInt(u"scale_2D_3D", u"SpeedToSwitchOff3DKmh", 0, 0, 90);
  flattenAboveSpeed = file.ReadParamUInt(u"scale_3D_2D", u"SpeedToSwitchOn2DKmh", 50, 20, 100);
  unflattenBelowSpeed = file.ReadParamUInt(u"scale_3D_2D", u"SpeedToSwitchOff2DKmh", 0, 0, 90);
}
