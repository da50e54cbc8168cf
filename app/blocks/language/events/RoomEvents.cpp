#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/language/events/Events.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "app/blocks/language/values/SharedValues.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/PlayValues.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Text.h"
#include "base/data/Record.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::PlayValues;

namespace {

// "team:" with its id; none without a team.
std::string TeamOf(int32_t actor) {
  if (!*AudienceDropdownProvider::Groups) return {};
  for (const std::string& group : (*AudienceDropdownProvider::Groups)()) {
    const Audience audience = ScriptAuthority::ParseAudience(group);
    if (audience.Kind == Audience::Kinds::Team && audience.Contains(actor)) return group;
  }
  return {};
}

// Once each time that a condition becomes true, also if it is when the page starts: for each person on their own
// device, for a team, or for the room, by whose matter it is.
class WhenConditionEventCommand final : public EventCommand {
 public:
  explicit WhenConditionEventCommand(BlockParameters& inputs)
      : condition_(inputs.GetBool("condition")),
        ofPeople_(inputs.AsksOfPerson("condition")),
        holder_(SharedValues::HolderOf(BlockValues::Find(inputs.block(), "condition"))) {}
  Task<> OnEnterAsync(ScriptRun) override {
    last_.clear();
    settledAt_ = 0;
    noted_ = false;
    FrameMethods::UpdateEvent->Listen(this, &WhenConditionEventCommand::Look);
    Multiplayer::Client().PlayerLeft.Listen(this, &WhenConditionEventCommand::ForgetTeams);
    PlayValues::PersonForgets->Listen(this, &WhenConditionEventCommand::BeginAnew);
    co_await ListenAsync(TriggerScope::Local);
    FrameMethods::UpdateEvent->Stop(this);
    Multiplayer::Client().PlayerLeft.Stop(this);
    PlayValues::PersonForgets->Stop(this);
  }

 private:
  static constexpr std::string_view Mine = "me", Everybodys = "room";
  static constexpr double Settles = 2;  // seconds in which what a person had comes back with them
  void Look() {
    const bool joined = run().Context && run().Context->Joined;
    if (ScriptAuthority::Away.Get() || (joined && (*Quelt::Creator::QueltCreatorNet::NotReady)())) return;
    const double now = Clock::RealTime();
    if (settledAt_ == 0) settledAt_ = now + Settles;
    const HeldBy holder = ofPeople_ && ScriptAuthority::Online() ? holder_() : HeldBy::Room;
    if (holder == HeldBy::Team || holder == HeldBy::TeamOrPerson) {
      LookAtTeams(holder);
      if (!alone_) return;
    }
    const bool mine = holder != HeldBy::Room;
    if (!Rises(mine ? Mine : Everybodys, condition_.GetValue(), joined && !mine)) return;
    if (!mine) return SignalForRoom();
    const bool isNews = std::exchange(noted_, true) || FirstTime({});
    if (isNews || now > settledAt_) Signal();  // who comes back has heard of what was true before
  }
  // The device that decides needn't be in any of them.
  void LookAtTeams(HeldBy holder) {
    if (Clock::RealTime() >= teamsUntil_) FindTeams(holder == HeldBy::TeamOrPerson);
    for (const auto& [team, people] : teams_) {
      if (Rises(team, HoldsFor(people), run().Context->Joined)) FireForRoom(team, people);
    }
  }
  void FindTeams(bool othersAreAlone) {
    constexpr double Holds = 0.25;  // seconds
    teamsUntil_ = Clock::RealTime() + Holds;
    std::map<std::string, std::vector<RoomPlayer*>> teams;
    alone_ = false;
    for (const auto& [actor, player] : Multiplayer::Client().room()->players) {
      const std::string team = TeamOf(actor);
      if (team.empty() && othersAreAlone)
        alone_ = alone_ || player->local;
      else
        teams[team].push_back(player.Get());
    }
    teams_.clear();
    for (const auto& [team, people] : teams) teams_.emplace_back(team, ScriptRun::About(people));
  }
  void ForgetTeams(RoomPlayer&) {
    teams_.clear();
    teamsUntil_ = 0;
  }
  // For whoever begins anew, what is true already counts as it does when the page starts.
  void BeginAnew() {
    if (const auto known = last_.find(Mine); known != last_.end()) known->second = false;
  }
  bool HoldsFor(const ScriptRun& people) const {
    const ScriptEngine::Asking asking(people);
    return condition_.GetValue();
  }
  // A condition that is true when somebody joins was true before.
  bool Rises(std::string_view whose, bool now, bool joined) {
    auto known = last_.find(whose);
    if (known == last_.end()) known = last_.emplace(whose, joined && now).first;
    return !std::exchange(known->second, now) && now;
  }
  ConditionalParameter condition_;
  const bool ofPeople_;
  std::function<HeldBy()> holder_;
  std::map<std::string, bool, std::less<>> last_;         // by whose it is
  std::vector<std::pair<std::string, ScriptRun>> teams_;  // each with its people
  double teamsUntil_ = 0, settledAt_ = 0;
  bool noted_ = false;
  bool alone_ = false;  // who plays here has no team, and the condition is their own matter
};

// Keeps to the clock: neither the work of a round nor a device that stood still makes the next ones late. Whoever
// decides next makes up for those that were due meanwhile.
class EverySecondsCommand final : public EventCommand {
 public:
  explicit EverySecondsCommand(BlockParameters& inputs)
      : seconds_(inputs.Has("seconds") ? inputs.GetFloat("seconds") : VariableParameter(1)) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    constexpr double Shortest = 0.1, MadeUp = 60;  // seconds
    double due = Clock::RealTime();
    for (bool decides = false;;) {
      const double every = std::max<double>(seconds_.GetValue(), Shortest);
      due = std::max(due + every, Clock::RealTime() - MadeUp);
      if (due > Clock::RealTime()) co_await Wait(due, run.Token);
      const bool decided = std::exchange(decides, ScriptAuthority::RunsRoomScripts());
      if (!decides) continue;
      if (const auto last = LastRound(); last && (!decided || *last > due)) {  // by another device
        due = *last;
        continue;
      }
      Note(due, every);
      co_await FireAsync(TriggerScope::Local, {}, ScriptRun{.Depth = -1});
    }
  }

