// Operations that skins and screens may call, but that have no effect on this device, by design.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrDialog;
class jBitmap;

class NoEffectOps {
public:
  virtual ~NoEffectOps() = default;

  virtual jBitmap* GetJunctionSource() { return nullptr; }  // the picture of the junction ahead
  virtual void ShowWebView(bool, const MapRect& /*pixels*/) {}
  virtual void OpenWebPage(std::u16string_view /*address*/) {}
  virtual void SetWebPageText(std::u16string_view) {}
  virtual bool IsInputEngineAvailable() const { return false; }  // for the keyboards that need one
  virtual int GetInetState() const { return 0; }                 // 1 to 6 draw an image
  virtual int GetSatellitesGp() const { return 0; }
  virtual int GetSatellitesGl() const { return 0; }
  virtual bool GetScaleColorFlag() const { return false; }  // the scale bar's first colour
  virtual void Overview() {}
  virtual void StepBack() {}
  virtual void Forward() {}
  virtual void Backward() {}
  virtual void SlideShow() {}
  virtual void Alarm() {}
  virtual void AppExchange() {}
  virtual void ZoomInSimple() {}
  virtual void ZoomOutSimple() {}
  virtual void ZoomSpeedIn() {}
  virtual void ZoomSpeedOut() {}
  virtual void InvokeNavPanelSbr() {}
  virtual bool EditRoute(TrDialog* /*owner*/) { return false; }
  virtual void PlaybackTrack(TrDialog* /*owner*/) {}
  virtual bool ShowMonitoringMenu(TrDialog* /*owner*/) { return false; }
  virtual bool IsAutoIncline() const { return false; }
  virtual void SetAutoIncline(bool) {}
  virtual double GetScale() const { return 10000; }
  virtual int GetBanLayers() const { return 0; }  // bits: 1 one-way streets, 2 forbidden turns
  virtual void SetBanLayers(int) {}
  virtual bool Get2D3D() const { return false; }
  virtual void Set2D3D(bool) {}
  virtual double GetPerspAngle() const { return 76; }
  virtual void SetPerspAngle(double /*degrees*/) {}
  virtual bool IsPhotoJunctions() const { return false; }
  virtual void SetPhotoJunctions(bool) {}
  virtual bool IsRouteSchema() const { return false; }
  virtual void SetRouteSchema(bool) {}
  virtual int GetPanelView() const { return 1; }  // from 1
  virtual void SetPanelView(int) {}
  virtual bool IsShowSpeed() const { return true; }
  virtual void SetShowSpeed(bool) {}
  virtual bool IsParking() const { return false; }
  virtual void SetParking(bool) {}
  virtual bool IsNoChangeTitle() const { return false; }
  virtual void SetNoChangeTitle(bool) {}
  virtual void SetDPoiCategoryPoints(int /*category*/, std::span<const GeoPoint>) {}
  virtual void ClearMapNotes() {}
  virtual void AddMapNote(int /*id*/, GeoPoint, std::u16string_view /*text*/) {}
  virtual void ShowTextNotice(std::u16string_view) {}
  virtual void ShowPopup(int) {}
  virtual void AskUploadMaps() {}
};
