#pragma once
#include <functional>

#include "app/interface/widgets/PlateTail.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// The tail of a plate with words on the screen. It points at who speaks, as that of a bubble does. There is none while
// they are out of sight, or while it would seem to point at somebody else.
class SpeechTail final : public Component {
 public:
  static inline PerRun<std::function<Node*(const std::string& name)>> HeadOf;  // characters know them
  // Whether a line over the picture, in pixels, leads to that head, and to nobody else before.
  static inline PerRun<std::function<bool(const Node& head, Vector2 from, Vector2 through)>> LeadsTo;

  static SpeechTail& On(Node& plate, Color paper);
  void PointAt(const std::string& name);  // nobody: there is none
  void OnLateFrame() override;

 private:
  bool LeadsToThem(Vector3 seen) const;

  Ref<UI::PlateTail> tail_;
  Ref<Node> head_;
  double nextLook_ = 0;
  bool leads_ = false;
};

}  // namespace Quelt::Creator
