#include "app/activity/paths/QueltArrival.h"

#include "app/activity/paths/SeenFirst.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr float Down = 4;  // metres to the floor, at most

// The nearest that isn't somebody.
std::optional<Physics::Hit> Meets(Vector3 from, Vector3 direction, float length) {
  std::array<Physics::Hit, 32> hits;
  const size_t count = Physics::CastAll({from, direction}, hits, length, {.triggers = Physics::Filter::Pass});
  std::optional<Physics::Hit> nearest;
  for (const Physics::Hit& hit : std::span(hits).first(count)) {
    if ((nearest && hit.distance >= nearest->distance) || hit.collider->node().Above<PlayerNetworkSetup>()) continue;
    nearest = hit;
  }
  return nearest;
}

bool Arrives(const TPTexte& text) {
  const Json properties = QueltBlob::Parse(text.properties);
  const Json& point = PartOf(properties, QueltPoint::Kind);
  return PartOf(point.is_object() ? point : QueltPoint::FromOlder(properties), "spawn") == true;
}

bool In(Audience::Kinds kind, const std::vector<std::string>& groups, int32_t actor) {
  return groups.empty() ||
         std::ranges::any_of(groups, [&](const std::string& id) { return Audience{kind, id}.Contains(actor); });
}

}  // namespace

QueltArrival::Place QueltArrival::Choose(int person, int32_t actor, bool onlyTheirs) {
  std::vector<QueltPoint*> all = QueltPoints::All(), theirs, open;
  std::erase_if(all, [](const QueltPoint* point) { return !point->block().spawn; });
  const PlayersSetup& setup = QueltPlayers::Setup();
  for (QueltPoint* point : all) {
    std::vector<std::string> roles = point->block().roles, teams = point->block().teams;
    if (QueltPlayers::Ready()) {  // some may have been deleted since
      std::erase_if(roles, [&](const std::string& id) { return !setup.Role(id); });
      std::erase_if(teams, [&](const std::string& id) { return !setup.Team(id); });
    }
    if (roles.empty() && teams.empty())
      open.push_back(point);
    else if (In(Audience::Kinds::Role, roles, actor) && In(Audience::Kinds::Team, teams, actor))
      theirs.push_back(point);
  }
  std::vector<QueltPoint*>& chosen = !theirs.empty() || onlyTheirs ? theirs : !open.empty() ? open : all;
  if (chosen.empty()) return {};
  // All devices have the same order: that of the scene as it was saved.
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const auto rank = [&](const QueltPoint* point) {
    static const std::vector<TPTexte> none;
    const auto& texts = maker && maker->myTP ? maker->myTP->Textes : none;
    return std::ranges::find(texts, std::optional(point->Id()), &TPTexte::randomNumber) - texts.begin();
  };
  std::ranges::stable_sort(chosen, {}, rank);
  const int count = static_cast<int>(chosen.size());
  return {chosen[static_cast<size_t>(person % count)], person / count % Slots};
}

Vector3 QueltArrival::Around(Vector3 feet, float heading, int slot) {
  constexpr float Inner = 1.1f, Outer = 2.1f, Chest = 1.2f, Step = 0.6f, FromAbove = 1.5f;  // metres
  for (int i = 0; slot > 0 && i < Slots; ++i) {
    const int place = (slot - 1 + i) % Slots;
    const Vector3 away = Quaternion::Around(Up, heading + 90 + 60 * static_cast<float>(place)) * Forward *
                         (place < Slots / 2 ? Inner : Outer);
    if (Meets(feet + Up * Chest, away, away.Length()) || !Passage::MayGo(feet, feet + away)) continue;
    const auto floor = Meets(feet + away + Up * FromAbove, -Up, Down);
    if (floor && std::abs(floor->point.y - feet.y) < Step && !(*Parted)(feet, floor->point)) return floor->point;
  }
  return feet;
}

int QueltArrival::Person() const { return std::max(ScriptAuthority::LocalActor() - 1, 0); }

