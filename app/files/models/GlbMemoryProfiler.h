#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "engine/scene/Node.h"

// How much memory a model takes, and what of it takes most.
// Nothing in the program uses it now. Developers call it for a model that is too large.
class GlbMemoryProfiler {
 public:
  enum class AssetKind : int32_t { Mesh, Texture, Material, Audio };
  struct AssetEntry {
    Ref<Object> asset;
    std::string name;
    AssetKind kind;
    int64_t bytes;
    std::string detail;
  };
  struct Report {
    int64_t totalBytes = 0, meshBytes = 0, textureBytes = 0, materialBytes = 0, audioBytes = 0;
    std::vector<AssetEntry> assets;  // the largest first
  };
  using Counted = std::set<const Object*>;
  // Data in `counted` isn't counted again: given to several calls, shared things count once.
  static Report Analyze(const Node* root, Counted* counted = nullptr);
  static std::string FormatBytes(int64_t bytes);
};
