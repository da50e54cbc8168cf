/*
 * Turns an order to follow a path, go to a place, pause or stop into a MoveState, and passes it on
 * by one of two ways: the room's record, kept as text for each thing, or a personal script effect.
 * Both lead to QueltMover::Apply, through the callback that Boot gives the record and through
 * ApplyPersonal. A new move waits for the thing to be let go before it takes its start time and
 * its way. Changes to a move that plays are applied here first and then kept. Boot has to run
 * before anything is written, since it makes the record.
 */
#include "app/activity/paths/QueltMoves.h"

#include "app/activity/flow/ThingInfo.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/paths/QueltRouter.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/world/EffectsForOne.h"
#include "app/blocks/world/PutBack.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/physics/MovedInStep.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

// Seconds. A hold is looked at five times a second, and after two minutes the waiting ends even if
// the thing is still held.
constexpr float LetGoSeconds = 120, LooksAgain = 0.2f;
constexpr float FromAbove = 0.5f, GroundWithin = 6, Same = 0.01f;  // metres

PerRun<Own<ThingInfo>> moves;
// Keep compares against this, so that a rehearsal which reaches its end leaves nothing behind for
// the player's return.
PerRun<std::string> rehearsed;  // the id of a move

// Ends without saying why: let go, out of time or destroyed. Callers have to look at the thing
// again afterwards.
Task<> UntilLetGo(Ref<Node> thing) {
  const double until = Clock::RealTime() + LetGoSeconds;
  while (thing && Clock::RealTime() < until) {
    const auto* sync = thing->Get<QueltNetworkTransform>();
    if (!sync || !sync->IsHeld()) co_return;
    co_await RealSeconds(LooksAgain);
  }
}

std::vector<MoveState::Place> Rounded(const std::vector<Vector3>& places) {
  std::vector<MoveState::Place> rounded;
  for (Vector3 place : places) rounded.push_back({MoveState::Rounded(place)});
  return rounded;
}

// Where the move begins, and how high the thing floats above that. Walkers stand on the ground; other things keep their
// height above the way, so a lift goes down again as far as it went up.
Vector3 StartMoving(Node& thing, MoveState& state) {
  const Vector3 here = thing.position();
  const bool walks = thing.Get<IMover>();
  // A glider still near the end of its last move keeps that move's lift. Say a path took it from
  // the ground up to 3 m with no lift: measured anew, it would get a lift of 3 and a way that
  // begins on the ground. So it begins at 3 with a lift of 0.
  if (const std::optional<float> lift = walks ? std::nullopt : QueltMover::Of(thing).Lift()) {
    state.lift = *lift;
    return here - Up * *lift;
  }
  const Vector3 ground = QueltMoves::Ground(here, &thing);
  // The ground is looked for from half a metre above the thing, so it can be found higher than the
  // thing itself. The lift is then 0, not negative.
  if (!walks) state.lift = std::max(0.0f, here.y - ground.y);
  return ground;
}

std::vector<Vector3> WayTo(Node& thing, Vector3 place, MoveState& state) {
  std::vector<Vector3> lead{StartMoving(thing, state)};
  for (Vector3 next : QueltRouter::Route(lead.front(), place, &thing)) lead.push_back(next);
  // The route may be empty or stop short. The place itself is added unless the way already ends
  // within a centimetre of it.
  if (Distance(lead.back(), place) > Same) lead.push_back(place);
  return lead;
}

// ApplyPersonal reads the two parts back in this order: the thing's key, then the state as text.
std::string Payload(const Node& thing, const MoveState& state) {
  return WriteJson(Json::array({ThingInfo::KeyOf(&thing), state.Write()}));
}

// Call it after the last wait: t0 is the present on the room's clock, and seconds spent waiting
// after it would count as part of the move.
MoveState Begin(Node& thing, const char* kind) {
  MoveState state;
  state.kind = kind;
  state.speed = QueltMover::Of(thing).Driver().NormalSpeed();
  state.t0 = QueltMover::Now();
  return state;
}

}  // namespace

