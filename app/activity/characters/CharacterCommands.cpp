/*
 * Carries out orders to a character and shares the lasting ones with the room. Walking is left to
 * QueltMoves; during a move Began, Pose and Ended keep body, feet and facing in step. Pose, facing
 * and whom it follows are kept as text in known, or in own_ where the character has orders of its
 * own on this device, and Stand, ReadFace and Follows choose between the two. Gestures are sent as
 * effects and played by ApplyGesture. Boot must run before any shared order is read or written,
 * because it creates the stores in known.
 */
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltCharacterSpeech.h"
#include "app/activity/flow/ThingInfo.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/world/PutBack.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/AlongGround.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

// Commands to a character, and how all devices see it obey in the same way.

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

// What the room knows of characters, each under a prefix of its own.
struct Known {
  Own<ThingInfo> poses, faces, follows;
  struct Left {
    std::string start;
    Quelt::Editing::EditPose home;  // where it stood in the scene meanwhile
  };
  std::map<std::string, Left, std::less<>> left;  // by characters: the start point from which they were moved
};
PerRun<Known> known;

// Applied when an order is written and again when it is read.
constexpr float Nearest = 0.8f, Farthest = 10;  // metres, for who follows
constexpr std::string_view OfPerson = "a:";

// 0.2 becomes "0.8" and 25 becomes "10.0".
std::string Metres(float distance) { return Numbers::Format(std::clamp(distance, Nearest, Farthest), "F1"); }

// Undo moves it back, and has no entry for this.
void SetStart(QueltCharacter& character, const std::string& point) {
  // It needs its name: a nameless one would end at once, while this one lasts until the change
  // below is made.
  const QueltEditRecorder::Quietly partOfTheMove;
  QueltRecords::Change(character, [&](CharacterPlacement& placed) { placed.start = point; });
}

// Once it is put back where it was before, as by undo, it begins at its point again.
Task<> BackAtStart(Ref<QueltCharacter> character) {
  // Judged one frame after the notice of the move, and not while somebody still holds the
  // character.
  co_await NextFrame();
  const auto* pose = character ? character->node().Get<QueltNetworkTransform>() : nullptr;
  if (!pose || pose->IsHeld() || !character->block().start.empty()) co_return;
  const auto left = known->left.find(character->Id());
  // The start point may have been deleted since; then the character stays without one.
  if (left == known->left.end() || !QueltPoints::Get(left->second.start)) co_return;
  // Within a centimetre, and below within one degree, it counts as the old place. The entry in
  // left is kept, so this works again after a further undo.
  if (Distance(left->second.home.Position, character->node().position()) > 0.01f) co_return;
  if (Angle(left->second.home.Rotation, character->node().rotation()) > 1) co_return;
  SetStart(*character, left->second.start);
}

}  // namespace

// ---- moving

float QueltCharacter::NormalSpeed() const { return *def_ ? std::max((*def_)->behaviour.walkSpeed, 0.1f) : 1.2f; }

// A factor on NormalSpeed, not a speed: walking at 1.5 and running at 3 gives 2. It is at least 1,
// so running is never slower than walking. Without a definition it is 2.5 times 1.2, which is 3
// metres a second.
float QueltCharacter::RunPace() const {
  return *def_ ? std::max((*def_)->behaviour.runSpeed / NormalSpeed(), 1.0f) : 2.5f;
}

Task<std::string> QueltCharacter::GoTo(Ref<QueltPoint> point, bool running, Audience audience, const ScriptRun* run) {
  // The empty id tells a waiting block that there is no move to wait for.
  if (!point) co_return "";
  co_return co_await QueltMoves::GoTo(node(), *point, {.pace = running ? RunPace() : 1}, std::move(audience), run);
}

Task<std::string> QueltCharacter::FollowPath(Ref<QueltPath> path, bool running, std::string repeat, Audience audience,
                                             const ScriptRun* run) {
  return QueltMoves::Follow(node(), std::move(path), std::move(repeat), running ? RunPace() : 1, std::move(audience),
                            run, false);
}

// Both are needed: following is an order apart from the move, and would outlast it if the move
// alone were stopped.
void QueltCharacter::Stop() {
  QueltMoves::Stop(node());
  StopFollowing();
}

// ---- following

