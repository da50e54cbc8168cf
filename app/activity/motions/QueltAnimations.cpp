#include "app/activity/motions/QueltAnimations.h"

#include "app/interface/kit/QueltLoc.h"
#include "content/motions/OnFeet.h"

namespace Quelt::Creator {

std::string_view QueltAnimations::Bare(std::string_view id) { return id.starts_with("anim:") ? id.substr(5) : id; }

float QueltAnimations::SecondsOf(std::string_view id) {
  const Own<BodyMotion> motion = MotionNamed(Bare(id));
  if (!motion) return 2;
  return motion->repeats ? 0 : motion->length > 0 ? motion->length : 2;
}

bool QueltAnimations::Sits(std::string_view id) { return Bare(id).starts_with("sit"); }

std::vector<std::string> QueltAnimations::Poses() { return {"anim:sit_listen"}; }

std::string QueltAnimations::NameOf(std::string_view id) {
  return Sits(id) ? UI::QueltLoc::Get("characters.pose.sits") : std::string(Bare(id));
}

}  // namespace Quelt::Creator
