#pragma once
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// The ring beside an object that fills while somebody holds it down.
class CreatorHoldRing final : public Component {
 public:
  static void Show(Node* at, float amount);  // in each frame of the hold; none hides it
  static void Hide();
  void OnLateFrame() override { Place(); }

 private:
  void Build();
  void Place();
  void HangInRoom();  // a wearer has no screen
  void PlaceInRoom(const Node& eye);
  Ref<Box> ring_;
  Ref<Image> fill_;
  Ref<Node> follow_;
};

}  // namespace Quelt::Creator
