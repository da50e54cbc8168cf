/*
 * Lays a mood over a face that other code moves too. Show sets the target for each shape and wakes
 * the component; OnLateFrame then brings the shapes there step by step, adds them to what others
 * have set, and rests once nothing is left to show.
 */
#include "app/activity/characters/FaceExpression.h"

#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

struct Amount {
  FaceExpression::Mood mood;
  std::string_view shape;
  float percent;
};
using enum FaceExpression::Mood;
constexpr Amount Amounts[] = {
    {Happy, "mouthSmile", 100},      {Annoyed, "browInnerUp", -100},  {Annoyed, "eyeWideLeft", -60},
    {Annoyed, "eyeWideRight", -60},  {Annoyed, "mouthSmile", -70},    {Sad, "browInnerUp", 100},
    {Sad, "mouthSmile", -80},        {Thinking, "browInnerUp", 45},   {Thinking, "eyeWideRight", -60},
    {Thinking, "mouthLeft", 100},    {Surprised, "browInnerUp", 80},  {Surprised, "eyeWideLeft", 90},
    {Surprised, "mouthFunnel", 100}, {Surprised, "eyeWideRight", 90},
};
// A shape used in Amounts has to be here as well: parts are made from this list alone, and a
// mood's other shapes would have no effect.
constexpr std::string_view Moving[] = {"mouthSmile",   "browInnerUp", "eyeWideLeft",
                                       "eyeWideRight", "mouthFunnel", "mouthLeft"};
constexpr float ComesIn = 0.5f, GoesIn = 0.3f;  // seconds

}  // namespace

void FaceExpression::Show(Mood mood) {
  if (parts_.empty()) {
    for (SkinnedRenderer* skin : node().AllBelow<SkinnedRenderer>()) {
      for (const std::string_view shape : Moving) {
        if (const int index = skin->mesh() ? skin->mesh()->ShapeIndex(shape) : -1; index >= 0)
          parts_.push_back({.skin = skin, .shape = index});
      }
    }
  }
  // Shapes that the new mood doesn't name go back to 0. Neutral has no amounts, so it lets the
  // whole face go.
  for (Part& part : parts_) {
    part.wanted = 0;
    for (const Amount& amount : Amounts) {
      if (amount.mood == mood && part.skin && part.skin->mesh()->ShapeIndex(amount.shape) == part.shape)
        part.wanted = amount.percent;
    }
  }
  Wake();
}

void FaceExpression::OnLateFrame() {
  bool calm = true;
  for (Part& part : parts_) {
    if (!part.skin) continue;
    // 260 percent a second on the way in, about 433 on the way out: 100 percent comes in 0.38 s
    // and leaves in 0.23 s.
    const float step = 130 * Clock::Delta() / (part.wanted == 0 ? GoesIn : ComesIn);
    part.now = std::clamp(part.wanted, part.now - step, part.now + step);
    const float found = part.skin->Weight(part.shape);
    // A weight other than the one written last was set by somebody else, and becomes the new base.
    // With 40 from others and 60 from here, 100 is written; if 100 is found next time, the base
    // stays 40.
    if (found != part.shown) part.others = found;
    part.shown = part.others + part.now;
    part.skin->SetWeight(part.shape, part.shown);
    calm = calm && part.now == 0 && part.wanted == 0;
  }
  if (calm) Rest();
}

}  // namespace Quelt::Creator
