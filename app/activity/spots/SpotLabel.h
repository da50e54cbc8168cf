#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// The plate above a drop spot.
class SpotLabel final : public Component {
 public:
  static SpotLabel& Make(Node& parent);
  void Say(const std::string& text, bool complete);
  void Place(Vector3 at) { node().SetPosition(at); }

 private:
  Ref<Image> plate_, icon_;
  Ref<Label> words_;
  std::optional<bool> complete_;
};

}  // namespace Quelt::Creator
