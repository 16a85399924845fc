// Receives events about the charts. A listener must unsubscribe before it is destroyed. It may open and close charts,
// but must not rescan.
#pragma once

class MapsDocumentListener {
public:
  virtual ~MapsDocumentListener() = default;

  virtual void OnAtlasLoaded() {}
  virtual void OnAtlasCleared() {}  // every chart was closed, and none is known for the moment
  virtual void OnFolderScanned() {}
  virtual void OnAtlasRebuilt() {}  // the charts have other places now
  virtual void OnChartOpened(int /*chart*/) {}
  virtual void OnChartClosed(int /*chart*/) {}
  virtual void OnChartsChanged() {}  // the caches were emptied for want of memory
};
