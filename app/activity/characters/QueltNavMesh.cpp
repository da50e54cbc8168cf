/*
 * Keeps a walking mesh of the scene and finds ways on it for characters. OnFrame() watches
 * loading, editing and changes, and sets a time at which a build is due; Build() then runs beside
 * the game and swaps in the new mesh when it is done. Until then ways come from the old mesh, if
 * there is one. Route() turns the corners it gets from the mesh into points on the ground, and
 * Boot() offers it to the router.
 */
#include "app/activity/characters/QueltNavMesh.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltRouter.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/interface/focus/EditMode.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/physics/Mover.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

constexpr float AfterLoad = 2, AfterEditing = 1, AfterChange = 3, NotNeeded = 0.5f;  // seconds

// The bounds of everything that makers have placed, with some room around. Records lie far below it.
Bounds Area() {
  // Half of this lies on each side, so an area 10 m wide becomes 14 m wide. What exceeds the
  // largest size is cut off evenly around the centre.
  constexpr Vector3 Around{4, 2, 4}, Largest{400, 60, 400};
  Bounds area;
  for (const RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    if (element->node().position().y < QueltRecords::Nowhere.y / 2) continue;
    for (const Collider* collider : element->node().AllBelow<Collider>()) {
      // Triggers and inactive colliders count as empty, so they don't widen the area.
      const Bounds bounds = collider->ActiveAndEnabled() && !collider->trigger() ? collider->bounds() : Bounds();
      if (!bounds.Empty()) area.Add(bounds);
    }
  }
  if (area.Empty()) return area;
  const Vector3 center = area.center(), half = Min(area.size() + Around, Largest) * 0.5f;
  return {center - half, center + half};
}

// Decides what the mesh is built from. People, characters and things that are held or moving are
// left out, as the mesh would otherwise keep their shape at a place they soon leave.
bool StandsThere(const Collider& collider) {
  const Node& node = collider.node();
  if (collider.kind() == Collider::Kind::Mover || node.Above<PlayerNetworkSetup>() || node.Above<QueltCharacter>())
    return false;
  const auto* held = node.Above<QueltNetworkTransform>();
  const auto* mover = node.Above<QueltMover>();
  return !(held && held->IsHeld()) && !(mover && mover->IsMoving()) && !(*QueltNavMesh::PassesOver)(collider);
}

// Follows the ground between two corners, so that nobody walks through stairs or over a ditch.
void AddLeg(Vector3 from, Vector3 to, std::vector<Vector3>& way) {
  constexpr float Stride = 0.4f, Flat = 0.06f;  // metres
  // A leg of 2.1 m has 5 steps, so 4 points of ground lie between its ends, 0.42 m apart. Below
  // 0.8 m there are none, and only the end is added.
  const int steps = static_cast<int>(Distance(from, to) / Stride);
  std::vector<Vector3> ground{from};
  for (int i = 1; i < steps; ++i)
    ground.push_back(QueltMoves::Ground(Lerp(from, to, static_cast<float>(i) / static_cast<float>(steps)) + Up * 0.3f));
  ground.push_back(to);
  size_t last = 0;
  for (size_t next = 1; next < ground.size(); ++next) {  // only where it rises or falls another way than before
    // A point is dropped if the line from the last kept point to the one after it passes all
    // points between within 6 cm of height. With heights 0, 0, 0, 0.4, 0.8 the third point is
    // kept, where the slope begins, and the fourth is dropped. The end has no point after it, so
    // it is always kept; the start is left to the caller.
    bool straight = next + 1 < ground.size();
    for (size_t i = last + 1; straight && i <= next; ++i) {
      const float share = static_cast<float>(i - last) / static_cast<float>(next + 1 - last);
      straight = std::abs(Lerp(ground[last].y, ground[next + 1].y, share) - ground[i].y) <= Flat;
    }
    if (straight) continue;
    way.push_back(ground[next]);
    last = next;
  }
}

}  // namespace

bool QueltNavMesh::Ready() { return instance_ && *instance_->mesh_; }
int QueltNavMesh::Built() { return instance_ ? instance_->built_ : 0; }

// Characters that walk straight need no mesh, so a scene with only such characters builds none
// unless AskedFor says so.
bool QueltNavMesh::Needed() {
  return (*AskedFor)() || std::ranges::any_of(QueltCharacter::Present(), [](const QueltCharacter* character) {
           return character->Def() && character->Def()->behaviour.way != CharacterBehaviour::WayStraight;
         });
}

