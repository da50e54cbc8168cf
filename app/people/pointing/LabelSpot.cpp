#include "app/people/pointing/LabelSpot.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldPrompt.h"
#include "base/AlongGround.h"
#include "engine/interface/canvas/Box.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Node.h"

namespace {

// From their feet to above their heads, in pixels; each label asks for the same ones.
struct Standing {
  int64_t frame = -1;
  std::vector<Vector3> feet;
  struct Seen {
    float middle, low, high;
  };
  std::vector<Seen> seen;
};
PerRun<Standing> standing;

constexpr float Tall = 1.8f;  // metres

const std::vector<Standing::Seen>& PeopleInView(const Camera& camera) {
  Standing& now = standing;
  if (std::exchange(now.frame, Clock::Frame()) == Clock::Frame()) return now.seen;
  now.feet.clear();
  now.seen.clear();
  LabelSpot::People.Get()(now.feet);
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();  // one's own back is also in sight
  if (me && me->model() && !OwnBodyFade::Fades(me->node())) now.feet.push_back(me->model()->position());
  for (const Vector3& feet : now.feet) {
    const Vector3 low = camera.ToScreen(feet), high = camera.ToScreen(feet + Up * Tall);
    if (low.z > 0 && high.z > 0) now.seen.push_back({low.x, low.y, high.y});
  }
  return now.seen;
}

}  // namespace

bool LabelSpot::HidesSomebody(Vector3 label, float width) const {
  constexpr float Shoulders = 0.25f, Clear = 0.15f;  // metres
  const Camera* camera = QueltViewer::Camera();
  if (!camera || DeviceManager::IsHeadset()) return false;
  const std::vector<Standing::Seen>& people = PeopleInView(*camera);
  if (people.empty()) return false;
  const Vector3 seen = camera->ToScreen(label);
  if (seen.z <= 0) return false;
  const float half = std::abs(camera->ToScreen(label + camera->node().rotation() * Right * (width / 2)).x - seen.x);
  return std::ranges::any_of(people, [&](const Standing::Seen& one) {
    // It doesn't jump to and fro while they move a little.
    const float reach = (one.high - one.low) / Tall * (Shoulders + (above_ ? Clear : 0));
    return seen.y >= one.low && seen.y <= one.high && std::abs(one.middle - seen.x) < half + reach;
  });
}

// Things that stand side by side, such as chests. Where they stand decides, not where they are seen: it stays calm.
bool LabelSpot::HidesAnother(Vector3 label, float width, const Bounds& thing) const {
  constexpr float Half = 0.25f, Clear = 0.15f, Level = 0.8f;  // metres: of a thing; others are on another level
  const float reach = width / 2 + Half + (above_ ? Clear : 0);
  return std::ranges::any_of(InteractableFocus::Now->awake, [&](const QueltInteractable* one) {
    const Vector3 other = one->Target().position();
    return FlatDistance(other, label) < reach && std::abs(other.y - label.y) < Level &&
           FlatDistance(other, thing.center()) > Half && one->Target().shown();
  });
}

Vector3 LabelSpot::Beside(const Bounds& thing, const Node* prompt) {
  constexpr float Ahead = 0.1f, Apart = 0.05f, Above = 0.05f, AboveEye = 0.1f;  // metres
  constexpr float HalfHeight = 0.15f;                                           // of a label, in its greatest width
  const Node* eye = QueltViewer::Eye();
  const Vector3 middle = thing.center(), half = thing.size() / 2;
  const Vector3 from = eye ? eye->position() : middle - Forward * 3;
  const Vector3 towards = HeadingOf(from - middle, -Forward), right = Cross(towards, Up);
  const float along = std::abs(towards.x) * half.x + std::abs(towards.z) * half.z + Ahead;
  float width = QueltWorldPrompt::WidthAt(Distance(from, middle));
  if (const Node* pill = prompt ? prompt->Child("Pill") : nullptr)  // its words are shorter than the longest
    width = std::min(width, pill->Get<Box>()->width() * prompt->worldScale().x);
  const float aside = width / 2 + std::abs(right.x) * half.x + std::abs(right.z) * half.z + Apart;
  Vector3 at = middle + towards * along;
  at.y = std::min(thing.max.y + Above, from.y + AboveEye);
  side_ = QueltGrowPrompt::LabelSide(at + right * aside, at - right * aside, width, side_);
  const Vector3 beside = at + right * (aside * side_);
  above_ = HidesSomebody(beside, width) || HidesAnother(beside, width, thing);
  if (!above_) return beside;
  at.y = thing.max.y + Above + QueltWorldPrompt::WidthAt(Distance(from, middle)) * HalfHeight;
  return at;
}