// The ray starts 0.5 m above the place and is 6 m long, so it finds ground down to 5.5 m below.
// From a height of 2, a hit at distance 2.5 gives 0. Where nothing is hit, the place comes back
// unchanged.
Vector3 QueltMoves::Ground(Vector3 place, const Node* beside) {
  Vector3 ground = place;
  float nearest = GroundWithin;
  for (const Physics::Hit& hit :
       Physics::CastAll({place + Up * FromAbove, -Up}, GroundWithin, {.triggers = Physics::Filter::Pass})) {
    // Hits are compared by distance, so their order doesn't matter. The colliders of the thing
    // itself don't count as its ground.
    if (hit.distance >= nearest || (beside && hit.collider->node().IsBelow(*beside))) continue;
    nearest = hit.distance;
    ground.y = hit.point.y;
  }
  return ground;
}

// The "@" tells a driver's Hold that this is the pose of a point and not a motion's name. An
// unknown id and a point without a pose both give an empty text.
std::string QueltMoves::PoseOf(std::string_view pointId) {
  for (const QueltPoint* point : QueltPoints::All()) {
    if (!pointId.empty() && point->Id() == pointId) {
      const std::string pose = point->block().pose.value_or("");
      return pose.empty() ? pose : "@" + pose;
    }
  }
  return {};
}

// ---- sending things off

Task<std::string> QueltMoves::Follow(Ref<Node> thing, Ref<QueltPath> path, std::string repeat, float pace,
                                     Audience audience, const ScriptRun* run, bool fromNearest) {
  if (!thing || !path || path->block().stops.empty()) co_return "";
  // Copied before the first wait, because the caller's run may be gone by the time this goes on.
  const std::optional<ScriptRun> cause = run ? std::optional(*run) : std::nullopt;
  co_await UntilLetGo(thing);
  // Thing and path may have been destroyed, and the stops taken away, during the wait. The choice
  // of the first stop below needs at least one.
  if (!thing || !path || path->block().stops.empty()) co_return "";
  MoveState state = Begin(*thing, MoveState::Follow);
  const PathBlock& block = path->block();
  state.path = path->Id();
  state.pace = std::clamp(pace, 0.05f, 10.0f);
  state.shape = block.shape;
  state.repeat = repeat.empty() ? block.repeat : repeat;

  const std::vector<Vector3> places = path->StopPositions();
  const auto away = [&](Vector3 place) { return Distance(place, thing->position()); };
  const size_t first =
      fromNearest ? static_cast<size_t>(std::ranges::min_element(places, {}, away) - places.begin()) : 0;
  // The stops are stored in the order in which they are visited, and the mover adds this number to
  // get back to the path's own. With 4 stops and first = 2 the order is 2, 3, 0, 1, and the move's
  // stop 3 is the path's (3 + 2) % 4 = 1.
  if (first) state.first = static_cast<int32_t>(first);
  for (size_t i = 0; i < places.size(); ++i) {
    const size_t at = (first + i) % places.size();
    const StopDef& stop = block.stops[at];
    const std::string anim = stop.anim && !stop.anim->empty() ? *stop.anim : PoseOf(stop.point.value_or(""));
    if (!anim.empty()) {
      if (!state.anims) state.anims.emplace();
      // Fills the stops before this one with "no motion", so that an entry has the same index as
      // its stop. If only stop 2 has a motion, the list grows to two empty entries and then this
      // one.
      state.anims->resize(i);
      state.anims->emplace_back(anim);
    }
    // Place and face are taken as they are now. A stop's pace of 0 or less means the usual one, 1;
    // others are kept between 0.25 and 3.
    state.stops.push_back({{MoveState::Rounded(places[at])},
                           stop.wait,
                           stop.pace > 0 ? std::clamp(stop.pace, 0.25f, 3.0f) : 1,
                           path->FaceAngle(stop)});
  }
  // Leads from the thing to the first stop. Unlike in WayTo, the stop itself isn't added, since it
  // is already among the stops.
  std::vector<Vector3> lead{StartMoving(*thing, state)};
  for (Vector3 place : QueltRouter::Route(lead.front(), places[first], &*thing)) lead.push_back(place);
  state.lead = Rounded(lead);
  Send(*thing, state, audience, cause ? &*cause : nullptr);
  co_return state.id;
}

