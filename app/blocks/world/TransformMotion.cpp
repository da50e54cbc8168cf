/*
 * Moves, turns and resizes things for script blocks. A block function finds the target and works
 * out the wanted end, then a TransformMotion method checks the numbers, notes the change on the
 * running script, takes the thing over and lets Change set the pose step by step. The note holds
 * the end and the time at which it is due, and Finish uses it to carry the change on for the time
 * that is left. Blocks without a duration take the same path with zero seconds, which sets the end
 * at once and leaves no note.
 */
#include "app/blocks/world/TransformMotion.h"

#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/world/World.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "base/data/Record.h"
#include "engine/animation/Tween.h"

namespace {

// False means that the thing is gone. A takeover that fails still gives true, with a warning, so
// the move goes on for this device.
Task<bool> TakeToMove(Ref<Node> thing, Cancel cancel) {
  if (!thing) co_return false;
  bool ours = co_await SceneTargets::TakeOwnership(thing, cancel);
  // Asked again because the thing can be destroyed while the takeover is awaited.
  if (!thing) co_return false;
  if (!ours) {
    Log::Warning("[Cobble] '" + thing->name + "' was not handed over in time: its move is only seen here.");
  }
  // Changes that a script makes to a thing are never saved.
  if (auto* pose = thing->Get<QueltNetworkTransform>(); pose && !pose->IsHeld()) pose->MarkDisplaced();
  co_return true;
}

// The person who holds a thing says where it is.
bool IsHeld(const Node& thing) {
  // A thing without a QueltNetworkTransform counts as not held.
  const auto* pose = thing.Get<QueltNetworkTransform>();
  return pose && pose->IsHeld();
}

// Evenly over a time, or at once. Taken into somebody's hands meanwhile it stays theirs, and the rest of the time
// passes without it.
Task<> Change(Ref<Node> thing, float seconds, Cancel cancel, std::function<Tween::Step()> begin) {
  Node& node = *thing;
  // Written this way round so that a NaN time also ends here: every comparison with NaN is false.
  if (!(seconds > 0)) {
    // begin reads the starting pose and returns the step; a share of 1 is the end.
    if (!IsHeld(node)) begin()(1);
    co_return;
  }
  const Own<Tween> tween(Tween::Run(node, seconds, [&node, begin = std::move(begin)]() -> Tween::Step {
    return [&node, put = begin(), ours = true](float share) mutable {
      // Once false this stays false. If somebody grabs the thing at a share of 0.3 and lets go at
      // 0.5, it isn't pulled back onto its path, though the tween runs on to its full time.
      ours = ours && !IsHeld(node);
      if (ours) put(share);
    };
  }));
  tween->SetEase(Ease::Linear);
  try {
    co_await tween->task().Until(cancel);
  } catch (const Cancelled&) {
    // Stopped in both cases, so that no further step moves the thing after the wait has ended.
    tween->Stop();
    if (cancel.Requested()) throw;  // else the thing is gone, and the script goes on
  }
}

// ---- if the device that changes a thing goes, another one finishes it

constexpr const char* Changing = "change";
// Written into the note as a number, from Place as 0 to Turn as 3. Changing the order would make a
// reader take one kind of change for another.
enum class What : int32_t { Place, Angle, Size, Turn };

// What Note writes and Finish reads. A new field must also be named in FIELDS to be part of the
// record.
struct Unfinished {
  int32_t what = 0;
  std::string thing;
  float x = 0, y = 0, z = 0;  // where it ends; of a turn its degrees
  float seconds = 0;
  double until = 0;                                  // by the room's clock
  float fromX = 0, fromY = 0, fromZ = 0, fromW = 1;  // the angle at which a turn began
  FIELDS(what, thing, x, y, z, seconds, until, fromX, fromY, fromZ, fromW)
};

// Leaves nothing behind for a change at once, outside a script that is being entered, or offline,
// where no other device could take over.
void Note(What what, const Ref<Node>& thing, Vector3 to, float seconds) {
  RunningScript* script = ScriptEngine::Entering();
  if (!script || !thing || !(seconds > 0) || !ScriptAuthority::Online()) return;
  // Stored for every kind of change, though Finish needs it for a turn alone.
  const Quaternion from = thing->rotation();
  const Unfinished change{.what = static_cast<int32_t>(what),
                          .thing = SceneTargets::KeyOf(thing.Get()),
                          .x = to.x,
                          .y = to.y,
                          .z = to.z,
                          .seconds = seconds,
                          .until = Multiplayer::Client().Seconds() + static_cast<double>(seconds),
                          .fromX = from.x,
                          .fromY = from.y,
                          .fromZ = from.z,
                          .fromW = from.w};
  // A script has one such slot, so a later change replaces the note of an earlier one. The due
  // time travels inside the record, and noted.until is set to 0.
  RunningScript::Noted& noted = script->noted;
  noted.step = script->Place().step;
  noted.until = 0;
  noted.kind = Changing;
  noted.id = Record::Write(change);
}

// Carries on a change from its note. A text that can't be read as a record ends it without any
// effect.
Task<> Finish(std::string text, Cancel cancel) {
  const auto change = Record::Read<Unfinished>(text);
  if (!change) co_return;
  const Ref<Node> thing(SceneTargets::Find(change->thing));
  const Vector3 to{change->x, change->y, change->z};
  // Due at 100 with the clock at 104, 6 seconds are left. A due time that has passed gives 0, and
  // the thing goes straight to its end.
  const float rest = std::max(0.f, static_cast<float>(change->until - Multiplayer::Client().Seconds()));
  // Place, angle and size have a fixed end, so the usual methods go there from wherever the thing
  // is now. They also note the change again if time is left, so that yet another device could
  // follow.
  switch (static_cast<What>(change->what)) {
    case What::Place: co_return co_await TransformMotion::MoveTo(thing, to, rest, cancel);
    case What::Angle: co_return co_await TransformMotion::RotateTo(thing, to, rest, cancel);
    case What::Size: co_return co_await TransformMotion::ScaleTo(thing, to, rest, cancel);
    default: break;
  }
  if (!TransformMotion::IsReal(to) || !co_await TakeToMove(thing, cancel)) co_return;
  Node& node = *thing;
  // A turn can't be finished from its end alone: after 720 degrees a thing looks as it did at the
  // start. It is worked out from the first angle and the share already done.
  const Quaternion from{change->fromX, change->fromY, change->fromZ, change->fromW};
  // With 6 of 10 seconds left, done is 0.4. Halfway through the rest the share is 0.4 + 0.6 * 0.5
  // = 0.7, so a turn of 90 degrees stands at 63.
  const float done = change->seconds > 0 ? 1 - std::min(1.f, rest / change->seconds) : 1;
  co_await Change(thing, rest, cancel, [&node, from, to, done]() -> Tween::Step {
    return [&node, from, to, done](float share) {
      node.SetRotation(Quaternion::Euler(to * (done + (1 - done) * share)) * from);
    };
  });
}

}  // namespace