void QueltCharacter::Follow(const RoomPlayer* player, float distance) {
  // Person 7 at 1.5 metres becomes "a:7|1.5"; a null player is written as number 0. Things use
  // "o:" and their key in the same form, and Follows takes both apart.
  Follow(std::string(OfPerson) + std::to_string(player ? player->person : 0) + "|" + Metres(distance));
}
void QueltCharacter::Follow(const Node& thing, float distance) {
  Follow("o:" + ThingInfo::KeyOf(&thing) + "|" + Metres(distance));
}
void QueltCharacter::Follow(const std::string& target) {
  if (OwnCopy())
    own_.follow = target;
  else
    known->follows->Write(node(), target);
}
void QueltCharacter::StopFollowing() {
  own_.follow.clear();
  // Read first, so that nothing is written to the room when there is no order to clear.
  if (!OwnCopy() && !known->follows->Read(node()).empty()) known->follows->Write(node(), "");
}

// An own order goes before the room's. "a:7|1.5" gives the target "a:7" and 1.5 metres; if the
// number is missing or can't be read, the default distance of Following stays.
std::optional<QueltCharacter::Following> QueltCharacter::Follows() const {
  const std::string text = own_.follow.empty() ? known->follows->Read(node()) : own_.follow;
  if (text.empty()) return std::nullopt;
  // The last bar is the one that Follow added, even if a thing's key has one in it.
  const size_t bar = text.rfind('|');
  Following following{text.substr(0, bar)};
  if (bar != std::string::npos)
    following.distance = Numbers::ParseFloat(text.substr(bar + 1)).value_or(following.distance);
  following.distance = std::clamp(following.distance, Nearest, Farthest);
  // Until they are back, it lives as if it followed nobody.
  if (text.starts_with(OfPerson) && Net::Online() && !following.Person()) return std::nullopt;
  return following;
}

// Drops "a:" and looks up the number. The target of a thing has no such number, so 0 is asked for
// instead.
const RoomPlayer* QueltCharacter::Following::Person() const {
  return Net::WhoIs(
      Numbers::ParseInt(std::string_view(target).substr(target.starts_with(OfPerson) ? OfPerson.size() : 0))
          .value_or(0));
}

// ---- standing

void QueltCharacter::ForgetOrders(bool hereAlone) {
  // Cleared first, because Stand and ReadFace below may read it. They are called directly since
  // with hereAlone nothing is written to the room, and so no handler would call them.
  own_ = {};
  for (const Own<ThingInfo>* info : {&known->poses, &known->faces, &known->follows}) {
    if (!hereAlone && !(*info)->Read(node()).empty()) (*info)->Write(node(), "");
  }
  Stand();
  ReadFace();
}

void QueltCharacter::Pose(const std::string& motion) {
  if (OwnHere()) {
    own_.pose = motion;
    Stand();
  } else {
    // Stand isn't called here: the handler that Boot gives this store does it.
    known->poses->Write(node(), motion);
  }
}

// The first that is set wins: the ordered pose, the one held for now, the one chosen when it was
// placed, and last the standing motion of its definition. The placed pose drops out once the
// character has a move.
void QueltCharacter::Stand() {
  if (!motion_ || !*def_) return;
  std::string pose = OwnHere() ? own_.pose : known->poses->Read(node());
  if (pose.empty()) pose = holding_;
  const auto* mover = node().Get<QueltMover>();
  const bool hasGone = mover && mover->Current();  // the room knows it, and tells who comes later
  if (pose.empty() && !hasGone) pose = block().pose;
  stands_ = pose.empty() ? (*def_)->animations.standing : pose;
  motion_->SetBase(CharacterMotion::Standing, stands_);
}

void QueltCharacter::Face(Vector3 place) {
  const Vector3 way = place - node().position();
  // Closer than a centimetre along the ground, or straight above or below, there is no direction
  // to face. 0.0001 is 0.01 squared.
  if (way.x * way.x + way.z * way.z < 0.0001f) return;
  // Zero looks along z and 90 along x. The room gets it between 0 and 360, so -90 is written as
  // "270.0".
  const float yaw = std::atan2(way.x, way.z) * ToDegrees;
  if (OwnHere())
    own_.face = wanted_ = yaw;
  else
    known->faces->Write(node(), Numbers::Format(yaw < 0 ? yaw + 360 : yaw, "F1"));
}

void QueltCharacter::ReadFace() {
  wanted_ = OwnHere() ? own_.face : std::nullopt;
  if (!OwnHere()) {
    // Empty or unreadable text leaves wanted_ empty, and the character isn't turned. A number that
    // isn't finite is refused too, as it would spread into the rotation.
    if (const auto yaw = Numbers::ParseFloat(known->faces->Read(node())); yaw && std::isfinite(*yaw)) wanted_ = *yaw;
  }
}