 private:
  struct Round {
    int32_t start = 0;  // of the page
    double at = 0;      // by the room's clock
    FIELDS(start, at)
  };
  std::string Key() const { return std::string(LastingScripts::BegunKey) + EventName({}); }

  // A device that has slept for long may have lost its place, and soon hears of it.
  static Task<> Wait(double until, Cancel cancel) {
    constexpr double Long = 5, Soon = 1;  // seconds
    co_await Seconds(static_cast<float>(until - Clock::RealTime()), cancel);
    if (Clock::RealTime() - until > Long) co_await Seconds(Soon, cancel);
    while (ScriptAuthority::Away.Get() || (*LastingScripts::Behind)()) co_await Seconds(0.1f, cancel);
  }

  // For the others who are here.
  void Note(double due, double every) const {
    constexpr double Quick = 0.5;  // nobody counts by these
    if (every < Quick || !ScriptAuthority::Online() || Multiplayer::Client().room()->players.size() < 2) return;
    const double at = Multiplayer::Client().Seconds() - (Clock::RealTime() - due);
    Quelt::Creator::QueltCreatorNet::SetRoomInfo(Key(), Record::Write(Round{run().Context->StartNumber, at}));
  }
  std::optional<double> LastRound() const {
    const auto last = Record::Read<Round>(Quelt::Creator::QueltCreatorNet::RoomInfo(Key()));
    if (!last || last->start != run().Context->StartNumber) return std::nullopt;
    return Clock::RealTime() - (Multiplayer::Client().Seconds() - last->at);
  }
  VariableParameter seconds_;
};

