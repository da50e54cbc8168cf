/*
 * Runs a gate while people play or build. OnLateFrame drives it: it builds the look when needed,
 * lets ReadRules refresh what the player here may do, moves progress_ towards open or closed, and
 * hands over to Follow, which bars the way and deals with bumps, keys and turnstiles. Using a key
 * or a turnstile only sends a request; the gate acts on the answer once the shared state shows it.
 * The look must exist before the steps after it, which use it without asking.
 */
#include "app/activity/gates/QueltGate.h"

#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/gates/TurnstileState.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZoneHud.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/space/media/QueltElementTraits.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// A quarter of AskEvery, 0.25 seconds, also spaces out the reports of having left a turnstile.
constexpr double BumpEvery = 4, NoticeEvery = 0.2, AskEvery = 1;     // seconds
constexpr float CharacterReach = 2.4f, Nearby = 2.5f, Chest = 0.9f;  // metres
// Of who plays here. Whoever leans against a gate stands a little farther away than that: they are not in it.
constexpr float BodyRadius = 0.28f, CloseTo = 0.55f;  // metres

int MyNumber() { return Net::Me() ? Net::Me()->actor : 0; }

// Asked by all gates in one frame.
std::optional<Vector3> Feet() {
  struct Known {
    int64_t frame = -1;
    std::optional<Vector3> feet;
  };
  static PerRun<Known> known;
  // The exchange stores this frame and gives back the one before, so the first gate to ask in a
  // frame looks the feet up and the others reuse them. No feet is remembered as well.
  if (std::exchange(known->frame, Clock::Frame()) != Clock::Frame()) known->feet = MyFeet();
  return known->feet;
}

}  // namespace

bool QueltGate::HidesWords() const { return dynamic_cast<const TPTexte*>(element().objectData.get()); }
int QueltGate::PassCount() const { return TurnstileState::Of(Id()).n; }

// A rule that says no to this player outweighs a key, so it counts as if the gate had none. Where
// there is no rule at all, the comparison with false fails and the key stands.
std::string QueltGate::KeyFor(const RoomPlayer* player) const {
  const bool never = QueltPlayers::GateRule(Id(), player) == false;
  return IsTurnstile() || never ? std::string() : block().key.value_or("");
}

bool QueltGate::IsOpenFor(const RoomPlayer* player) const {
  return GateState::IsOpenFor(Id(), player, block().StartsOpen());
}

std::string QueltGate::StateWords() const {
  if (!GateState::IsOpenForAll(Id(), block().StartsOpen())) return UI::QueltLoc::Get("gates.state.closed");
  return IsTurnstile() ? UI::QueltLoc::Get("gates.state.passed", {PassCount()}) : UI::QueltLoc::Get("gates.state.open");
}

// ---- as it is placed

void QueltGate::OnBlock() {
  // Only marks the look as outdated; the next OnLateFrame builds it. A read_ of 0 stands for rules
  // not read yet, which relies on *rules_ being something else.
  drawn_ = false;
  read_ = 0;
  if (auto* traits = node().Get<QueltElementTraits>()) traits->Wear();
  (*Changed)();
}

void QueltGate::OnShown() {
  // New content brings new nodes, so a look built on the old ones has to be made again.
  element().ContentBuilt.Listen(this, [this] { drawn_ = false; });
  (*Changed)();
}

void QueltGate::OnHidden() { (*Changed)(); }

void QueltGate::OnDestroy() { *look_ = nullptr; }

Vector3 QueltGate::Middle() const {
  return *look_ ? node().world().Point((*look_)->body().center()) : node().position();
}

// ---- whom it lets through

void QueltGate::ReadRules() {
  // Does nothing until *rules_ changes, so a frame without news costs one comparison.
  if (std::exchange(read_, *rules_) == *rules_) return;
  may_.open = IsOpenFor();
  may_.host = block().admins != GateBlock::Same && QueltPlayers::HostsHere();
  may_.key = QueltBag::CountOf(nullptr, KeyFor(nullptr)) > 0;
  const bool openForAll = GateState::IsOpenForAll(Id(), block().StartsOpen());
  // The first reading only sets the starting point: a gate that is open from the start doesn't
  // report that it opened.
  const std::optional<bool> before = std::exchange(wasOpenForAll_, openForAll);
  if (!before || *before == openForAll) return;
  openForAll ? OnOpened() : OnClosed();
  QueltNavMesh::Soon(1);  // ways lead through it now, or no longer
  (*Changed)();
}

