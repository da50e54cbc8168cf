/*
 * Starts a trigger's script when its event happens. Begin keeps the page's run and starts
 * OnEnterAsync, which a trigger spends mostly in ListenAsync or ListenOnAsync until the page's
 * token is cancelled. Signal starts the script unless it still runs, RunBody starts it regardless,
 * and both ask RunFor first whether this device may. Events of the whole room go through RoomRuns
 * under a name made from page and block.
 */
#include "app/blocks/language/EventCommand.h"

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/RoomRuns.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEngine.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

void EventCommand::Begin(ScriptRun run) {
  run_ = run;
  // A flag left over from the run before would make Signal ignore everything.
  running_ = false;
  OnEnterAsync(std::move(run)).Forget();
}

std::optional<ScriptRun> EventCommand::RunFor(TriggerScope scope, const Node* target, const ScriptRun* cause) const {
  if (run_.Token.Requested() || !run_.Context || !ScriptAuthority::RunsHere(scope, target)) return std::nullopt;
  // Even with a cause, the run gets this page's token and, below, this page's context.
  ScriptRun run = cause ? cause->Next(run_.Token) : ScriptRun::For(scope, run_.Token);
  run.Context = run_.Context;
  return run;
}

void EventCommand::Signal(const ScriptRun* cause) {
  if (!listening_ || running_) return;
  std::optional<ScriptRun> run = RunFor(scope_, scopeTarget_ ? scopeTarget_() : nullptr, cause);
  if (!run) return;
  // Set before the start, because a short script can end within it: BodyEnded would then clear the
  // flag first, and it would stay set for good.
  running_ = true;
  ScriptEngine::Start(body_, std::move(*run), Ref<Object>(this), {this, &EventCommand::BodyEnded});
}

Task<bool> EventCommand::RunBody(TriggerScope scope, Ref<Node> target, std::optional<ScriptRun> cause) {
  std::optional<ScriptRun> run = RunFor(scope, target.Get(), cause ? &*cause : nullptr);
  if (!run) co_return false;
  Own<RunningScript> script = ScriptEngine::Start(body_, std::move(*run));
  // Throws Cancelled when the page stops, so true means that the script has ended.
  co_await script->Ended().Until(run_.Token);
  co_return true;
}

std::string EventCommand::EventName(const std::string& what) const {
  // With page "p1", block "b7" and event "done" the name is "p1/b7/done". A block without an id
  // goes by the place of its script.
  const std::string block = id_.empty() ? std::to_string(body_) : id_;
  return run_.Context->PageId() + "/" + block + "/" + what;
}

void EventCommand::FireForRoom(const std::string& what, const ScriptRun& cause) {
  if (run_.Token.Requested() || !run_.Context) return;
  RoomRuns::Once(EventName(what), {this, [this, cause] { RunBody(TriggerScope::Room, {}, cause).Forget(); }});
}

void EventCommand::SignalForRoom(const ScriptRun& cause) {
  if (!listening_ || run_.Token.Requested() || !run_.Context) return;
  // Signal checks again whether the trigger listens and is idle, as both may have changed by the
  // time this is called.
  RoomRuns::Once(EventName({}), {this, [this, cause] { Signal(&cause); }});
}

bool EventCommand::FirstTime(const std::string& what, const RoomPlayer* who) const {
  // The start number is part of the question, so a new start of the page makes the event news
  // again.
  return run_.Context && RoomRuns::FirstTime(EventName(what), run_.Context->Page().StartNumber, who);
}

Task<> EventCommand::ListenAsync(Scope scope, std::function<Node*()> scopeTarget) {
  scope_ = scope.value;
  scopeTarget_ = std::move(scopeTarget);
  listening_ = true;
  TaskSource<> never;
  try {
    // This task is never completed, so only the page's token ends the wait. The exception is
    // caught to let the caller's lines after it run, such as those that stop listening.
    co_await never.task().Until(run_.Token);
  } catch (const Cancelled&) {}
  listening_ = false;
}

Node* EventCommand::ResolveTarget(const std::string& selector) { return ObjectSelectorRegistry::GetObject(selector); }

Task<Ref<Node>> EventCommand::WaitForTargetAsync(std::string selector) {
  if (selector.empty()) co_return Ref<Node>();
  double warnAt = Clock::RealTime() + 10;
  for (;;) {
    if (Node* target = ResolveTarget(selector)) co_return Ref<Node>(target);
    if (Clock::RealTime() >= warnAt) {
      Log::Warning("[Trigger] A trigger is waiting for object '" + selector + "', which is not in the room yet.");
      // Warns once, after ten seconds, and goes on looking.
      warnAt = INFINITY;
    }
    co_await Seconds(0.25f, run_.Token);
  }
}

Task<> EventCommand::ListenOnAsync(std::string selector, Ref<Node> target, Scope scope,
                                   std::function<Disarm(Node&)> arm, bool scopeOnTarget) {
  arm_ = std::move(arm);
  armedOn_ = target;
  disarm_ = target ? arm_(*target) : Disarm();
  // Ends KeepArmed together with the listening; otherwise it could arm a thing again after the
  // last disarm.
  CancelSource over(run_.Token);
  if (!selector.empty()) KeepArmed(selector, over.token()).Forget();
  std::function<Node*()> scopeTarget;
  // Read at each signal, so the scope follows the thing to its successor.
  if (scopeOnTarget) scopeTarget = [this] { return armedOn_.Get(); };
  co_await ListenAsync(scope, std::move(scopeTarget));
  over.Request();
  if (Disarm disarm = std::exchange(disarm_, {})) disarm();
}

// A thing that is still there is never left for another.
Task<> EventCommand::KeepArmed(std::string selector, Cancel over) {
  for (;;) {
    co_await Seconds(0.5f, over);
    if (armedOn_) continue;
    Node* found = ResolveTarget(selector);
    if (!found) continue;
    // The old node is gone by now, so a disarm function must be able to run without it.
    if (Disarm disarm = std::exchange(disarm_, {})) disarm();
    armedOn_ = found;
    disarm_ = arm_(*found);
  }
}