void QueltArrival::OnStart() {
  const auto* view = node().Get<NetView>();
  if (!view || !view->IsMine()) {
    SetEnabled(false);  // at once: in this frame, it would still send the person here back to the arrival
    return Destroy(*this);
  }
  startedAt_ = Clock::RealTime();
}

void QueltArrival::OnFrame() {
  if (!arrived_) return Wait();
  const double now = Clock::RealTime();
  if (*UI::QueltLoadingCover::IsShowing) nextReturn_ = now;  // what one is to see may have come only now
  if (!placedForRole_ && now < arrivedAt_ + RoleMoveSeconds && now >= nextRoleTry_) FollowRole();
  if (now >= nextReturn_) KeepReturn();
}

// The points come with the things of the scene, and so do areas: until then one stands somewhere, behind the cover.
void QueltArrival::Wait() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const bool loaded = !maker || maker->IsSceneFullyLoaded || Clock::RealTime() > startedAt_ + GiveUpSeconds;
  const auto wanted = maker && maker->myTP ? std::ranges::count_if(maker->myTP->Textes, &Arrives) : 0;
  const auto here = std::ranges::count_if(QueltPoints::All(), [](auto* point) { return point->block().spawn; });
  if (!loaded && (!maker->myTP || here < wanted || (*Awaits)(*maker->myTP))) return;
  arrived_ = true;
  arrivedAt_ = Clock::RealTime();
  if (const Place place = Choose(Person(), ScriptAuthority::LocalActor()); place.point)
    Arrive(place, true);
  else
    SpreadHere();
}

// People who are taken back to the start, as for a new session, have their own place again.
void QueltArrival::SpreadHere() {
  Vector3 here = node().position();
  if (const auto floor = Meets(here + Up * 0.1f, -Up, Down)) here = floor->point;  // they may still be falling onto it
  const Vector3 place = Around(here, node().rotation().ToEuler().y, Person() % Slots);
  PlayerMovement* movement = PlayerMovement::Instance();
  if (movement && Distance(place, here) > 0.1f) movement->changeMyPosition(place);
  if (SpawnManager* spawner = SpawnManager::Instance.Get()) spawner->spawnPosition.position = place;
}

void QueltArrival::Arrive(const Place& at, bool move) {
  const Vector3 feet = Around(at.point->Position(), at.point->Yaw(), at.slot);
  if (SpawnManager* spawner = SpawnManager::Instance.Get()) spawner->spawnPosition = {feet, at.point->Yaw()};
  if (!move) return;
  PlayerMovement::Stand(feet, at.point->Yaw());
  Log::Info("[QueltArrival] Arrived at point " + at.point->Name());
}

// A role that one is given soon after coming takes one to its point, once.
void QueltArrival::FollowRole() {
  nextRoleTry_ = Clock::RealTime() + 1;
  const Place place = Choose(Person(), ScriptAuthority::LocalActor(), true);
  if (!place.point) return;
  placedForRole_ = true;
  Arrive(place, true);
}

// Keeps the place to which the reset button and the next session return.
void QueltArrival::KeepReturn() {
  nextReturn_ = Clock::RealTime() + 2;
  if (const Place place = Choose(Person(), ScriptAuthority::LocalActor()); place.point)
    Arrive(place, false);
  else
    LookAtNewest();
}

void QueltArrival::LookAtNewest() {
  SpawnManager* spawner = SpawnManager::Instance.Get();
  if (!spawner) return;
  SpawnManager::Place& start = spawner->spawnPosition;
  if (!entrance_) entrance_ = start.heading;
  const bool isCovered = *UI::QueltLoadingCover::IsShowing;
  if (isCovered) start.position = node().position();  // what came after them may have moved them aside
  const float heading = SeenFirst::HeadingFrom(start.position).value_or(*entrance_);
  if (std::abs(WrapDegrees(heading - start.heading)) < 1) return;
  start.heading = heading;
  if (isCovered) PlayerMovement::Stand(node().position(), heading);
}

}  // namespace Quelt::Creator