Task<std::string> QueltMoves::GoTo(Ref<Node> thing, Vector3 place, Way way, Audience audience, const ScriptRun* run) {
  const std::optional<ScriptRun> cause = run ? std::optional(*run) : std::nullopt;
  if (thing) co_await UntilLetGo(thing);
  if (!thing) co_return "";
  MoveState state = Begin(*thing, MoveState::GoTo);
  const std::vector<Vector3> lead = WayTo(*thing, place, state);
  if (way.stroll) state.stroll = true;
  state.pace = way.pace;
  // A wished duration replaces the pace: 7 m in 2.5 s is 2.8 m a second, which at a speed of 1.4
  // makes a pace of 2.
  if (way.seconds > 0.05f) {
    const float length = PathLine::Build(lead, PathBlock::Straight, false).Length();
    state.pace = length / way.seconds / std::max(state.speed, 0.01f);
  }
  state.face = way.face;
  if (!way.anim.empty()) state.endAnim = way.anim;
  state.lead = Rounded(lead);
  Send(*thing, state, audience, cause ? &*cause : nullptr);
  co_return state.id;
}

// The point's facing and pose replace those in the way. The point is read before any waiting, so
// it needn't outlive this call.
Task<std::string> QueltMoves::GoTo(Ref<Node> thing, const QueltPoint& point, Way way, Audience audience,
                                   const ScriptRun* run) {
  way.face = point.Yaw();
  way.anim = PoseOf(point.Id());
  return GoTo(std::move(thing), point.Position(), std::move(way), std::move(audience), run);
}

Task<> QueltMoves::Rehearse(Ref<Node> thing, Vector3 place, float face) {
  constexpr float ShownWithin = 5, Looks = 1.2f;  // seconds
  if (!thing) co_return;
  const Vector3 before = thing->position();
  const Quaternion turned = thing->rotation();
  MoveState state = Begin(*thing, MoveState::GoTo);
  state.lead = Rounded(WayTo(*thing, place, state));
  state.face = face;
  // Set before the move is applied, since the mover may hand it to Keep as soon as it ends.
  rehearsed = state.id;
  {
    const MovedInStep alone(*thing, true);
    QueltMover& mover = QueltMover::Of(*thing);
    const std::optional<MoveState> known = mover.Current();
    const bool personal = mover.personal();
    mover.Apply(state, true);
    co_await mover.WaitFor(state.id, {}, ShownWithin);
    co_await RealSeconds(Looks);
    if (!thing || !mover.Current() || mover.Current()->id != state.id) co_return;  // something else moves it now
    // An earlier move comes back only if it had ended; one that was under way is dropped. Applying
    // it can pose the thing at that move's end, so its old place and rotation are set after this.
    mover.Apply(known && known->done ? known : std::nullopt, personal);
  }
  thing->SetPosition(before);
  thing->SetRotation(turned);
}

// Doesn't touch the mover itself: that hears of the move from the record's callback or from
// ApplyPersonal.
void QueltMoves::Send(Node& thing, const MoveState& state, const Audience& audience, const ScriptRun* run) {
  const auto* sync = thing.Get<QueltNetworkTransform>();
  if (audience.IsPersonalFor(run) || (sync && sync->KeepsOwnCopy())) {
    ScriptEffects::Send(PersonalEffect, Payload(thing, state), audience, run);
  } else {
    Write(thing, state);
  }
}

// ---- the move that plays

void QueltMoves::Rewrite(QueltMover& mover, const MoveState& state) {
  // Read before Apply, which sets it anew: a change stays with those who saw the move so far.
  const bool personal = mover.personal();
  mover.Apply(state, personal);
  Keep(mover.node(), state, personal);
}

void QueltMoves::Pause(Node& thing, std::optional<int32_t> holder, std::optional<double> seconds) {
  auto* mover = thing.Get<QueltMover>();
  // If a thing is paused while somebody holds it, it stays paused when they let go.
  const bool letGoOn = mover && mover->IsPaused() && mover->Current()->holder && !holder;
  if (!mover || (!mover->IsMoving() && !letGoOn)) return;
  // A copy keeps id, path and kind, by which Apply knows the same move and keeps its plan and
  // whoever waits for it.
  MoveState state = *mover->Current();
  state.paused = mover->Elapsed();
  // A moment on the room's clock, not a duration, so it means the same on every device.
  state.until = seconds ? std::optional(QueltMover::Now() + *seconds) : std::nullopt;
  state.holder = holder;
  Rewrite(*mover, state);
}

