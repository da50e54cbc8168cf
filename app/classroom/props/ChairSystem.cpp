#include "app/classroom/props/ChairSystem.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/seats/QueltSitting.h"
#include "app/network/FixedViews.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/Leading.h"
#include "app/room/RoomTool.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/Random.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::QueltCreatorNet, Quelt::Creator::QueltSitting, Quelt::Creator::SeatPlaces;

namespace {
bool CharacterSitsAt(Vector3 hips) {
  constexpr float Beside = 0.5f, Above = 1;  // metres
  return std::ranges::any_of(Quelt::Creator::QueltCharacter::Present(), [&](const auto* one) {
    const Vector3 way = one->node().position() - hips;
    return one->Shown() && one->Sits() && std::hypot(way.x, way.z) < Beside && std::abs(way.y) < Above;
  });
}
}  // namespace

bool Chair::CanSit() const {
  return system && node().shown() && system->Free(number) && !CharacterSitsAt(node().position());
}

// The person on the chair gets up when the room is set in another way.
void Chair::OnDisable() {
  if (system) QueltSitting::SeatChanged(*system);
}

// ---- its chairs

void ChairSystem::OnCreate() {
  Here = this;
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::Chairs);
  view.calls.Add("RPC_SitRandom", this, &ChairSystem::RPC_SitRandom);
  view.calls.Wait();  // what the room has kept is told at once, maybe before the chairs stand
  Surroundings::Stands->Listen(this, &ChairSystem::Build);
  Surroundings* ground = Surroundings::Here.Get();
  if (ground && ground->Plan() && &ground->node().scene() == &node().scene()) Build(*ground);
}

void ChairSystem::Build(Surroundings& ground) {
  if (std::ranges::any_of(chairs, [](const Ref<Chair>& one) { return bool(one); })) return;
  chairs.clear();  // those of surroundings that their makers have taken away
  for (const FurnishedSpace::Thing& thing : ground.Plan()->Furniture()) {
    Node* parent = thing.arrangement.empty() ? &ground.node() : ground.node().Child(thing.arrangement);
    const bool around = thing.round && thing.seats.size() > 1;  // with their backs to its middle
    for (const Vector3 hips : thing.seats) {
      Node& seat = parent->AddChild("Chair");
      const Vector3 out = hips - thing.center;
      const float heading = around ? std::atan2(out.x, out.z) * ToDegrees : thing.heading;
      seat.SetLocalPose(hips, Quaternion::Around(Up, heading), One);
      chairs.emplace_back(seat.Add<Chair>([&](Chair& made) {
        made.system = this;
        made.number = static_cast<int>(chairs.size());
        made.hasFront = !thing.round || around;
      }));
    }
  }
  node().Get<NetView>()->view().calls.GoOn();
}

int ChairSystem::PlaceKey(int place) const {
  const Chair* chair = chairs[static_cast<size_t>(place)].Get();
  return chair && chair->node().shown() ? place : -1 - place;
}

bool ChairSystem::HasFront(int place) const {
  const Chair* chair = chairs[static_cast<size_t>(place)].Get();
  return !chair || chair->hasFront;
}

Node& ChairSystem::ChairNode(int chair) const {
  const Ref<Chair>& one = chairs[static_cast<size_t>(chair)];
  return one ? one->node() : node();
}

// ---- who plays here

int ChairSystem::CurrentChair() const {
  const Place held = QueltSitting::Now();
  return held.seat == this ? held.place : -1;
}

void ChairSystem::SitDown(int chair) {
  if (chair >= 0 && chair < PlaceCount() && PlaceKey(chair) == chair && chairs[static_cast<size_t>(chair)]->CanSit())
    QueltSitting::SitDown(*this, chair);
}

void ChairSystem::StandUp() {
  if (CurrentChair() >= 0) QueltSitting::StandUp();
}

// ---- everybody

void ChairSystem::MakeEveryoneSit(bool sit) {
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const NetView* body = me ? me->node().Get<NetView>() : nullptr;
  node().Get<NetView>()->Keep("RPC_SitRandom", int32_t{body ? body->id() : 0}, sit);
}

void ChairSystem::RPC_SitRandom(int32_t, bool sit, const SentBy& by) {
  order_ = by.at;
  if (!by.sender || !by.sender->local) Obey(sit, by.at).Forget();
}

Task<> ChairSystem::Obey(bool sit, uint64_t order) {
  constexpr float AskAgain = 0.5f;
  while (!Ended() && !PlayerNetworkSetup::Instance)
    co_await RealSeconds(AskAgain);  // who has just come isn't there yet
  if (Ended() || order != order_) co_return;
  if (!sit) co_return StandUp();
  co_await SitRandomly(order);
}

// All draw the same lots from the same order, so that each has a chair alone. Somebody may still have sat down there at
// that moment: then one looks for another.
Task<> ChairSystem::SitRandomly(uint64_t order) {
  constexpr int Tries = 5;
  constexpr float Settled = 1;  // seconds until the room has told who was first
  for (int i = 0; i < Tries; ++i) {
    if (Ended() || order != order_ || QueltSitting::IsSitting()) co_return;
    const int chair = Draw(i == 0 ? order : 0);
    if (chair < 0) co_return;
    QueltSitting::SitDown(*this, chair);
    co_await RealSeconds(Settled);
  }
}

int ChairSystem::Draw(uint64_t order) const {
  std::vector<int> free;
  for (int i = 0; i < PlaceCount(); ++i) {
    if (PlaceKey(i) == i && !Taken(i)) free.push_back(i);
  }
  size_t mine = 0;
  if (order) {
    Random(order).Shuffle(free);
    for (const RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
      if (player == QueltCreatorNet::Me()) break;
      if (QueltCreatorNet::Info(player, InfoKey).empty()) ++mine;
    }
  } else {
    Random::Shared().Shuffle(free);
  }
  for (size_t i = 0; i < free.size(); ++i) {
    const int chair = free[(mine + i) % free.size()];
    // Not behind a closed door. Whoever looks at something closely, or reads, sits down like all others.
    if (!HeldByOthers() && QueltSitting::MayReach(*this, chair)) return chair;
  }
  return -1;
}

void ChairSystem::AddTools() {
  const auto add = [](const char* name, const char* icon, const char* key, bool sit) {
    RoomTools::Add({.id = name,
                    .icon = icon,
                    .label = key,
                    .press =
                        [sit] {
                          if (Here) Here->MakeEveryoneSit(sit);
                        },
                    .shown = [] { return Here.Get() && !Here->chairs.empty() && Leading::May(); }});
  };
  add("EverybodySits", "event_seat", "chairs.sit", true);
  add("EverybodyStands", "directions_walk", "chairs.stand", false);
}
