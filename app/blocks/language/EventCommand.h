#pragma once
#include <functional>
#include <span>

#include "app/blocks/language/BlockProgram.h"
#include "app/blocks/language/ExecutableCommand.h"

// The head of a script that runs each time something happens. It listens on every device from the page's start to its
// end; its scope says where the script runs.
//
//   class DoorTrigger final : public EventCommand {
//     std::string target_;
//    public:
//     explicit DoorTrigger(BlockParameters& inputs) : target_(inputs.GetDropdown("target")) {}
//     Task<> OnEnterAsync(ScriptRun run) override {
//       Door::Opened->Listen(this, &DoorTrigger::OnDoor);   // void OnDoor() { Signal(); }
//       co_await ListenAsync(TriggerScope::Local);
//       Door::Opened->Stop(this);
//     }
//   };
class EventCommand : public ExecutableCommand {
 public:
  using Disarm = std::function<void()>;
  // Whose devices run the script. What concerns the whole room goes through FireForRoom and SignalForRoom instead,
  // which see to it that it happens once: anything else doesn't compile.
  struct Scope {
    TriggerScope value;
    consteval Scope(TriggerScope scope) : value(scope) {
      if (scope == TriggerScope::Room) throw "Use FireForRoom or SignalForRoom";
    }
  };
  bool IsTrigger() const final { return true; }

  // Runs the script, unless it still runs or nobody listens yet. Begins before it returns, but within a step of
  // another script right after that step.
  void Signal(const ScriptRun* cause = nullptr);

 protected:
  // Until the page stops; then it returns like any other. For the scope of an owner, say whose.
  Task<> ListenAsync(Scope scope, std::function<Node*()> scopeTarget = {});
  // The same on a thing, and on its successor when it goes away and another of that name comes.
  Task<> ListenOnAsync(std::string selector, Ref<Node> target, Scope scope, std::function<Disarm(Node&)> arm,
                       bool scopeOnTarget = false);
  // Runs the script at once, also while it runs already. False where this device doesn't run it.
  Task<bool> FireAsync(Scope scope, Ref<Node> target = {}, std::optional<ScriptRun> cause = {}) {
    return RunBody(scope.value, target, std::move(cause));
  }

  // For what every device sees alike: a task that is done, a film that ends. The script runs once in the room, and also
  // if the device that decides is gone in that moment. `what` tells the event from others that this trigger hears;
  // `cause` says whom it is about: `ScriptRun::About(player)`.
  void FireForRoom(const std::string& what = {}, const ScriptRun& cause = {.Depth = -1});
  void SignalForRoom(const ScriptRun& cause = {.Depth = -1});  // the same, unless the script still runs
  // Whether it is no news for somebody who comes back: once for each person, until the page is started anew.
  bool FirstTime(const std::string& what, const RoomPlayer* who = nullptr) const;
  std::string EventName(const std::string& what) const;  // the same on every device

  static Node* ResolveTarget(const std::string& selector);
  Task<Ref<Node>> WaitForTargetAsync(std::string selector);  // none for no name

  const ScriptRun& run() const { return run_; }  // of the page
  std::span<const std::string> Kinds() const { return kinds_; }

 private:
  friend class ExecutableContext;
  friend class BlockCompiler;
  void Begin(ScriptRun run);
  void BodyEnded() { running_ = false; }
  Task<bool> RunBody(TriggerScope scope, Ref<Node> target, std::optional<ScriptRun> cause);
  std::optional<ScriptRun> RunFor(TriggerScope scope, const Node* target, const ScriptRun* cause) const;
  Task<> KeepArmed(std::string selector, Cancel over);

  ScriptRun run_;
  int32_t body_ = 0;                // where the script below it begins
  std::string id_;                  // of its block
  std::vector<std::string> kinds_;  // of the blocks below one that hears presses: what people are told that it does
  TriggerScope scope_ = TriggerScope::Local;
  std::function<Node*()> scopeTarget_;
  bool listening_ = false, running_ = false;
  // The node on which a bound trigger listens.
  Ref<Node> armedOn_;
  Disarm disarm_;
  std::function<Disarm(Node&)> arm_;
};