// Straight from feet to feet, at the height of the chest. Who was let into a turnstile, or stands in a door that shuts,
// has nothing in the way: here as for the body.
bool QueltGate::Bars(Vector3 from, Vector3 to) const {
  // An open turnstile still bars those it hasn't admitted, so there only a host passes outright;
  // for the one admitted, the blocker is off.
  if (!*look_ || (IsTurnstile() ? may_.host : may_.Any())) return false;
  const Collider* blocker = (*look_)->blocker();
  if (!blocker || !blocker->enabled()) return false;
  const Matrix4 into = node().world().Inverse();
  const Bounds& body = (*look_)->body();
  const Vector3 a = into.Point(from + Up * Chest), b = into.Point(to + Up * Chest), way = b - a;
  // The part of the way, from 0 to 1, that lies within the body on all axes so far. Going from z
  // -1 to 1 through a body from -0.1 to 0.1 gives 0.45 to 0.55, which bars. Stopping at -0.5 gives
  // 1.8 to 2.2: first passes last, and the way is free.
  float first = 0, last = 1;
  for (int axis = 0; axis < 3; ++axis) {
    // No movement along this axis, so dividing would fail: either the way lies between the two
    // faces throughout or it misses the body.
    if (std::abs(way[axis]) < 1e-6f) {
      if (a[axis] < body.min[axis] || a[axis] > body.max[axis]) return false;
      continue;
    }
    const float low = (body.min[axis] - a[axis]) / way[axis], high = (body.max[axis] - a[axis]) / way[axis];
    first = std::max(first, std::min(low, high));
    last = std::min(last, std::max(low, high));
  }
  return first <= last;
}

bool QueltGate::AnyBars(Vector3 from, Vector3 to) {
  return std::ranges::any_of(Present(), [&](const QueltGate* gate) { return gate->Bars(from, to); });
}

bool QueltGate::CharacterComes() {
  if (!block().forCharacters || IsTurnstile() || block().kind == GateBlock::Wall) return false;
  const double now = Clock::RealTime();
  // Looks around every 0.2 seconds at most and repeats its last answer in between.
  if (now < nextLook_) return coming_;
  nextLook_ = now + NoticeEvery;
  const Vector3 middle = Middle();
  coming_ = std::ranges::any_of(QueltRecords::All("character"), [&](const RuntimeMadeObject* one) {
    const Vector3 way = one->node().position() - middle;
    return one->node().shown() && Vector2{way.x, way.z}.Length() <= CharacterReach;
  });
  return coming_;
}

// ---- each frame: one that stands still, far from who plays here, costs next to nothing

std::optional<QueltGate::Near> QueltGate::WhereIAm() const {
  const std::optional<Vector3> feet = Feet();
  if (!feet) return std::nullopt;
  const Bounds& body = (*look_)->body();
  // A rough test before the exact one: with a longest side of 3, reach is 5.5, and whoever is over
  // 11 metres from the node is dismissed without turning their position into the gate's frame.
  const float reach = Nearby + std::max({body.size().x, body.size().y, body.size().z});
  if ((*feet - node().position()).LengthSquared() > reach * reach * 4) return std::nullopt;
  const Vector3 seen = node().world().Inverse().Point(*feet);
  const auto within = [&](float more) {
    return seen.x > body.min.x - more && seen.x < body.max.x + more && seen.z > body.min.z - more &&
           seen.z < body.max.z + more && seen.y > body.min.y - 2 && seen.y < body.max.y;
  };
  if (!within(Nearby)) return std::nullopt;
  // Inside keeps the gate from shutting on someone; close is what counts as a bump.
  return Near{seen, within(BodyRadius), within(CloseTo)};
}

