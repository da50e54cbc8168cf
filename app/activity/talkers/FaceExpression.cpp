/*
 * Blends a mood into face shapes that other code may be moving too. Show finds the shapes, sets
 * how far each should go and wakes the component; OnLateFrame then moves them there step by step
 * and rests once nothing of the mood is left.
 */
#include "app/activity/talkers/FaceExpression.h"

#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

struct Amount {
  int expression;
  std::string_view shape;
  float percent;
};
constexpr Amount Amounts[] = {{NPC_Message::Happy, "mouthSmile", 100},  {NPC_Message::Angry, "browInnerUp", -100},
                              {NPC_Message::Angry, "eyeWideLeft", -60}, {NPC_Message::Angry, "eyeWideRight", -60},
                              {NPC_Message::Angry, "mouthSmile", -70},  {NPC_Message::Sad, "browInnerUp", 100},
                              {NPC_Message::Sad, "mouthSmile", -80}};
constexpr float ComesIn = 0.5f, GoesIn = 0.3f;  // seconds

}  // namespace

void FaceExpression::Show(int expression) {
  if (parts_.empty()) {
    for (SkinnedRenderer* skin : node().AllBelow<SkinnedRenderer>()) {
      for (const std::string_view shape : {"mouthSmile", "browInnerUp", "eyeWideLeft", "eyeWideRight"}) {
        if (const int index = skin->mesh() ? skin->mesh()->ShapeIndex(shape) : -1; index >= 0)
          parts_.push_back({.skin = skin, .shape = index});
      }
    }
  }
  for (Part& part : parts_) {
    part.wanted = 0;
    for (const Amount& amount : Amounts) {
      // A shape without an entry for this expression keeps 0, so the mood before it fades out.
      if (amount.expression == expression && part.skin && part.skin->mesh()->ShapeIndex(amount.shape) == part.shape)
        part.wanted = amount.percent;
    }
  }
  Wake();
}

void FaceExpression::OnLateFrame() {
  bool calm = true;
  for (Part& part : parts_) {
    if (!part.skin) continue;
    // 260 percent a second coming in, about 433 going: a full smile takes some 0.38 s to come and
    // 0.23 s to go.
    const float step = 130 * Clock::Delta() / (part.wanted == 0 ? GoesIn : ComesIn);
    part.now = std::clamp(part.wanted, part.now - step, part.now + step);
    const float found = part.skin->Weight(part.shape);
    // A weight that differs from what was written last came from elsewhere, so it is the new base.
    // Unchanged, it still holds this mood's share, and taking it as base would add that share
    // again each frame.
    if (found != part.shown) part.others = found;
    part.shown = part.others + part.now;
    part.skin->SetWeight(part.shape, part.shown);
    calm = calm && part.now == 0 && part.wanted == 0;
  }
  if (calm) Rest();
}

}  // namespace Quelt::Creator
