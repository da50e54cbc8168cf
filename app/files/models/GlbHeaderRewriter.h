#pragma once
#include <span>
#include <string>
#include <vector>

#include "base/Math.h"
#include "base/data/Json.h"

namespace QUELT::GlbTools {

// Gives a model's file a new root, which centres it and brings it to a size. Only the file's header is read and
// written: meshes, pictures, bones and clips stay as they were, byte for byte. Works on any thread.
class GlbHeaderRewriter {
 public:
  static constexpr uint32_t MagicGltf = 0x46546C67, ChunkJson = 0x4E4F534A, ChunkBin = 0x004E4942;
  using Bytes = std::vector<uint8_t>;

  // Its largest side becomes the target size. Nothing, and the reason, where the header alone can't tell how large it
  // is.
  static Bytes Normalize(std::span<const uint8_t> glb, float targetSize, std::string& reason);
  // The same by who has measured it: each point p of the scene becomes scale * p + translation.
  static Bytes AddRoot(std::span<const uint8_t> glb, const std::string& name, Vector3 translation, Vector3 scale,
                       std::string& reason);

  static bool TryComputeBounds(const Json& document, Vector3& min, Vector3& max, std::string& reason);
  static Vector3 ReadVec3(const Json& value, Vector3 otherwise);
  static Vector4 ReadVec4(const Json& value, Vector4 otherwise);
  static void WriteUInt32(Bytes& into, uint32_t value);

 private:
  struct File {
    Json document;
    std::span<const uint8_t> binary;
    bool hasBinary = false;
  };
  static bool Read(std::span<const uint8_t> glb, File& file, std::string& reason);
  static Bytes Write(File& file, const std::string& name, Vector3 translation, Vector3 scale, std::string& reason);
};

}  // namespace QUELT::GlbTools
