#pragma once
#include "app/activity/talkers/NPC_Data.h"
#include "engine/render/SkinnedRenderer.h"

namespace Quelt::Creator {

// What a face shows of somebody's mood. It comes and goes softly, also while they blink and speak.
class FaceExpression final : public Component {
 public:
  static FaceExpression& Of(Node& body) { return body.Need<FaceExpression>(); }
  void Show(int expression);  // one of NPC_Message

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