void QueltMoves::Resume(Node& thing) {
  auto* mover = thing.Get<QueltMover>();
  if (!mover || !mover->IsPaused()) return;
  MoveState state = *mover->Current();
  // Moves the start so that the pause doesn't count. Paused after 12 s and resumed at 100, the
  // move now began at 88 and goes on from its 12th second.
  state.t0 = QueltMover::Now() - *state.paused;
  state.paused = state.until = std::nullopt;
  state.holder = std::nullopt;
  Rewrite(*mover, state);
}

void QueltMoves::Stop(Node& thing) {
  auto* mover = thing.Get<QueltMover>();
  if (!mover || !mover->Current()) return;
  MoveState state;
  state.kind = MoveState::GoTo;
  state.t0 = QueltMover::Now();
  state.speed = 1;
  // Replaces the move by one that has already ended where the thing is, so Apply poses it there
  // and releases those who wait.
  state.done = true;
  if (mover->Current()->done) state.endAnim = mover->Current()->endAnim;  // who sits there stays seated
  state.lift = mover->Current()->lift;
  // The mover adds the lift again: a thing at height 3 with a lift of 2 gets a way at height 1.
  state.lead = Rounded({thing.position() - Up * state.lift});
  Rewrite(*mover, state);
}

// Empties the room's record only. A personal move that was kept is not taken back here.
void QueltMoves::Clear(Node& thing) { Write(thing, std::nullopt); }

// ---- the room's moves

void QueltMoves::Write(const Node& thing, const std::optional<MoveState>& state) {
  (*moves)->Write(thing, state ? state->Write() : "");
}

void QueltMoves::Keep(const Node& thing, const MoveState& state, bool personal) {
  if (!personal) return Write(thing, state);
  // Rehearsals and strolls are left out, so they don't play again for a player who comes back.
  if (state.id != *rehearsed && !state.stroll) EffectsForOne::Keep(PersonalEffect, thing, "", Payload(thing, state));
}

void QueltMoves::Boot() {
  moves = Make<ThingInfo>(Prefix, [](Node& thing, const std::string& text) {
    const std::optional<MoveState> state = MoveState::Read(text);
    const auto* mover = thing.Get<QueltMover>();
    const bool isOwn = mover && mover->Current() && mover->personal();
    if (isOwn && state && state->t0 < mover->Current()->t0) return;  // they see something newer
    // Without a state there is only something to end if a mover exists; none is added just for
    // that.
    if (state || mover) QueltMover::Of(thing).Apply(state, false);
  });
  EffectsForOne::Add(PersonalEffect, [](const Node& thing) {
    const std::optional<MoveState> state = MoveState::Read((*moves)->Read(thing));
    // Grows with the start of the room's move, in milliseconds: 12.5 s gives 12500. No move gives
    // 0.
    return state ? static_cast<uint64_t>(state->t0 * 1000) : 0;
  });
  ScriptEffects::Register(PersonalEffect, &ApplyPersonal, {"paths_follow", "paths_go_to", "paths_control"});
  // It is again where the room has it.
  const auto endHere = [](Node& thing) {
    auto* mover = thing.Get<QueltMover>();
    if (!mover || !mover->Current() || !mover->personal()) return;
    // The room's move takes over before the kept personal one is emptied.
    mover->Apply(MoveState::Read((*moves)->Read(thing)), false);
    EffectsForOne::Keep(PersonalEffect, thing, "", "");
  };
  PutBack::EndingHere->Listen(endHere);
  PutBack::Ending->Listen([endHere](Node& thing) {
    // First the personal move goes, which may bring back the room's. What is current after that is
    // cleared for everybody.
    endHere(thing);
    const auto* mover = thing.Get<QueltMover>();
    if (mover && mover->Current()) Clear(thing);
  });
}

void QueltMoves::ApplyPersonal(const std::string& payload, const ScriptRun&) {
  const Reading<Json> read = ReadJson(payload);
  if (!read || !read->is_array() || read->size() < 2) return;
  Node* thing = ThingInfo::Find(AsText((*read)[0]).value_or(""));
  const std::optional<MoveState> state = MoveState::Read(AsText((*read)[1]).value_or(""));
  // A thing that isn't found here or a state that can't be read drops the effect without a word.
  if (!thing || !state) return;
  QueltMover::Of(*thing).Apply(state, true);
  Keep(*thing, *state, true);
}

}  // namespace Quelt::Creator
