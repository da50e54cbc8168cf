#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/events/Events.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace {

// Once each time that a condition becomes true, also if it is when the page starts. One about "I" counts for each
// person on their own device.
class WhenConditionEventCommand final : public EventCommand {
 public:
  explicit WhenConditionEventCommand(BlockParameters& inputs)
      : condition_(inputs.GetBool("condition")), mine_(inputs.AsksOfPerson("condition")) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    last_ = false;
    begins_ = mine_;
    if (!mine_ && run.Context->Joined) last_.reset();  // what is true by then was true before
    FrameMethods::UpdateEvent->Listen(this, &WhenConditionEventCommand::Look);
    co_await ListenAsync(mine_ ? TriggerScope::Local : TriggerScope::Room);
    FrameMethods::UpdateEvent->Stop(this);
  }

 private:
  void Look() {
    if (ScriptAuthority::Away.Get()) return;
    const bool now = condition_.GetValue(), before = std::exchange(last_, now).value_or(now);
    if (!now || before) return;
    if (!mine_)
      SignalForRoom();
    else if (!std::exchange(begins_, false) || FirstTime({}))  // who comes back has heard of it
      Signal();
  }
  ConditionalParameter condition_;
  const bool mine_;
  bool begins_ = false;
  std::optional<bool> last_;
};

class EverySecondsCommand final : public EventCommand {
 public:
  explicit EverySecondsCommand(BlockParameters& inputs)
      : seconds_(inputs.Has("seconds") ? inputs.GetFloat("seconds") : VariableParameter(1)) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    for (;;) {
      float seconds = seconds_.GetValue();
      co_await Seconds(seconds >= 0.1f ? seconds : 0.1f, run.Token);
      co_await FireAsync(TriggerScope::Room);
    }
  }

 private:
  VariableParameter seconds_;
};

class VariableChangedCommand final : public EventCommand {
 public:
  explicit VariableChangedCommand(BlockParameters& inputs) : label_(inputs.GetDropdown("variable")) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    Own<Variable> watched;
    while (!(watched = Own<Variable>(Find(run)))) co_await Seconds(1, run.Token);
    last_ = watched->AsText();
    watched->ValueChanged.Listen(this, &VariableChangedCommand::OnChange);
    co_await ListenAsync(TriggerScope::Room);
    watched->ValueChanged.Stop(this);
  }

 private:
  Variable* Find(const ScriptRun& run) const {
    return VariableLabel::Resolve(label_, run.Context ? run.Context->PageVariables.Get() : nullptr);
  }
  void OnChange(Variable& variable) {
    std::string now = variable.AsText();
    if (now == last_) return;
    last_ = std::move(now);
    Signal();
  }
  std::string label_, last_;
};

class PlayerJoinLeaveCommand final : public EventCommand {
 public:
  explicit PlayerJoinLeaveCommand(BlockParameters& inputs)
      : leaves_(Text::Lower(Text::Trim(inputs.GetDropdown("action"))).starts_with("leave")) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    Event<int32_t>& event = leaves_ ? *RoomPlayerEvents::Left : *RoomPlayerEvents::Arrived;
    event.Listen(this, &PlayerJoinLeaveCommand::OnPlayer);
    co_await ListenAsync(TriggerScope::Room);
    event.Stop(this);
  }

 private:
  void OnPlayer(int32_t actor) {
    ScriptRun cause{.TriggerActor = actor, .Depth = -1};
    Signal(&cause);
  }
  bool leaves_;
};

}  // namespace

void RegisterRoomEvents() {
  BlockCommandRegistry::Register<WhenConditionEventCommand>("events_when_condition");
  BlockCommandRegistry::Register<EverySecondsCommand>("events_every_seconds");
  BlockCommandRegistry::Register<VariableChangedCommand>("events_when_variable_changes");
  BlockCommandRegistry::Register<PlayerJoinLeaveCommand>("events_player_joins_leaves");
}
