// The way to the program's shared objects. This header only names their types: whoever uses one includes its own.
//
// Everything starts as null and is filled in by the start-up, in LibMain, which also owns it. All of it is the core
// thread's, but for what says otherwise.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "core/EventQueue.h"
#include "core/Listeners.h"
#include "core/TaskScheduler.h"

class EventHandlers;
class FrameSink;
class GpsState;
class HistoryLogger;
class ImageSet;
class MapOutputDevice;
class MapUpdateClient;
class MapsDocument;
class ObjectLayers;
class PackageManager;
class PoiTagIndex;
class SrvProtProcessManager;
class TrMarkersLayer;
class TrNaviView;
class TrOnlineClient;
class TrResCatalog;
class TrWarnings;
class TrackLog;
class UserLayers;
class VoicePrompts;
class ZipArchive;
class cSplashScreen;
class jFontSet;
class jGraphics;

namespace platform {
class Window;
}

// A tick listener is called on every tick of the core. Views and animations use it.
class TickListener {
public:
  virtual ~TickListener() = default;
  virtual void OnTick(uint32_t tick) = 0;
};

// Gets each finished picture, to show it in the window.
class RepaintListener {
public:
  virtual ~RepaintListener() = default;
  virtual void OnRepaint(jGraphics& picture) = 0;
};

// The services that don't depend on a map view.
class WorkSpace {
public:
  WorkSpace();
  WorkSpace(const WorkSpace&) = delete;
  WorkSpace& operator=(const WorkSpace&) = delete;

  TrResCatalog* GetResCatalog() const { return resCatalog; }
  ZipArchive* GetLangPackArchive() const { return langPack; }
  ImageSet* GetIcons() const { return icons; }
  ImageSet* GetTextures() const { return textures; }
  jFontSet* GetFonts() const { return fonts; }
  GpsState* GetGpsState() const { return gpsState; }
  TrackLog* GetTrackLog() const { return trackLog; }
  PackageManager* GetPackages() const { return packages; }
  VoicePrompts* GetVoicePrompts() const { return voicePrompts; }
  TrWarnings* GetWarnings() const { return warnings; }
  PoiTagIndex* GetPoiTags() const { return poiTags; }
  TrMarkersLayer* GetHistoryLayer() const { return historyLayer; }
  HistoryLogger* GetHistoryLogger() const { return historyLogger; }
  SrvProtProcessManager* GetProcessManager() const { return processManager; }
  TrOnlineClient* GetOnlineClient() const { return onlineClient; }
  MapUpdateClient* GetMapUpdateClient() const { return mapUpdateClient; }
  TaskScheduler& GetRootScheduler() { return rootScheduler_; }

  // Free memory when the program started, in bytes.
  uint32_t GetStartPhysicalMemory() const { return startPhysical_; }
  uint32_t GetStartVirtualMemory() const { return startVirtual_; }

  // Runs one tick of the core: the due tasks first, then every listener.
  void TickAll();
  [[nodiscard]] Subscription AddTickListener(TickListener& listener) { return tickListeners_.Add(listener); }

  void RequestRepaint(jGraphics& picture);
  [[nodiscard]] Subscription AddRepaintListener(RepaintListener& listener) { return repaintListeners_.Add(listener); }

  // Takes the answers to another program's commands, if that program has asked for them.
  std::function<void(std::span<const uint8_t> records)> exchangeSink;

  // Set by the start-up.
  TrResCatalog* resCatalog = nullptr;
  ZipArchive* langPack = nullptr;
  ImageSet* icons = nullptr;
  ImageSet* textures = nullptr;
  jFontSet* fonts = nullptr;
  GpsState* gpsState = nullptr;
  TrackLog* trackLog = nullptr;
  PackageManager* packages = nullptr;
  VoicePrompts* voicePrompts = nullptr;
  TrWarnings* warnings = nullptr;
  PoiTagIndex* poiTags = nullptr;
  TrMarkersLayer* historyLayer = nullptr;
  HistoryLogger* historyLogger = nullptr;
  SrvProtProcessManager* processManager = nullptr;
  TrOnlineClient* onlineClient = nullptr;
  MapUpdateClient* mapUpdateClient = nullptr;

private:
  TaskScheduler rootScheduler_;
  uint32_t startPhysical_ = 0;
  uint32_t startVirtual_ = 0;
  Listeners<TickListener> tickListeners_;
  Listeners<RepaintListener> repaintListeners_;
};

// What CoreScope sets back when the core ends.
struct CoreState {
  WorkSpace* workSpace = nullptr;
  MapsDocument* maps = nullptr;
  ObjectLayers* objects = nullptr;   // places, signs and cameras: of the charts and the user's own
  UserLayers* ownObjects = nullptr;  // where the user changes theirs
  TrNaviView* view = nullptr;
  MapOutputDevice* bufferDevice = nullptr;  // the view draws into it, and the screen shows it
  MapOutputDevice* backDevice = nullptr;    // a copy of the last full picture of the map, which dialogs draw over
  cSplashScreen* splash = nullptr;          // while the program starts
  EventHandlers* handlers = nullptr;
  FrameSink* frameSink = nullptr;  // takes finished pictures to the window
  // Called in place of the pause that a loop makes when no event waits. Tests drive the program from here.
  std::function<void()> onIdle;

  platform::Window* window = nullptr;  // for pictures; the host's otherwise

  int32_t screenWidth = 0;  // what the devices above are made for
  int32_t screenHeight = 0;
  double pixelsPerMm = 96 / 25.4;  // the screen's, whatever the window's size
  std::string languageCode;        // "en" or "ru", from the command line

  uint32_t timerIntervalMs = 20;   // between ticks
  uint32_t memoryIndicatorMb = 0;  // the picture tells how much memory is free, and warns below so much; 0: never
};

struct CoreContext : CoreState {
  EventQueue events;                    // any thread
  std::atomic<bool> minimized = false;  // set by the host
  std::atomic<bool> quit = false;       // ends every loop; any thread reads it
};

CoreContext& GetCoreContext();

// Queues an event for the core. Any thread, from the start of the process on.
void AddSystemMessage(SystemMessage&& message);
void AddSystemMessage(SystemMessageId id, int32_t p1 = 0, int32_t p2 = 0, int32_t p3 = 0, int32_t p4 = 0);
