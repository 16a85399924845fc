// The resource catalogue: what the map looks like and how the program is tuned, from the package Resources.rsr.
//
// ResCatalog.xml in it holds parameters (see ParamXml.h) and names the files of each topic, such as "TrMap" or
// "GeneralPOI": a presentation, how the objects look, and a dictionary, what they are. Both are loaded when somebody
// first asks and stay until the catalogue goes, so callers keep plain pointers. Core thread only.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "TrUtils/files/ZipArchive.h"
#include "style/ParamXml.h"
#include "style/SpeedColorTable.h"
#include "style/TrDictionary.h"
#include "style/TrPresentation.h"

class TrResCatalog : public ParamXml {
public:
  TrResCatalog() = default;
  ~TrResCatalog();  // saves the dictionaries

  // False when the package or its catalogue is missing or damaged: then every topic is unknown and every parameter has
  // its default. What users switch in the dictionaries is kept in the resource folder.
  bool Load(std::u16string_view packagePath, std::u16string_view programFolder, std::u16string_view resourceFolder);

  // Null for an unknown topic, and for one whose file is missing or damaged, which the log tells once.
  TrPresentation* GetPresentation(std::u16string_view topic);
  TrDictionary* GetDictionary(std::u16string_view topic);

  // Keeps what users switched since the last time. False when a file could not be written.
  [[nodiscard]] bool SaveDictionaries();
  // After the icons changed: every presentation looks its bitmaps up again.
  void ResetStyles();

  // Gets both background colours as 0x00BBGGRR, or returns false when either is missing.
  bool GetDayNightBackground(uint32_t& day, uint32_t& night) const;
  // Null when there is none.
  std::u16string_view GetOverviewMapFile() const;
  const SpeedColorTable& GetAbsoluteSpeedColors() const { return absoluteSpeedColors_; }
  const SpeedColorTable& GetRelativeSpeedColors() const { return relativeSpeedColors_; }

  // An optional parameter file beside the package, such as autoscale.xml: from the resource folder or else the
  // program's. Without one it stays empty, and gives defaults.
  bool LoadParamXml(std::u16string_view fileName, ParamXml& file) const;

private:
  // Both by the name of their file: topics may share one. Null for a file that failed.
  using Presentations = std::map<std::u16string, std::unique_ptr<TrPresentation>, std::less<>>;
  using Dictionaries = std::map<std::u16string, std::unique_ptr<TrDictionary>, std::less<>>;

  bool ReadText(std::u16string_view name, std::u16string& text);
  std::u16string SavedPath(std::u16string_view dictionary) const;
  std::unique_ptr<TrPresentation> LoadPresentation(std::u16string_view name);
  std::unique_ptr<TrDictionary> LoadDictionary(std::u16string_view name);

  bool loaded_ = false;
  std::u16string programFolder_;
  std::u16string resourceFolder_;
  ZipArchive package_;
  Presentations presentations_;
  Dictionaries dictionaries_;
  SpeedColorTable absoluteSpeedColors_;
  SpeedColorTable relativeSpeedColors_;
};
