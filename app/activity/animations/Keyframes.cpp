/*
 * Works out the pose of an animated thing at a given time, and carries a whole animation over to
 * another starting pose. CustomAnimation::At picks the step, and AnimationStep::At blends within
 * it.
 */
#include "app/activity/animations/Keyframes.h"

namespace Quelt::Creator {

AnimationTransform AnimationStep::At(double seconds) const {
  const AnimationTransform& target = InverseAnimation ? startTransform : endTransform;
  // The share stays 0 until Rest has passed. Easing starts fast and slows down: a share of 0.5
  // gives 1 - 0.5 * 0.5 = 0.75.
  const float share = Clamp01(static_cast<float>((seconds - Rest) / Moves)), eased = 1 - (1 - share) * (1 - share);
  const Quaternion from = Quaternion::Euler(startTransform.localEulerAngles);
  return {Lerp(Vector3(startTransform.localPosition), target.localPosition, eased),
          Slerp(from, Quaternion::Euler(target.localEulerAngles), eased).ToEuler(),
          Lerp(Vector3(startTransform.localScale), target.localScale, eased)};
}

AnimationTransform CustomAnimation::At(double seconds) const {
  if (steps.empty()) return {};
  if (isLoop) seconds = std::fmod(seconds, Length());
  const double at = std::clamp(seconds / AnimationStep::Lasts, 0.0, static_cast<double>(steps.size()));
  // At the very end the division gives the number of steps, one past the last index: with 3 steps,
  // 3.0 becomes step 2, held at its end.
  const size_t step = std::min(static_cast<size_t>(at), steps.size() - 1);
  return steps[step].At(seconds - AnimationStep::Lasts * static_cast<double>(step));
}

CustomAnimation CustomAnimation::From(const AnimationTransform& now) const {
  CustomAnimation moved = *this;
  if (steps.empty()) return moved;
  const AnimationTransform first = steps.front().startTransform;
  const Vector3 size = first.localScale, wanted = now.localScale;
  // Sizes keep their proportion: if the first was 2 and is now 3, a 4 becomes 6. A first size of 0
  // can't be divided by, so the present one is taken.
  const auto grown = [](float value, float then, float is) { return then != 0 ? value * is / then : is; };
  const auto from = [&](AnimationTransform& pose) {
    const Vector3 place = pose.localPosition, angles = pose.localEulerAngles, scale = pose.localScale;
    pose = {
        place + now.localPosition - first.localPosition, angles + now.localEulerAngles - first.localEulerAngles,
        Vector3{grown(scale.x, size.x, wanted.x), grown(scale.y, size.y, wanted.y), grown(scale.z, size.z, wanted.z)}};
  };
  for (AnimationStep& step : moved.steps) {
    from(step.startTransform);
    from(step.endTransform);
  }
  return moved;
}

}  // namespace Quelt::Creator
