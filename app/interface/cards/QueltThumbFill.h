#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Makes a picture cover its frame, whatever its proportions; the frame clips the rest.
class QueltThumbFill final : public Component {
 public:
  void OnEnable() override;

 private:
  void Fit();
};

}  // namespace Quelt::UI
