#pragma once
#include "engine/render/Texture.h"

// A texture on its way: made beside the main thread, which then takes it over without waiting for the device.
class TextureUpload {
 public:
  // On a worker. The picture, and behind it its smaller copies if the options want them.
  TextureUpload(std::vector<Pixels> copies, const TextureOptions& options);
  TextureUpload(const TextureUpload&) = delete;
  ~TextureUpload();  // on the main thread, as the next
  Own<Texture> Finish();

  int width() const { return copies_[0].width; }
  int height() const { return copies_[0].height; }

 private:
  std::vector<Pixels> copies_;
  TextureOptions options_;
  uint32_t handle_ = 0;
};
