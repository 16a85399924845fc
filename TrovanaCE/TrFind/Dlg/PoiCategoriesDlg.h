// The kinds of places, as a list of categories with their classes: to choose one, or to switch them on and off on the map.
// Core thread only.
#pragma once

#include <optional>
#include <span>

#include "controls/dialogs/TrMenuDialog.h"

class TrDictionary;

class PoiCategoriesDlg final : public TrMenuDialog {
public:
  enum class Mode {
    kSearch,  // It lists what there are objects of, and "all".
    kEdit,    // It lists everything that the dictionary knows.
    kLayers,  // It lists what there are objects of, with check marks.
  };
  struct Choice {
    int32_t node = -1;  // It is a category or class of the dictionary, or -1 for all.
    std::u16string name = {};
    std::u16string title = {};
    bool showAll = false;  // The places are to be shown on the map instead of in a list.
  };

  // The codes are those of the classes that there are objects of. Returns nothing when the user goes back, or there is
  // nothing to choose from.
  static std::optional<Choice> Choose(TrDialog* owner, Mode mode, TrDictionary& dictionary,
                                      std::span<const uint16_t> codes);
  // Lets the user switch the layers of the chart at the map's centre. The marks take effect however the user leaves.
  // The result and `next` mean the same as for any command of the application.
  static bool Show(TrDialog* owner, std::u16string* next);

  static Choice AllPlaces();

private:
  PoiCategoriesDlg(TrDialog* owner, Mode mode, TrDictionary& dictionary);

  bool BuildItems(std::span<const uint16_t> codes);
  void AddCategory(int32_t category);
  std::optional<Choice> GetChoice() const;
  void OnAllChanged();
  void ApplyLayers();

  void EnableButtons() override;
  void OnEdit() override { CloseOk(); }

  const Mode mode_;
  TrDictionary& dictionary_;
  SettingsList items_;  // Their indices are the dictionary's nodes.
};
