#include "app/activity/animations/Keyframes.h"

namespace Quelt::Creator {

AnimationTransform AnimationStep::At(double seconds) const {
  const AnimationTransform& target = InverseAnimation ? startTransform : endTransform;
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
  const size_t step = std::min(static_cast<size_t>(at), steps.size() - 1);
  return steps[step].At(seconds - AnimationStep::Lasts * static_cast<double>(step));
}

CustomAnimation CustomAnimation::From(const AnimationTransform& now) const {
  CustomAnimation moved = *this;
  if (steps.empty()) return moved;
  AnimationStep& first = moved.steps.front();
  const AnimationTransform from = first.startTransform, to = first.endTransform;
  const auto grown = [](float by, float then, float size) { return then != 0 ? size * by / then : size; };
  const Vector3 small = from.localScale, large = to.localScale, size = now.localScale;
  first.startTransform = now;
  first.endTransform = {
      Vector3(now.localPosition) + Vector3(to.localPosition) - from.localPosition,
      Vector3(now.localEulerAngles) + Vector3(to.localEulerAngles) - from.localEulerAngles,
      Vector3{grown(large.x, small.x, size.x), grown(large.y, small.y, size.y), grown(large.z, small.z, size.z)}};
  return moved;
}

}  // namespace Quelt::Creator
