// A picture of a panel that is composed again only when its parts have changed. Core thread only.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The names of images in the order of drawing; "image|mask" draws through a mask.
using ImageLayers = std::vector<std::u16string>;

class PanelImage {
public:
  // The key is the name by which the skin's cells show the picture.
  explicit PanelImage(std::u16string_view key) : key_(key) {}

  // With neither a base nor layers the cells show nothing.
  void Set(std::u16string_view base, std::span<const std::u16string> layers = {}, bool allowFlips = false);
  // The base is the stem with this number behind it.
  void SetNumbered(std::u16string_view stem, int number);
  // Composes the picture unless the skin has it already. The prefix goes before the key and every name.
  void Publish(std::u16string_view prefix);

private:
  std::u16string key_;
  std::u16string base_;
  ImageLayers layers_;
  bool allowFlips_ = false;
  std::optional<uint32_t> flushes_;  // The skin's count when the picture was composed; unset when it has changed since.
};
