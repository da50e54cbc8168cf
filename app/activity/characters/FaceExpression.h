#pragma once
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// What a face shows of somebody's mood. It comes and goes softly, also while they blink and speak.
class FaceExpression final : public Component {
 public:
  enum Mood : uint8_t { Neutral, Happy, Annoyed, Sad, Thinking, Surprised };
  static FaceExpression& Of(Node& body) { return body.Need<FaceExpression>(); }
  void Show(Mood mood);

  void OnLateFrame() override;

  // After whatever else moves the face.
  static constexpr int Order = 100;

 private:
  struct Part {
    Ref<SkinnedRenderer> skin;
    int shape = 0;
    float wanted = 0, now = 0;    // percent; below 0 it does the opposite
    float others = 0, shown = 0;  // what the rest of the face makes of it, and the sum
  };
  std::vector<Part> parts_;
};

}  // namespace Quelt::Creator
