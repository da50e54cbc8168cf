#pragma once
#include <optional>

#include "base/Task.h"
#include "engine/scene/Node.h"

namespace QUELT::GlbTools {

// Brings a model to a size as it is really seen: also one with bones or packed numbers, whose file doesn't say how
// large it is. What is written is its own file with a new root.
class GlbNormalizer {
 public:
  static constexpr std::string_view PivotChildName = "GlbContent";
  using Bytes = std::vector<uint8_t>;

  static Task<Ref<Node>> ImportAsync(Bytes glb, std::string rootName);  // none: it is no model
  static Task<Ref<Node>> ImportFromFileAsync(std::string path, std::string rootName);
  // Around its node, its largest side as long as said.
  static void Normalize(Node* root, float targetSize);
  static bool TryGetCombinedBounds(const Node& root, Bounds& bounds);
  // Writes a node that `Import` has made.
  static Task<bool> ExportAsync(Ref<Node> root, std::string path);
  static Task<std::optional<Bytes>> ExportToBytesAsync(Ref<Node> root);
  static Task<std::optional<Bytes>> NormalizeBytesToBytesAsync(Bytes glb, float targetSize);
  static Task<std::optional<Bytes>> NormalizeFileToBytesAsync(std::string path, float targetSize);
};

}  // namespace QUELT::GlbTools