void QueltNavMesh::Soon(float seconds) {
  if (!instance_ || instance_->loadedAt_ < 0) return;
  const double due = Clock::RealTime() + seconds;
  // The earliest time wins: if a build is due in 1 second, asking for one in 3 seconds changes
  // nothing.
  if (instance_->buildAt_ < 0 || due < instance_->buildAt_) instance_->buildAt_ = due;
}

void QueltNavMesh::Forget() {
  // A build that is under way sees this and throws its result away, so the mesh of a scene that is
  // gone can't come back.
  building_.Request();
  *mesh_ = nullptr;
  loadedAt_ = buildAt_ = -1;
}

void QueltNavMesh::OnFrame() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker || !maker->IsSceneFullyLoaded) {
    if (loadedAt_ >= 0) Forget();
    return;
  }
  const size_t objects = RuntimeMadeObject::All->size();
  if (loadedAt_ < 0) {
    loadedAt_ = Clock::RealTime();
    // Remembers the count at loading, so that the objects already there don't pass for a change.
    seenObjects_ = objects;
    Soon(AfterLoad);
  }
  // Nothing is built during editing. A time already set stays, and changes in the number of
  // objects are noticed afterwards.
  if (EditMode::IsOn()) {
    wasEditing_ = true;
    return;
  }
  if (std::exchange(wasEditing_, false)) Soon(AfterEditing);
  if (std::exchange(seenObjects_, objects) != objects) Soon(AfterChange);
  if (const int changes = *Presence::Changes; std::exchange(seenChanges_, changes) != changes) Soon(AfterChange);
  // One build at a time. What changes during a build sets a new time, which is acted on once the
  // build is done.
  if (builds_ || buildAt_ < 0 || Clock::RealTime() < buildAt_) return;
  buildAt_ = Needed() ? -1 : Clock::RealTime() + NotNeeded;  // it stays due until somebody asks for ways
  if (buildAt_ < 0) Build().Forget();
}

Task<> QueltNavMesh::Build() {
  const Bounds area = Area();
  // Leaves before builds_ is set, as nothing after this would clear it.
  if (area.Empty()) co_return;
  QueltHitchRecorder::Mark("walking mesh");
  builds_ = true;
  building_.Renew();
  const Cancel cancel = building_.token();
  // The component may be destroyed during the wait, so its members may be touched only after this
  // has been asked.
  const Ref<QueltNavMesh> self(this);
  Own<WalkingMesh> mesh = co_await WalkingMesh::Build(area, {}, &StandsThere, cancel);
  if (!self) co_return;
  // Cleared for cancelled builds too, or no other would ever start.
  builds_ = false;
  if (cancel.Requested()) co_return;
  *mesh_ = std::move(mesh);
  ++built_;
}

std::vector<Vector3> QueltNavMesh::Route(Vector3 from, Vector3 to) {
  constexpr float Beside = 0.2f, Raised = 0.3f;  // metres
  if (!Ready()) return {};
  std::vector<Vector3> corners = (*instance_->mesh_)->Route(from, to, Reach);
  if (corners.empty()) return {};
  // The ground is looked for from 0.3 m above each corner.
  for (Vector3& corner : corners) corner = QueltMoves::Ground(corner + Up * Raised);
  std::vector<Vector3> way;
  const Vector3 aside = corners.front() - from;
  Vector3 before = from;
  // The first corner matters only if the walker stands more than 0.2 m beside it; otherwise the
  // first leg begins where the walker is.
  if (std::hypot(aside.x, aside.z) > Beside) way.push_back(before = corners.front());
  // The way ends exactly at the goal, not at the nearest place the mesh offered.
  corners.back() = to;
  for (size_t i = 1; i < corners.size(); before = corners[i++]) AddLeg(before, corners[i], way);
  return way;
}

void QueltNavMesh::Boot() {
  instance_ = Scenes::Kept().Add("QueltNavMesh").Add<QueltNavMesh>();
  *QueltRouter::Around = [](const Node& walker, Vector3 from, Vector3 to) {
    const auto* character = walker.Get<QueltCharacter>();
    const bool around =
        character && character->Def() && character->Def()->behaviour.way != CharacterBehaviour::WayStraight;
    // An empty way is also the answer for walkers that aren't characters, or whose definition
    // isn't there.
    return around ? Route(from, to) : std::vector<Vector3>();
  };
}

}  // namespace Quelt::Creator
