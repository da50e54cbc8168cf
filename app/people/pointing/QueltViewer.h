#pragma once
#include "engine/render/Camera.h"

// Through whose eyes the user sees, on every device.
class QueltViewer {
 public:
  static ::Camera* Camera();  // none where nothing is shown
  static Node* Eye();
};