void QueltGate::OnLateFrame() {
  const bool editing = EditMode::IsOn();
  if (!drawn_ || editing != editing_) {
    drawn_ = true;
    editing_ = editing;
    // A preview belongs to one look and one stay in the editor, so it ends with either.
    preview_.reset();
    if (!*look_) *look_ = Make<GateLook>(*this);
    (*look_)->Build(editing);
    (*look_)->Open(progress_);  // it may stand open already
    read_ = 0;
  }
  ReadRules();
  // Being a host isn't asked here, so that alone doesn't make the gate swing open. In the editor
  // only a preview opens it.
  target_ = editing ? preview_.value_or(false) : !IsTurnstile() && (may_.open || may_.key || CharacterComes());
  const float time = Clock::Delta();
  if (const float goal = target_ ? 1.0f : 0.0f; progress_ != goal) {
    // At least 0.1 seconds, so that 0 doesn't divide. With 2 seconds and frames of 0.02, each step
    // is 0.01; the clamp shortens the last one so it doesn't overshoot.
    const float step = time / std::max(block().opens.seconds, 0.1f);
    progress_ += std::clamp(goal - progress_, -step, step);
    (*look_)->Open(progress_);
  }
  if (editing)
    soundedOpen_.reset();
  else if (const auto before = std::exchange(soundedOpen_, target_); before && *before != target_ && block().sound)
    CreatorSounds::PlayAt(*block().sound, Middle());
  // Nobody counts as near while editing, which also switches off bumps, keys and turnstile
  // requests.
  const std::optional<Near> near = editing ? std::nullopt : WhereIAm();
  Follow(near, editing);
  if (!editing) return;
  (*look_)->Say(CreatorMarkers::Shown() ? Name() + " · " + StateWords() : "");
}

void QueltGate::Follow(const std::optional<Near>& near, bool editing) {
  if (IsTurnstile()) {
    // Fetched only when needed. This test must leave passes_ alone, because the exchange below has
    // to see the old value.
    const TurnstileState state =
        near || (*look_)->turning() || passes_ != *rules_ ? TurnstileState::Of(Id()) : TurnstileState();
    if (near || (*look_)->turning() || std::exchange(passes_, *rules_) != *rules_) {
      WatchPasses(state);
      (*look_)->Turn(Clock::Delta(), state.n);
    }
    const bool passing = state.Has(MyNumber());
    Bar(!editing && !passing && !may_.host, near, editing);
    if (near && !may_.host) GoThroughTurnstile(*near, state);
    if (near && !passing && !may_.host && !may_.open) Bump(*near);
    return;
  }
  const bool shut = !editing && !may_.Any();
  // A closing gate bars only from halfway on. One that opens for characters bars at once, since it
  // may stand open for them while the player isn't let through.
  Bar(shut && (progress_ < 0.5f || block().forCharacters), near, editing);
  if (near && shut) Bump(*near);
  if (near && may_.key && block().useKey && !may_.open && !may_.host)
    UseKey(*near);
  else
    keySide_ = 0;
  // The key is spent only when the gate is really open for the player, not when it was asked to
  // be.
  if (may_.open && std::exchange(unlocking_, false)) SpendKey();
}

// It never shuts inside who plays here.
void QueltGate::Bar(bool bars, const std::optional<Near>& near, bool editing) {
  const Collider* blocker = (*look_)->blocker();
  if (bars && near && near->inside && blocker && !blocker->enabled()) bars = false;
  (*look_)->Bar(bars, editing);
}

