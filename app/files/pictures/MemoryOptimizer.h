#pragma once
#include <deque>

#include "base/PerRun.h"
#include "engine/device/TextureUpload.h"
#include "engine/models/Model.h"

// Keeps down the memory that pictures and models take: none is larger than a screen needs, and they are packed.
// Pictures fresh from a file are packed beside the main thread, before anybody sees them. Those that are shown already
// follow when there is time, and stay on the screen meanwhile.
class MemoryOptimizer {
 public:
  static inline PerRun<bool> OptimizeModelTextures{true}, OptimizeImagesSize{true}, CompressImages{true};
  static inline PerRun<int> MaxImageSize{2048}, MaxModelTextureSize{2048};  // pixels along the longest side
  static constexpr int CardThumbnailSize = 640;

  // ---- pictures fresh from their files: on a worker, by the rules that the main thread gave it
  struct ImageRules {
    bool resize, compress;
    int longest;
    std::pair<int, int> SizeOf(int width, int height) const;
  };
  static ImageRules Images() { return {OptimizeImagesSize, CompressImages, MaxImageSize}; }
  static std::shared_ptr<TextureUpload> OptimizeImage(const Pixels& picture, ImageRules rules);
  static std::shared_ptr<TextureUpload> Thumbnail(const Pixels& picture, int longestSide);

  // ---- models
  static ModelOptions::Pictures ModelPictures() {
    return {OptimizeModelTextures, MaxModelTextureSize};
  }  // for their import
  // Packs what they show and came another way: at once on phones and headsets, in its turn on desktops.
  static void CompressModelTextures(const Node* root);

  // ---- what waits for its turn
  struct PendingTexture {
    Ref<::Texture> Texture;
    int Width, Height;
    bool Mips;
  };
  static inline PerRun<std::deque<PendingTexture>> Later;
  static bool DeferCompression();
  static Task<> CompressOne(PendingTexture pending);
  // Ends when nothing waits any more, or after so many seconds; takes up so much of each frame.
  static Task<> DrainUnderCover(float capSeconds, int frameBudgetMs);
};

// Packs what waits in frames that have time for it, one at a time.
class MemoryOptimizerRunner final : public Component {
 public:
  static void Ensure();
  void OnFrame() override;
};