// One infinite or NaN number spoils the whole sum. Finite numbers whose squares overflow are
// refused as well.
bool TransformMotion::IsReal(Vector3 wanted) { return std::isfinite(wanted.LengthSquared()); }

// The check comes first, so that impossible numbers are neither noted nor cause a takeover. The
// turning and resizing methods keep the same order.
Task<> TransformMotion::MoveTo(Ref<Node> thing, Vector3 position, float seconds, Cancel cancel) {
  if (!IsReal(position)) co_return;
  Note(What::Place, thing, position, seconds);
  if (!co_await TakeToMove(thing, cancel)) co_return;
  Node& node = *thing;
  co_await Change(thing, seconds, cancel, [&node, position]() -> Tween::Step {
    // The start is read after the takeover, so a thing that moved during the wait sets off from
    // where it is and doesn't jump back.
    return [&node, position, from = node.position()](float share) { node.SetPosition(Lerp(from, position, share)); };
  });
}

// The end is fixed when the block starts: from x = 2 an offset of 3 leads to 5, even if the thing
// shifts during the takeover. It is therefore noted as a plain place.
Task<> TransformMotion::MoveBy(Ref<Node> thing, Vector3 offset, float seconds, Cancel cancel) {
  if (!thing) return {};
  return MoveTo(thing, thing->position() + offset, seconds, std::move(cancel));
}

// Just the final angle counts here, so 370 degrees ends like 10. Full turns need RotateBy.
Task<> TransformMotion::RotateTo(Ref<Node> thing, Vector3 degrees, float seconds, Cancel cancel) {
  if (!IsReal(degrees)) co_return;
  Note(What::Angle, thing, degrees, seconds);
  if (!co_await TakeToMove(thing, cancel)) co_return;
  Node& node = *thing;
  co_await Change(thing, seconds, cancel, [&node, to = Quaternion::Euler(degrees)]() -> Tween::Step {
    return [&node, to, from = node.rotation()](float share) { node.SetRotation(Slerp(from, to, share)); };
  });
}

Task<> TransformMotion::RotateBy(Ref<Node> thing, Vector3 degrees, float seconds, Cancel cancel) {
  if (!IsReal(degrees)) co_return;
  Note(What::Turn, thing, degrees, seconds);
  if (!co_await TakeToMove(thing, cancel)) co_return;
  Node& node = *thing;
  co_await Change(thing, seconds, cancel, [&node, degrees]() -> Tween::Step {
    return [&node, degrees, from = node.rotation()](float share) {
      // Each step turns afresh from the starting angle, so 720 degrees really go round twice, with
      // 360 reached at half the time. The turn stands on the left, so it goes about the outer axes
      // and not the thing's own.
      node.SetRotation(Quaternion::Euler(degrees * share) * from);
    };
  });
}

// Works on the local scale, so the size is relative to the parent.
Task<> TransformMotion::ScaleTo(Ref<Node> thing, Vector3 scale, float seconds, Cancel cancel) {
  if (!IsReal(scale)) co_return;
  Note(What::Size, thing, scale, seconds);
  if (!co_await TakeToMove(thing, cancel)) co_return;
  Node& node = *thing;
  co_await Change(thing, seconds, cancel, [&node, scale]() -> Tween::Step {
    return [&node, scale, from = node.localScale()](float share) { node.SetLocalScale(Lerp(from, scale, share)); };
  });
}

