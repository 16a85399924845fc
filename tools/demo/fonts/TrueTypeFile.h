// Reads the letters of a TrueType or OpenType file as outlines.
#pragma once

#include <memory>
#include <string>

#include "fonts/Outline.h"

class TrueTypeFile {
public:
  // em: the size of the letters in grid units. Throws std::runtime_error when the file can't be read.
  TrueTypeFile(const std::string& path, double em);
  ~TrueTypeFile();
  TrueTypeFile(const TrueTypeFile&) = delete;
  TrueTypeFile& operator=(const TrueTypeFile&) = delete;

  bool Has(char16_t c) const;
  // A character that the file lacks gives the file's replacement glyph.
  Outline Letter(char16_t c);
  double Advance(char16_t c);

private:
  struct Library;
  std::unique_ptr<Library> library_;
  double unitsPerFontUnit_;
};
