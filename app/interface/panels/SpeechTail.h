#pragma once
#include <functional>

#include "app/interface/widgets/PlateTail.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// The tail of a plate with words on the screen. It points at who speaks, as that of a bubble does. While they are out
// of sight, it points to the side to which one has to turn.
class SpeechTail final : public Component {
 public:
  static inline PerRun<std::function<Node*(const std::string& name)>> HeadOf;  // characters know them

  static SpeechTail& On(Node& plate, Color paper);
  void PointAt(const std::string& name);  // nobody: there is none
  void OnLateFrame() override;

 private:
  Ref<UI::PlateTail> tail_;
  Ref<Node> head_;
};

}  // namespace Quelt::Creator
