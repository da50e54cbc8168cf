#pragma once
#include <atomic>

#include "engine/device/Texture.h"
#include "engine/files/PackedPixels.h"

// A texture on its way: made beside the main thread, which then takes it over without waiting for the device.
class TextureUpload {
 public:
  // On a worker, or where a frame may wait. The picture, and behind it its smaller copies, if it is to have any. Asked
  // for packed, it is so where the device can draw that and it is worth it.
  TextureUpload(std::vector<Pixels> copies, const TextureOptions& options);
  TextureUpload(const TextureUpload&) = delete;
  ~TextureUpload();  // on the main thread, as the next
  Own<Texture> Finish();

  static constexpr int WorthPacking = 32;                     // pixels along each side
  static inline std::atomic<Packing> packing{Packing::None};  // that the device draws, once it is open

  int width() const { return copies_[0].width; }
  int height() const { return copies_[0].height; }

 private:
  void Send(size_t copy) const;  // to the texture that is bound
  std::vector<Pixels> copies_;
  std::vector<std::vector<uint8_t>> packed_;  // by copy, in place of their pixels
  TextureOptions options_;
  uint32_t handle_ = 0;
};
