#pragma once
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Node.h"

// What one can do with the thing in one's hand, at the foot of the screen: for a mouse with the keys that do the same,
// for fingers alone. On phones the board is too small to read: there, the bar also says what is to be done, or what was
// wrong. Ends with the bench below which it was made.
class BenchBar final : public Component {
 public:
  static constexpr int Order = 900;
  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  void Build();
  void ShowVolume();
  void ShowWords();
  Ref<Node> canvas_, held_;
  Ref<Label> volume_, words_;
  float shown_ = -1;  // microlitres
  bool built_ = false, hasTaken_ = false;
};
