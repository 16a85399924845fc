// Owns the work space and the services in it.
//
// Core thread only. Map views and drawing devices must be destroyed before it.
#pragma once

#include <memory>

#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/logs/HistoryLog.h"
#include "VmJCore/Graphics/ImageSet.h"
#include "VmJCore/Graphics/text/jFontSet.h"
#include "core/CoreContext.h"
#include "gpsrx/GpsState.h"
#include "gpsrx/TrackLog.h"
#include "guidance/voice/VoicePrompts.h"
#include "mapdata/packages/PackageManager.h"
#include "netsvc/SrvProtProcessManager.h"
#include "online/updates/MapUpdateClient.h"
#include "overlays/MarkersLayer.h"
#include "style/PoiTagIndex.h"
#include "style/TrResCatalog.h"

class Services {
public:
  Services();
  ~Services();
  Services(const Services&) = delete;
  Services& operator=(const Services&) = delete;

  // Loads the packages and the font from the program's folder. A screen of this size may have a language pack of its
  // own. When one of them can't be read, it reports the reason and returns false.
  bool Load(int screenWidth, int screenHeight);
  WorkSpace& GetWorkSpace() { return workSpace_; }

private:
  bool LoadLanguagePack(int screenWidth, int screenHeight);

  WorkSpace workSpace_;
  TrResCatalog resCatalog_;
  ZipArchive langPack_;
  ImageSet icons_;
  ImageSet textures_;
  std::unique_ptr<jFontSet> fonts_;
  PoiTagIndex poiTags_;
  GpsState gpsState_{&resCatalog_};
  TrackLog trackLog_;
  PackageManager packages_;
  VoicePrompts voicePrompts_;
  TrMarkersLayer history_{u"history"};
  HistoryLogger historyLogger_{true};
  SrvProtProcessManager processManager_{workSpace_.GetRootScheduler(), historyLogger_};
  MapUpdateClient mapUpdateClient_{processManager_};
};
