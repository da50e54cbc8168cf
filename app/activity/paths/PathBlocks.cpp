// The blocks that send things along paths and to points, and those that hear of it.
#include "app/activity/paths/PathBlocks.h"

#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

constexpr float AppearsWithin = 5, FloorFrom = 1.5f;

Task<> WaitForMove(Ref<Node> thing, std::string id, Cancel cancel) {
  // If the thing is gone or has no mover, this returns at once and the script goes on.
  if (auto* mover = thing ? thing->Get<QueltMover>() : nullptr) co_await mover->WaitFor(id, cancel, AppearsWithin);
}

// How often, in the words of the block; empty: as the path says.
std::string RepeatOf(std::string_view word) {
  // Only the beginning of the word counts, so that the same word can also carry "nearest", which
  // FollowPath looks for separately.
  return word.starts_with("once")   ? PathBlock::Once
         : word.starts_with("loop") ? PathBlock::Loop
         : word.starts_with("back") ? PathBlock::BackAndForth
                                    : "";
}

Task<> FollowPath(ScriptRun run, Choice target, Choice path, std::optional<Choice> repeat, std::optional<float> pace,
                  std::optional<Choice> audience, std::optional<Choice> wait) {
  // Held as a Ref because the thing is used again after the co_await below.
  Ref<Node> thing(run.Target(target, "Follow the path"));
  QueltPath* way = QueltPaths::Get(path);
  if (!thing || !way) co_return;
  const std::string word = Text::Lower(Text::Trim(repeat.value_or(Choice()))), mode = RepeatOf(word);
  // A block that names no mode takes the one of the path. Only a path that is followed once comes
  // to an end, so for a loop or the way there and back the wish to wait is ignored; the script
  // would otherwise be stuck here.
  const bool ends = (mode.empty() ? way->block().repeat : mode) == PathBlock::Once;
  // The pace of the whole move is kept in the same range, 0.05 to 10, that MovePlan allows for a
  // single stop. Without one it is 1.
  const std::string id = co_await QueltMoves::Follow(thing, *way, mode, std::clamp(pace.value_or(1), 0.05f, 10.0f),
                                                     ScriptAuthority::ParseAudience(audience.value_or(Choice())), &run,
                                                     word.find("nearest") != std::string::npos);
  if (ends && WaitChosen(wait)) co_await WaitForMove(thing, id, run.Token);
}

Task<> GoToPoint(ScriptRun run, Choice target, Choice point, std::optional<float> seconds,
                 std::optional<Choice> audience, std::optional<Choice> wait) {
  Ref<Node> thing(run.Target(target, "Go to a point"));
  const QueltPoint* there = QueltPoints::Get(point);
  if (!thing || !there) co_return;
  // A missing or negative time is handed on as 0.
  const std::string id = co_await QueltMoves::GoTo(thing, *there, {.seconds = std::max(seconds.value_or(0), 0.0f)},
                                                   ScriptAuthority::ParseAudience(audience.value_or(Choice())), &run);
  if (WaitChosen(wait)) co_await WaitForMove(thing, id, run.Token);
}

void ControlMove(ScriptRun run, Choice action, Choice target) {
  Node* thing = run.Target(target, "Pause / resume / stop");
  if (!thing) return;
  const std::string word = Text::Lower(Text::Trim(action));
  // Any word that begins with neither "resume" nor "stop" pauses the move, an empty one included.
  if (word.starts_with("resume"))
    QueltMoves::Resume(*thing);
  else if (word.starts_with("stop"))
    QueltMoves::Stop(*thing);
  else
    QueltMoves::Pause(*thing);
}

// It is play, so that the space is still saved with the point where its makers have put it.
Task<> MovePoint(ScriptRun run, Choice point, Choice target) {
  Ref<QueltPoint> moved(QueltPoints::Get(point));
  Node* thing = run.Target(target, "Move the point");
  if (!moved || !thing) co_return;
  // Place and facing are worked out before the wait for ownership, so the point goes to where the
  // thing was when the block ran. The plain pointer to the thing is not touched after that wait.
  const Vector3 place = CreatorEdit::Floor(thing->position(), FloorFrom);
  // Only the turn about the vertical is taken over, so a thing that leans does not tilt the point.
  const Quaternion facing = Quaternion::Around(Up, thing->rotation().ToEuler().y);
  const bool ours = co_await SceneTargets::TakeOwnership(moved->node(), run.Token);
  // The point may have been deleted while ownership was awaited, so it is tested a second time.
  if (!moved) co_return;
  if (ours) {
    if (auto* pose = moved->node().Get<QueltNetworkTransform>()) pose->MarkDisplaced();
    moved->node().SetPosition(place);
    moved->node().SetRotation(facing);
  }
  // This is told even when ownership was not gained and the point was not moved here.
  QueltPaths::PointMoved(*moved);
}