void QueltCharacter::TurnTo(float yaw) {
  // Wrapping picks the short way: from 350 to 10 it turns by 20, not back by 340. The clamp
  // spreads a large turn over several frames.
  const float now = node().rotation().ToEuler().y, away = WrapDegrees(yaw - now), most = TurnSpeed * Clock::Delta();
  node().SetRotation(Quaternion::Around(Up, now + std::clamp(away, -most, most)));
}

// While makers arrange the space, they turn the character as they like, even if a script wants it to look elsewhere.
void QueltCharacter::TurnToFace() {
  // During a move Pose sets the direction, and both would pull at the same rotation.
  if (!wanted_ || moved_->has_value()) return;
  auto* sync = node().Get<QueltNetworkTransform>();
  if (EditMode::IsOn() || (sync && sync->IsHeld())) return;
  // Near enough counts as done; otherwise it would be marked as displaced in every frame.
  if (std::abs(WrapDegrees(*wanted_ - node().rotation().ToEuler().y)) < 0.05f) return;
  if (sync) sync->MarkDisplaced();
  TurnTo(*wanted_);
}

// ---- while it moves

void QueltCharacter::Began(bool personal) {
  moved_->emplace(node(), personal);
  // Pose measures the first step from here; an old value would look like a leap.
  before_ = node().position();
  wanted_ = std::nullopt;
  if (personal) {
    // Whom it follows outlasts the start of a move, here as in the room's stores below, while pose
    // and facing are dropped.
    own_ = {.follow = own_.follow};
  } else if (DecidesHere()) {
    for (const Own<ThingInfo>* info : {&known->poses, &known->faces}) {
      if (!(*info)->Read(node()).empty()) (*info)->Write(node(), "");
    }
  }
  Stand();
}

void QueltCharacter::Pose(const MovePlan::Pose& pose, float speed) {
  if (pose.waiting && pose.face != MoveState::NoFace) {
    TurnTo(pose.face);
    // Remembered so that TurnToFace can finish the turn if the move ends before it is done.
    wanted_ = pose.face;
  } else if (!pose.waiting && pose.heading.x * pose.heading.x + pose.heading.z * pose.heading.z > 1e-6f) {
    TurnTo(std::atan2(pose.heading.x, pose.heading.z) * ToDegrees);
  }
  node().SetPosition(pose.position);
  // Takes the last position and stores the new one in one step. 0.03 metres in 0.02 seconds then
  // make a ground speed of 1.5.
  const Vector3 way = pose.position - std::exchange(before_, pose.position);
  if (!motion_) return;
  // Each part of a path can have a pace of its own: the feet follow the ground, not the plan.
  const float ground = std::hypot(way.x, way.z) / std::max(Clock::Delta(), 0.001f);
  motion_->walkPace = NormalSpeed();
  motion_->runPace = NormalSpeed() * RunPace();
  // The cap at three times the planned speed keeps a sudden jump in position from making the legs
  // race.
  motion_->speed = pose.waiting ? 0 : std::min(ground, speed * 3);
}

void QueltCharacter::Ended(bool) {
  // From here on TurnToFace may turn the character again.
  moved_->reset();
  if (motion_) motion_->speed = 0;
}

void QueltCharacter::Hold(const std::string* motion) {
  std::string held = motion ? *motion : "";
  // "@sit" becomes "sit" if the character's idle life allows poses, and nothing otherwise. A
  // motion without the sign is held in either case, and a null pointer lets go.
  if (held.starts_with('@')) {  // a point asks for it
    const IdleLife* idle = Idle();
    held = idle && idle->poses.on ? held.substr(1) : "";
  }
  holding_ = held;
  Stand();
}

void QueltCharacter::HearStop(Node& thing, const std::string& path, int stop, bool) {
  auto* character = thing.Get<QueltCharacter>();
  const QueltPath* way = character && !path.empty() ? QueltPaths::Get(path) : nullptr;
  // The negative test has to come before the cast, which would turn -1 into a huge index. The path
  // may also have fewer stops by now than the move had.
  if (!way || stop < 0 || static_cast<size_t>(stop) >= way->block().stops.size()) return;
  if (QueltPoint* point = QueltPoints::Get(way->block().stops[static_cast<size_t>(stop)].point.value_or("")))
    character->OnArrived(*point);
}

