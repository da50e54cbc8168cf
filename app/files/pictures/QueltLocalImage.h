#pragma once
#include <string>

#include "base/Task.h"
#include "engine/interface/graphics/Image.h"

// Shows a picture file of this device, such as one that somebody has just picked.
class QueltLocalImage {
 public:
  static bool IsLocal(const std::string& path);
  static Task<bool> Show(std::string path, Ref<Image> image);  // whether it could
  static void Forget(Image& image);                            // frees what was shown; none that is on its way comes
};
