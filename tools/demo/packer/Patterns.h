// Turns the skin's sources into plain elements for one orientation: it fills in patterns, repeats loops and drops what
// a condition rules out. skin/README.md describes the notation.
#pragma once

#include <map>

#include "packer/SkinNode.h"

class Patterns {
public:
  // Takes the "pattern" elements out of the sources. The orientation is "hor" or "vert".
  Patterns(const std::vector<SkinNode>& sources, std::string orientation);

  std::vector<SkinNode> Expand(const std::vector<SkinNode>& nodes) const { return Expand(nodes, {}); }

private:
  struct Scope {
    std::map<std::string, std::string> values;
    std::vector<SkinNode> given;  // The children of the pattern's use, for its slots.
    int depth = 0;
  };

  std::vector<SkinNode> Expand(const std::vector<SkinNode>& nodes, const Scope& scope) const;
  std::vector<SkinNode> ExpandOne(const SkinNode& source, const Scope& scope) const;
  SkinNode WithValues(const SkinNode& source, const Scope& scope) const;
  std::vector<SkinNode> Repeat(const SkinNode& loop, const std::vector<SkinNode>& body, Scope scope) const;
  std::vector<SkinNode> Use(const SkinNode& pattern, SkinNode use, int depth) const;

  std::map<std::string, SkinNode> patterns_;
  std::string orientation_;
};