// When a thing reaches a stop, or the end of its path where no stop is named.
class PathTrigger final : public EventCommand {
 public:
  explicit PathTrigger(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")), path_(inputs.GetDropdown("path")) {
    // The input "n" decides what is listened for: with it the trigger waits for that stop, without
    // it for the end of the path.
    if (inputs.Has("n")) stop_.emplace(inputs.GetFloat("n"));
  }

  Task<> OnEnterAsync(ScriptRun) override {
    // The thing is awaited before either listener is added, so OnStop and OnFinished are not
    // called before there has been a first look for it.
    thing_ = co_await WaitForTargetAsync(target_);
    if (stop_)
      QueltMover::StopReached->Listen(this, &PathTrigger::OnStop);
    else
      QueltMover::Finished->Listen(this, &PathTrigger::OnFinished);
    co_await ListenAsync(TriggerScope::Local);
    // Both are stopped, whichever of the two was listened to.
    QueltMover::StopReached->Stop(this);
    QueltMover::Finished->Stop(this);
  }

 private:
  void OnStop(Node& thing, const std::string& path, int stop, bool personal) {
    // The event counts stops from 0, the block from 1: a 3 in the block matches stop 2. The value
    // is read at each arrival, so a variable may change it while the trigger listens.
    if (stop + 1 == Numbers::RoundToInt(stop_->GetValue())) OnFinished(thing, path, personal);
  }
  // All who see the move hear of it: what is everybody's runs once.
  void OnFinished(Node& thing, const std::string& path, bool personal) {
    if (!thing_) thing_ = ResolveTarget(target_);  // it was deleted, and has come back
    // The events report other things and other paths too, so both have to match before anything
    // fires.
    if (thing_ != &thing || path != path_) return;
    if (personal)
      FireAsync(TriggerScope::Local).Forget();
    else
      FireForRoom();
  }

  std::string target_, path_;
  std::optional<VariableParameter> stop_;
  Ref<Node> thing_;
};

float Progress(ExecutableContext*, const std::string& target) {
  const Node* thing = ObjectSelectorRegistry::GetObject(target);
  const auto* mover = thing ? thing->Get<QueltMover>() : nullptr;
  // In percent with one decimal: 0.4567 becomes 457 and then 45.7. A thing without a mover reports
  // 0.
  return mover ? static_cast<float>(Numbers::RoundToInt(mover->Progress() * 1000)) / 10 : 0;
}

}  // namespace

void RegisterPathBlocks() {
  RecordLists::AddByName("creator.points", &QueltPoints::All, "flow.creator.pointGone");
  RecordLists::AddByName("creator.paths", &QueltPaths::All, "flow.creator.pathGone");
  // One signal refreshes both lists, that of the points as well as that of the paths.
  QueltPaths::Changed->Listen(Action<>([] {
    for (const char* list : {"creator.points", "creator.paths"}) DynamicDropdownRegistry::Changed(list);
  }));
  // The input names stand in the order of the function's parameters after the run; changing one
  // side means changing the other.
  BlockCommandRegistry::Register("paths_follow", {"target", "path", "repeat", "pace", "audience", "wait"}, &FollowPath);
  BlockCommandRegistry::Register("paths_go_to", {"target", "point", "seconds", "audience", "wait"}, &GoToPoint);
  BlockCommandRegistry::Register("paths_control", {"action", "target"}, &ControlMove);
  BlockCommandRegistry::Register("paths_move_point", {"point", "target"}, &MovePoint);
  // One class serves both triggers, as it tells them apart by their inputs.
  BlockCommandRegistry::Register<PathTrigger>("trigger_reaches_stop");
  BlockCommandRegistry::Register<PathTrigger>("trigger_finishes_path");
  ValueReporters::Register("reporter_path_progress", &Progress);
}

}  // namespace Quelt::Creator
