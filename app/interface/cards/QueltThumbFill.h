#pragma once
#include "base/Task.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Makes a picture cover its frame, whatever its proportions; the frame clips the rest.
class QueltThumbFill final : public Component {
 public:
  static Task<> Show(Ref<Node> frame, std::string path);  // one that comes with the program, behind all in the frame
  void OnEnable() override;

 private:
  void Fit();
};

}  // namespace Quelt::UI