// ---- the blocks

namespace {

using Motion = Task<> (*)(Ref<Node>, Vector3, float, Cancel);

// One wrapper serves the four motion blocks that name the target last. The compared pointers
// merely choose the word handed to Target.
template <Motion motion>
Task<> Move(ScriptRun run, float x, float y, float z, float seconds, Choice target) {
  return motion(
      run.Target(target,
                 motion == &TransformMotion::RotateBy || motion == &TransformMotion::RotateTo ? "Turn" : "Move"),
      {x, y, z}, seconds, run.Token);
}

Task<> Resize(ScriptRun run, Choice target, float x, float y, float z, float seconds) {
  return TransformMotion::ScaleTo(run.Target(target, "Resize to"), {x, y, z}, seconds, run.Token);
}

// ---- the action blocks: the same, from where the thing is

Task<> Translate(ScriptRun run, Choice target, float x, float y, float z, float seconds) {
  return TransformMotion::MoveBy(run.Target(target, "Move by"), {x, y, z}, seconds, run.Token);
}

Task<> Rotate(ScriptRun run, Choice target, float x, float y, float z, float seconds) {
  return TransformMotion::RotateBy(run.Target(target, "Turn by"), {x, y, z}, seconds, run.Token);
}

Task<> Grow(ScriptRun run, Choice target, float x, float y, float z, float seconds) {
  Node* thing = run.Target(target, "Grow by");
  if (!thing) return {};
  const Vector3 size = thing->localScale();
  // Shrinking stops at zero: 1 with -3 gives 0, not -2. A side that is already negative, and so
  // mirrored, is simply added to: -1 with 0.5 gives -0.5.
  const auto grow = [](float from, float by) { return from < 0 ? from + by : std::max(from + by, 0.0f); };
  return TransformMotion::ScaleTo(thing, {grow(size.x, x), grow(size.y, y), grow(size.z, z)}, seconds, run.Token);
}

// The factors apply to the size at the start of the block: 2 times 1.5 ends at 3, whatever happens
// to the thing during the takeover.
Task<> Multiply(ScriptRun run, Choice target, float x, float y, float z, float seconds) {
  Node* thing = run.Target(target, "Resize by");
  if (!thing) return {};
  Vector3 size = thing->localScale();
  return TransformMotion::ScaleTo(thing, {size.x * x, size.y * y, size.z * z}, seconds, run.Token);
}

Task<> SetPosition(ScriptRun run, Choice target, float x, float y, float z) {
  return TransformMotion::MoveTo(run.Target(target, "Put at"), {x, y, z}, 0, run.Token);
}

Task<> SetRotation(ScriptRun run, Choice target, float x, float y, float z) {
  return TransformMotion::RotateTo(run.Target(target, "Set angle"), {x, y, z}, 0, run.Token);
}

Task<> SetSize(ScriptRun run, Choice target, float x, float y, float z) {
  return TransformMotion::ScaleTo(run.Target(target, "Set size"), {x, y, z}, 0, run.Token);
}

}  // namespace

void RegisterMotion() {
  // The kind that Note writes has to be the name registered here, or Finish isn't found for it.
  LastingScripts::Register(Changing, &Finish);
  constexpr std::array by{"target", "dx", "dy", "dz", "time"};
  BlockCommandRegistry::Register("action_transform_translate", by, &Translate);
  BlockCommandRegistry::Register("action_transform_rotate", by, &Rotate);
  BlockCommandRegistry::Register("action_transform_add_scale", by, &Grow);
  // Both names add to the size. Factors go through action_transform_multiply_scale.
  BlockCommandRegistry::Register("action_transform_scale", by, &Grow);
  BlockCommandRegistry::Register("action_transform_multiply_scale", {"target", "fx", "fy", "fz", "time"}, &Multiply);
  BlockCommandRegistry::Register("action_transform_set_position", {"target", "x", "y", "z"}, &SetPosition);
  BlockCommandRegistry::Register("action_transform_set_rotation", {"target", "x", "y", "z"}, &SetRotation);
  BlockCommandRegistry::Register("action_transform_set_scale", {"target", "x", "y", "z"}, &SetSize);
  // These blocks name the time before the target, as Move takes them, while the action blocks name
  // the target first.
  BlockCommandRegistry::Register("motion_move_by", {"x", "y", "z", "dur", "target"}, &Move<&TransformMotion::MoveBy>);
  BlockCommandRegistry::Register("motion_move_to", {"x", "y", "z", "dur", "target"}, &Move<&TransformMotion::MoveTo>);
  BlockCommandRegistry::Register("motion_rotate_by", {"rx", "ry", "rz", "dur", "target"},
                                 &Move<&TransformMotion::RotateBy>);
  BlockCommandRegistry::Register("motion_rotate_to", {"rx", "ry", "rz", "dur", "target"},
                                 &Move<&TransformMotion::RotateTo>);
  BlockCommandRegistry::Register("motion_scale_to", {"target", "x", "y", "z", "dur"}, &Resize);
}