void QueltGate::Bump(const Near& near) {
  const double now = Clock::RealTime();
  if (now - bumpedAt_ < BumpEvery || !near.close) return;
  if (!HeadsetOrigin::Current.Get()) {
    const PlayerMovement* me = PlayerMovement::Instance();
    if (!me || me->CurrentMoveSpeed < 0.1f) return;
    const Vector3 way = node().world().Inverse().Direction(me->node().forward());
    const Bounds& body = (*look_)->body();
    // From the feet to the nearest point of the body. Walking must point within about 72 degrees
    // of it, a cosine of 0.3, unless the feet are within a centimetre; so brushing past isn't a
    // bump.
    const Vector3 nearest = Min(Max(near.feet, body.min), body.max) - near.feet;
    const Vector2 to{nearest.x, nearest.z}, ahead{way.x, way.z};
    if (to.Length() > 0.01f && Dot(to, ahead) < 0.3f * to.Length() * ahead.Length()) return;
  }
  bumpedAt_ = now;
  // Handed on to be asked later, when the gate may have opened or be gone; hence the Ref.
  const auto isBarred = [gate = Ref<QueltGate>(this)] {
    return gate && !gate->may_.open && !gate->may_.host && (gate->IsTurnstile() || !gate->may_.key);
  };
  QueltZoneHud::Blocked(Name(), block().message.Get(), isBarred);
  OnBumped(std::to_string(MyNumber()));
  (*Bumped)(*this);
}

// People who go in and come out on the same side keep the key, as do those who walk around the gate. Without the key
// they would be locked in: so the gate first opens for them, until it closes again by itself.
void QueltGate::UseKey(const Near& near) {
  const Bounds& body = (*look_)->body();
  // The shorter side on the floor is the way through. For a gate 3 wide, aside may reach 1.7;
  // beyond that the side is forgotten, so walking around it is no crossing. Going from -0.1 to 0.1
  // along the way is.
  const bool wide = body.size().x >= body.size().z;
  const float along = wide ? near.feet.z - body.center().z : near.feet.x - body.center().x;
  const float aside = wide ? near.feet.x - body.center().x : near.feet.z - body.center().z;
  const float half = std::max(body.size().x, body.size().z) / 2;
  if (std::abs(along) > 1.5f || std::abs(aside) > half + 0.2f) return void(keySide_ = 0);
  const int side = along < 0 ? -1 : 1, before = std::exchange(keySide_, side);
  if (before == 0 || before == side) return;
  keySide_ = 0;
  unlocking_ = true;
  Net::Request("gate.key", Json{{"id", Id()}});
}

void QueltGate::SpendKey() {
  const std::vector<ItemUnit> used = QueltBag::Remove(KeyFor(nullptr), 1);
  if (!used.empty()) UI::PlayNotice::Show(UI::QueltLoc::Get("gates.key.used", {used.front().Name()}));
}

// ---- a turnstile

void QueltGate::GoThroughTurnstile(const Near& near, const TurnstileState& state) {
  const Vector3 feet = near.feet;
  const bool inBox =
      feet.y > -0.5f && feet.y < 2 && std::abs(feet.z) <= 0.9f && std::abs(feet.x) <= block().Width() / 2 + 0.1f;
  const int side = feet.z < 0 ? -1 : 1;
  const double now = Clock::RealTime();
  // Those admitted report once they leave the box, and count as passed only if they come out
  // opposite to where they entered. Others may ask from inside it, and where it goes one way, only
  // from the side of negative z.
  if (state.Has(MyNumber())) {
    if (inBox || now - askedAt_ < AskEvery / 4) return;
    askedAt_ = now;
    Net::Request("gate.ts.done", Json{{"id", Id()}, {"passed", entrySide_ != 0 && side != entrySide_}});
    entrySide_ = 0;
  } else if (inBox && may_.open && now - askedAt_ >= AskEvery &&
             (side < 0 || block().turnstile.direction == TurnstileRules::BothWays)) {
    askedAt_ = now;
    entrySide_ = side;
    Net::Request("gate.ts.ask", Json{{"id", Id()}});
  }
}

void QueltGate::WatchPasses(const TurnstileState& state) {
  // The first count is only remembered, so earlier passes aren't reported. A rise from 3 to 5
  // between two looks gives one event, not two.
  const std::optional<int> before = std::exchange(counted_, state.n);
  if (!before || state.n <= *before) return;
  OnPassed(std::to_string(state.l));
  (*Passed)(*this, Net::WhoIs(state.l));
}

}  // namespace Quelt::Creator