void QueltCharacter::HearFinished(Node& thing, const std::string& path, bool) {
  constexpr float Near = 0.35f;  // metres
  auto* character = thing.Get<QueltCharacter>();
  if (!character) return;
  if (!path.empty()) return character->OnPathFinished(path);
  const auto away = [&](const QueltPoint* point) { return FlatDistance(point->Position(), thing.position()); };
  const std::vector<QueltPoint*> points = QueltPoints::All();
  // A move without a path doesn't say which point it was for, so the nearest one within 0.35
  // metres along the ground counts as reached. With no points at all this is the end of the list,
  // tested before it is followed.
  const auto nearest = std::ranges::min_element(points, {}, away);
  if (nearest != points.end() && away(*nearest) <= Near) character->OnArrived(**nearest);
}

// ---- gestures and phrases

float QueltCharacter::Do(const std::string& gesture, const Audience& audience, const ScriptRun* run) {
  if (gesture.empty()) return 0;
  const ScriptRun nobody;
  // The time of the start travels along, so that a device which hears of the gesture late can join
  // in at the right place.
  ScriptEffects::Send(GestureEffect, WriteJson(Json::array({Id(), gesture, CharacterMotion::Now()})), audience,
                      run ? run : &nobody);
  return QueltAnimations::SecondsOf(gesture);
}

void QueltCharacter::ApplyGesture(const std::string& payload, const ScriptRun&) {
  const Reading<Json> read = ReadJson(payload);
  // The size is tested before the entries are read: id, gesture and start time. Any other payload
  // is dropped without a word.
  if (!read || !read->is_array() || read->size() < 3 || !(*read)[2].is_number()) return;
  const QueltCharacter* character = Find(AsText((*read)[0]).value_or(""));
  const std::string gesture = AsText((*read)[1]).value_or("");
  if (!character || !character->Motion() || gesture.empty()) return;
  CharacterMotion& motion = *character->Motion();
  // While it walks, the gesture is limited to the upper body, so that the legs go on walking.
  motion.Play(gesture, {.upperBody = motion.speed > Walks, .start = (*read)[2].get<double>()});
}

float QueltCharacter::Say(std::string_view phrase, const Audience& audience, const ScriptRun* run) {
  return QueltCharacterSpeech::Say(*this, phrase, audience, run);
}

// ---- the room

void QueltCharacter::Boot() {
  // Makes a handler that calls the given method on the character at a node, and passes over nodes
  // that have none.
  const auto hear = [](void (QueltCharacter::*heard)()) {
    return [heard](Node& thing, const std::string&) {
      if (auto* character = thing.Get<QueltCharacter>()) (character->*heard)();
    };
  };
  known->poses = Make<ThingInfo>("chp.", hear(&QueltCharacter::Stand));
  known->faces = Make<ThingInfo>("chy.", hear(&QueltCharacter::ReadFace));
  // Nothing to do when this changes, since Follows reads the store each time it is asked.
  known->follows = Make<ThingInfo>("chf.", [](Node&, const std::string&) {});
  ScriptEffects::Register(GestureEffect, &ApplyGesture, {"characters_do"}, {}, ScriptEffects::Brief);
  QueltMover::StopReached->Listen(&HearStop);
  QueltMover::Finished->Listen(&HearFinished);
  const auto forget = [](bool hereAlone) {
    return [hereAlone](Node& thing) {
      if (auto* character = thing.Get<QueltCharacter>()) character->ForgetOrders(hereAlone);
    };
  };
  PutBack::Ending->Listen(forget(false));
  PutBack::EndingHere->Listen(forget(true));
  QueltNetworkTransform::Moving->Listen([](QueltNetworkTransform& moved) {  // by its makers
    auto* character = moved.node().Get<QueltCharacter>();
    if (!character) return;
    // Without this TurnToFace would undo by and by how the makers have turned it.
    if (!known->faces->Read(moved.node()).empty()) known->faces->Write(moved.node(), "");
    // It begins where they have put it, and no longer at the point that they chose before.
    if (const std::string start = character->block().start; !start.empty()) {
      // Start and home are noted before SetStart clears the start. If undo then puts the character
      // back, its start is empty, the branch below runs, and BackAtStart compares the place with
      // this home.
      known->left[character->Id()] = {start, character->home_};
      SetStart(*character, "");
    } else if (known->left.contains(character->Id())) {
      BackAtStart(Ref<QueltCharacter>(character)).Forget();
    }
  });
}

}  // namespace Quelt::Creator
