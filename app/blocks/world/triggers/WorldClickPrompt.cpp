/*
 * Hangs a prompt on a thing that can be clicked, so that it can be used from nearby. `OnStart`
 * makes an anchor and a `QueltInteractable`, which calls back for the area, for whether it is
 * available and when it is used. `Place` measures the thing into `area_` and `hasArea_`, on which
 * `Available` and `Close` depend, and moves the anchor; `Say` words the prompt. Both run again
 * about twice a second while the player is near enough.
 */
#include "app/blocks/world/triggers/WorldClickPrompt.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltParts.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltReach.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/UseWords.h"
#include "base/AlongGround.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"

using Quelt::UI::QueltParts;

namespace {
const Node* Player() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  return player ? &player->node() : nullptr;
}
}  // namespace

void WorldClickPrompt::OnStart() {
  anchor_ = node().AddChild("ClickPromptAnchor");
  use_ = node().Add<QueltInteractable>([this](QueltInteractable& use) {
    use.mode = QueltInteractable::Mode::Proximity;
    use.distance = Distance();
    use.anchor = anchor_;
    use.height = 0;
    use.target = node();
    use.targetArea = {this, &WorldClickPrompt::Area};
    use.available = {this, &WorldClickPrompt::Available};
    use.Interacted.Listen(this, [this] {
      if (owner) owner->UseFromPrompt();
    });
  });
  Place();
  Say();
}

// Twice a second, at a time of its own: many prompts would else do this in the same frame.
void WorldClickPrompt::OnFrame() {
  if (Clock::RealTime() < nextPlace_) return;
  nextPlace_ = Clock::RealTime() + Random::Shared().Between(0.45f, 0.55f);
  if (!Close()) return;
  Place();
  Say();
}

void WorldClickPrompt::OnDestroy() {
  // Both were added to the node from here, so they would outlive the prompt where only this
  // component goes.
  if (use_) Destroy(*use_);
  if (anchor_) Destroy(*anchor_);
}

float WorldClickPrompt::Distance() const {
  float reach = owner ? owner->ReachMetres() : 0;
  return reach > 0 ? std::max(reach, ElementReach::Least) : WorldPointerListener::Reach;
}

bool WorldClickPrompt::Close() const {
  const Node* player = Player();
  if (!player) return true;
  // The 4 metres are a margin, so that the prompt is in place before it is within reach: a reach
  // of 3 and a diagonal of 2 give 8.
  return FlatDistance(node().position(), player->position()) <=
         Distance() + 4 + (hasArea_ ? area_.size().Length() / 2 : 0);
}

void WorldClickPrompt::Area(Bounds& area) {
  Vector3 place = node().position();
  area = hasArea_ ? area_ : Bounds{place - One * 0.15f, place + One * 0.15f};
}

// Words have no shape, only what takes their clicks.
bool WorldClickPrompt::Solid() {
  Bounds solid;
  for (const Collider* part : QueltParts::Colliders(&node())) {
    if (part->ActiveAndEnabled()) solid.Add(part->bounds());
  }
  if (solid.Empty()) return false;
  area_ = solid;
  return true;
}

// Level with the top of the thing, but neither at the player's feet nor over their eyes.
void WorldClickPrompt::Place() {
  // The drawn box comes first; colliders serve only where there is none.
  hasArea_ = QueltParts::DrawnBounds(&node(), area_) || Solid();
  if (!anchor_) return;
  Bounds area;
  Area(area);
  Vector3 center = area.center(), half = area.size() * 0.5f;
  const Node *eye = QueltViewer::Eye(), *player = Player();
  const Vector3 towards = HeadingOf(eye ? eye->position() - center : Vector3(), HeadingOf(-node().forward()));
  float floor = player ? player->position().y : area.min.y, eyes = eye ? eye->position().y : floor + 1.6f;
  float least = floor + 0.5f, top = area.max.y + std::max(0.12f, 0.35f - 2 * half.y);
  // With a floor at 0 and eyes at 1.6, a box of 1 metre on the ground gives 1.12, one 0.1 high is
  // raised from 0.35 to 0.5, and a wall of 3 metres is held down to 1.9.
  float height = top < least ? least : std::min(top, std::max(least, eyes + 0.3f));
  // From the middle to the side that faces the eye and 0.1 beyond, but at most 1 metre out,
  // however large the thing is.
  float out = std::min(std::abs(towards.x) * half.x + std::abs(towards.z) * half.z + 0.1f, 1.f);
  anchor_->SetPosition({center.x + towards.x * out, height, center.z + towards.z * out});
}

void WorldClickPrompt::Say() {
  const auto* element = node().Get<RuntimeMadeObject>();
  std::vector<std::string_view> kinds;
  if (owner) owner->Asked(kinds);
  if (element) kinds.push_back(element->mytype);
  const std::string name = element ? Quelt::UI::QueltDefaultNames::Show(element->myName) : "";
  use_->SetPrompt("interact.use", "touch_app", {UseWords::Of(name, kinds)});
}

void WorldClickPrompt::Available(bool& may) {
  may = owner && owner->HasClick() && owner->CanUseNow() && hasArea_;
  if (!may) return;
  // The owner's reach may have changed since `OnStart`.
  use_->distance = Distance();
  // If the key already does something with the thing, only a click is used for this.
  may = QueltReach::Faces(area_, AimAngle) && !QueltInteractable::AnyOtherUnder(&node(), use_.Get());
}