class VariableChangedCommand final : public EventCommand {
 public:
  explicit VariableChangedCommand(BlockParameters& inputs) : label_(inputs.GetDropdown("variable")) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    page_ = run.Context ? run.Context->PageVariables : nullptr;
    while (!(watched_ = Own<Variable>(Find()))) co_await Seconds(1, run.Token);
    last_ = watched_->AsText();
    watched_->ValueChanged.Listen(this, &VariableChangedCommand::OnChange);
    FrameMethods::UpdateEvent->Listen(this, &VariableChangedCommand::Look);
    co_await ListenAsync(TriggerScope::Local);
    FrameMethods::UpdateEvent->Stop(this);
    watched_->ValueChanged.Stop(this);
  }

 private:
  Variable* Find() const { return VariableLabel::Resolve(label_, page_.Get()); }
  // There may be a new one of that name: so others hear that it begins with another value.
  void Look() {
    if (std::exchange(seen_, *VariableTable::Version) == *VariableTable::Version) return;
    Variable* now = Find();
    if (!now || watched_ == now) return;
    watched_->ValueChanged.Stop(this);
    watched_ = Own<Variable>(now);
    now->ValueChanged.Listen(this, &VariableChangedCommand::OnChange);
    OnChange(*now);
  }
  void OnChange(Variable& variable) {
    std::string now = variable.AsText();
    if (now == last_) return;
    last_ = std::move(now);
    if (!(*LastingScripts::Behind)()) SignalForRoom();  // else it changed while this device was away
  }
  std::string label_, last_;
  Own<VariablesManager> page_;
  Own<Variable> watched_;
  uint32_t seen_ = 0;  // of the lists of variables
};

class PlayerJoinLeaveCommand final : public EventCommand {
 public:
  explicit PlayerJoinLeaveCommand(BlockParameters& inputs)
      : leaves_(Text::Lower(Text::Trim(inputs.GetDropdown("action"))).starts_with("leave")) {}
  bool Greets() const { return !leaves_; }
  Task<> OnEnterAsync(ScriptRun run) override {
    if (leaves_)
      RoomPlayerEvents::Left->Listen(this, &PlayerJoinLeaveCommand::OnLeft);
    else
      RoomPlayerEvents::Arrived->Listen(this, &PlayerJoinLeaveCommand::OnArrived);
    co_await ListenAsync(TriggerScope::Local);
    RoomPlayerEvents::Left->Stop(this);
    RoomPlayerEvents::Arrived->Stop(this);
  }

 private:
  // Also while it still runs for somebody else: a class arrives all at once.
  void OnArrived(int32_t actor, const std::string& page) {
    if (!page.empty() && (!run().Context || run().Context->PageId() != page)) return;
    FireAsync(TriggerScope::Local, {}, ScriptRun{.TriggerActor = actor, .Depth = -1}).Forget();
  }
  void OnLeft(int32_t actor) { FireForRoom(std::to_string(actor), ScriptRun{.TriggerActor = actor, .Depth = -1}); }
  bool leaves_;
};

// The last one of its page that begins before the place where it stands.
const BlockProgram::Script* WholeOf(const RunningScript* script) {
  const ExecutableContext* page = script ? script->run().Context.Get() : nullptr;
  if (!page || !page->program) return nullptr;
  const BlockProgram::Script* whole = nullptr;
  for (const BlockProgram::Script& one : page->program->scripts) {
    if (one.begin <= script->Place().step) whole = &one;
  }
  return whole;
}

}  // namespace

bool RoomPlayerEvents::Greets(const RunningScript* script) {
  const BlockProgram::Script* whole = WholeOf(script);
  const auto* people = dynamic_cast<const PlayerJoinLeaveCommand*>(whole ? whole->trigger.Get() : nullptr);
  return people && people->Greets();
}

bool RoomPlayerEvents::BeginsPage(const RunningScript* script) {
  const BlockProgram::Script* whole = WholeOf(script);
  return whole && whole->kind == BlockProgram::Script::Start;
}

void RegisterRoomEvents() {
  BlockCommandRegistry::Register<WhenConditionEventCommand>("events_when_condition");
  BlockCommandRegistry::Register<EverySecondsCommand>("events_every_seconds");
  BlockCommandRegistry::Register<VariableChangedCommand>("events_when_variable_changes");
  BlockCommandRegistry::Register<PlayerJoinLeaveCommand>("events_player_joins_leaves");
}
