#pragma once
#include "engine/scene/Node.h"

// Lets anybody in the room open an element's picture for everyone, and close it.
class PictureCalls final : public Component {
 public:
  void OnCreate() override;

 private:
  void RPC_GrowImage();
  void RPC_MinimizeImage();
};
