/*
 * Ties gates and zones to the script blocks: commands that change them, triggers that start
 * scripts, reporters that answer questions, and the lists to choose from. Blocks hold ids or names
 * rather than pointers, and look the gate or zone up when they run. Triggers subscribe in Hook(),
 * compare the id in each event with their own, and then fire, some for this device's player and
 * some once for the room. RegisterZoneBlocks() joins all of it under the names that the blocks
 * use.
 */
#include "app/activity/gates/ZoneBlocks.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/flow/CreatorFlowBlocks.h"
#include "app/activity/flow/FeatureTrigger.h"
#include "app/activity/gates/QueltGates.h"
#include "app/activity/zones/QueltZoneEffects.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/RecordLists.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/nodes/UseWords.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Flow = CreatorFlowBlocks;

namespace {

// ---- what they do

void SetGate(const ScriptRun& run, const Choice& gate, const std::optional<Choice>& audience, bool open) {
  // Get() finds a gate before a zone, so where both share a name, the block acts on the gate.
  const QueltGates::Handle handle = QueltGates::Get(gate);
  if (!handle.IsValid())
    return Flow::Missing(open ? "Open gate" : "Close gate", "no such gate or keep-out zone in this scene.");
  const auto set = [&](const RoomPlayer* player) { open ? handle.Open(player) : handle.Close(player); };
  const Audience whom = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  // A null player stands for everybody, so one call is enough. Offline, every audience is treated
  // that way. Otherwise each player of the audience gets a call of their own, and who belongs to
  // it is settled now, when the block runs.
  if (whom.Kind == Audience::Kinds::Everyone || !Net::Online()) return set(nullptr);
  for (const RoomPlayer* player : Flow::PlayersOf(audience, run)) set(player);
}

void OpenGate(ScriptRun run, Choice gate, std::optional<Choice> audience) { SetGate(run, gate, audience, true); }
void CloseGate(ScriptRun run, Choice gate, std::optional<Choice> audience) { SetGate(run, gate, audience, false); }

void SetZoneEffect(ScriptRun, Choice effect, Choice zone, std::optional<Choice> state) {
  QueltZone* found = QueltZone::Get(zone);
  if (!found) return Flow::Missing("Turn an effect", "no such zone in this scene.");
  ZoneState::SetEffect(found, effect, Flow::IsOn(state));
}

void SwitchZone(ScriptRun, Choice zone, std::optional<Choice> state) {
  QueltZone* found = QueltZone::Get(zone);
  if (!found) return Flow::Missing("Switch zone", "no such zone in this scene.");
  ZoneState::SetOn(found, Flow::IsOn(state));
}

// ---- what they hear

bool Enters(const std::string& action) {
  // Only words that begin with "leave" or "exit" mean leaving: " Leaves" becomes "leaves" and
  // gives false. Anything else, an empty choice too, counts as entering.
  const std::string word = Text::Lower(Text::Trim(action));
  return !word.starts_with("leave") && !word.starts_with("exit");
}

class ZonePlayerTrigger final : public FeatureTrigger {
 public:
  explicit ZonePlayerTrigger(BlockParameters& inputs)
      : zone_(inputs.GetDropdown("zone")), enters_(Enters(inputs.GetDropdown("action"))) {}

 private:
  void Hook() override {
    Hear(*QueltZonePresence::LocalEntered, &ZonePlayerTrigger::OnEntered);
    Hear(*QueltZonePresence::LocalLeft, &ZonePlayerTrigger::OnLeft);
  }
  void OnEntered(QueltZone& zone) { Take(zone, true); }
  void OnLeft(QueltZone& zone, bool quiet) {
    // Quiet leavings start no script.
    if (!quiet) Take(zone, false);
  }
  void Take(QueltZone& zone, bool entered) {
    if (entered != enters_ || zone.Id() != zone_) return;
    // FireCalmly gets a check of whether the player is still where the event put them: inside
    // after entering, outside after leaving. It captures the id and looks the zone up anew, so it
    // holds no pointer to a zone that may be gone.
    FireCalmly([id = zone_, entered] { return QueltZonePresence::AmIn(QueltZone::Get(id)) == entered; });
  }
  std::string zone_;
  bool enters_;
};

// Every device hears of these: the script runs once.
class ZoneRoomTrigger final : public FeatureTrigger {
 public:
  enum class What : uint8_t { First, Last, Everyone, Count };
  ZoneRoomTrigger(BlockParameters& inputs, What what) : zone_(inputs.GetDropdown("zone")), what_(what) {
    // Only the counting trigger takes a number. Without one, count_ stays empty and OnCount()
    // compares with 0.
    if (what == What::Count && inputs.Has("n")) count_.emplace(inputs.GetFloat("n"));
  }

 private:
  void Hook() override {
    if (what_ == What::First) Hear(*QueltZonePresence::FirstIn, &ZoneRoomTrigger::OnZone);
    if (what_ == What::Last) Hear(*QueltZonePresence::LastOut, &ZoneRoomTrigger::OnZone);
    if (what_ == What::Everyone) Hear(*QueltZonePresence::EveryoneIn, &ZoneRoomTrigger::OnZone);
    if (what_ == What::Count) Hear(*QueltZonePresence::CountChanged, &ZoneRoomTrigger::OnCount);
  }
  void OnZone(QueltZone& zone) {
    if (zone.Id() == zone_) FireForRoom(zone_);
  }
  void OnCount(QueltZone& zone, int count) {
    // The number is read at each change, so it may come from a variable, and it is rounded: 2.6
    // waits for 3. The count has to be equal, so with 3 both a rise from 2 and a fall from 4 fire,
    // but a fourth person doesn't.
    if (count == (count_ ? Numbers::RoundToInt(count_->GetValue()) : 0)) OnZone(zone);
  }
  std::string zone_;
  What what_;
  std::optional<VariableParameter> count_;
};

class GateBumpTrigger final : public FeatureTrigger {
 public:
  explicit GateBumpTrigger(BlockParameters& inputs) : gate_(inputs.GetDropdown("gate")) {}

 private:
  void Hook() override {
    Hear(*QueltGate::Bumped, &GateBumpTrigger::OnGate);
    // The list of gates also offers keep-out zones, so gate_ may be the id of either, and both
    // events have to be heard.
    Hear(*QueltZoneEffects::KeptOut, &GateBumpTrigger::OnZone);
  }
  void OnGate(QueltGate& gate) {
    if (gate.Id() == gate_) Fire();
  }
  void OnZone(QueltZone& zone) {
    if (zone.Id() == gate_) Fire();
  }
  std::string gate_;
};

class TurnstilePassTrigger final : public FeatureTrigger {
 public:
  explicit TurnstilePassTrigger(BlockParameters& inputs) : gate_(inputs.GetDropdown("gate")) {}

 private:
  void Hook() override { Hear(*QueltGate::Passed, &TurnstilePassTrigger::OnPassed); }
  void OnPassed(QueltGate& gate, RoomPlayer* player) {
    // Every device hears of a passage. Only the one whose own player went through may fire, or the
    // script would start on all of them.
    if (gate.Id() == gate_ && player == Net::Me()) Fire();
  }
  std::string gate_;
};

class ZoneCharacterTrigger final : public FeatureTrigger {
 public:
  explicit ZoneCharacterTrigger(BlockParameters& inputs)
      : character_(inputs.GetDropdown("character")),
        zone_(inputs.GetDropdown("zone")),
        enters_(Enters(inputs.GetDropdown("action"))) {}

 private:
  void Hook() override {
    // The direction is fixed when the trigger is made, so one of the two events is enough.
    if (enters_)
      Hear(*QueltZonePresence::Entered, &ZoneCharacterTrigger::OnZone);
    else
      Hear(*QueltZonePresence::Left, &ZoneCharacterTrigger::OnZone);
  }
  void OnZone(QueltZone& zone, const ZoneWho& who) {
    // Players come through the same events, but without a character.
    if (zone.Id() != zone_ || !who.character) return;
    // An empty choice takes any character. Otherwise the choice may be the character's id or
    // whatever else QueltCharacter::Get() finds it by, so the id is compared first and then the
    // element found.
    const QueltCharacter* wanted = character_.empty() ? nullptr : QueltCharacter::Get(character_);
    if (character_.empty() || who.character->objectApiID == character_ ||
        (wanted && &wanted->element() == who.character))
      FireForRoom(zone_ + who.Key());
  }
  std::string character_, zone_;
  bool enters_;
};

template <ZoneRoomTrigger::What what>
Own<ExecutableCommand> HearRoom(BlockParameters& inputs) {
  // The registry calls a function that takes the inputs alone, so the kind of event is a template
  // argument: each trigger name gets its own function.
  return Make<ZoneRoomTrigger>(inputs, what);
}

// ---- what they tell

float PlayersIn(ExecutableContext*, const std::string& zone) {
  return static_cast<float>(QueltZonePresence::CountIn(QueltZone::Get(zone)));
}

bool IAmIn(const RoomPlayer* who, const std::string& zone) {
  return QueltZonePresence::IsIn(who, QueltZone::Get(zone));
}

bool OpenForMe(const RoomPlayer* who, const std::string& gate) {
  const QueltGates::Handle handle = QueltGates::Get(gate);
  // A gate that can't be found counts as not open.
  return handle.IsValid() && handle.IsOpenFor(who);
}

// ---- what one can choose

const std::vector<QueltZone*>& Zones() { return QueltZone::Present(); }

std::vector<NamedRecord> Gates() {
  std::vector<NamedRecord> all;
  for (const QueltGates::Handle& one : QueltGates::All()) all.push_back({one.Id, one.Name});
  return RecordLists::Sorted(std::move(all));
}

std::vector<NamedRecord> Turnstiles() {
  std::vector<NamedRecord> all;
  for (const QueltGate* gate : QueltGate::Present()) {
    // The trigger compares ids, so a turnstile without one could never be matched.
    if (gate->IsTurnstile() && !gate->Id().empty()) all.push_back({gate->Id(), gate->Name()});
  }
  return RecordLists::Sorted(std::move(all));
}

std::vector<NamedRecord> Effects() {
  std::vector<NamedRecord> all;
  // These stay in the order of ZoneState::Effects, while the other lists are sorted.
  for (const std::string_view effect : ZoneState::Effects)
    all.push_back({std::string(effect), UI::QueltLoc::Get("zones.effect." + std::string(effect))});
  return all;
}

void TellLists() {
  // Zones can appear among the gates, so a change of either kind renews all three lists. The
  // effects don't depend on the scene and are left out.
  for (const char* list : {"creator.zones", "creator.gates", "creator.turnstiles"})
    DynamicDropdownRegistry::Changed(list);
}

}  // namespace

void RegisterZoneBlocks() {
  RecordLists::AddByName("creator.zones", &Zones, "flow.zones.unknown");
  RecordLists::Add("creator.gates", &Gates, "flow.gates.unknown");
  RecordLists::Add("creator.turnstiles", &Turnstiles, "flow.gates.unknown");
  RecordLists::Add("creator.zone_effects", &Effects, "flow.zones.unknown");
  QueltZone::Changed->Listen(Action<>(&TellLists));
  QueltGate::Changed->Listen(Action<>(&TellLists));

  using What = ZoneRoomTrigger::What;
  // The names stand in the order of the function's parameters after the ScriptRun.
  BlockCommandRegistry::Register("zones_open_gate", {"gate", "audience"}, &OpenGate);
  UseWords::Add("zones_open_gate", "use.door", UseWords::AfterNames);
  BlockCommandRegistry::Register("zones_close_gate", {"gate", "audience"}, &CloseGate);
  BlockCommandRegistry::Register("zones_set_effect", {"effect", "zone", "state"}, &SetZoneEffect);
  BlockCommandRegistry::Register("zones_switch", {"zone", "state"}, &SwitchZone);
  BlockCommandRegistry::Register<ZonePlayerTrigger>("trigger_zone_player");
  BlockCommandRegistry::Register("trigger_zone_first", &HearRoom<What::First>);
  BlockCommandRegistry::Register("trigger_zone_last", &HearRoom<What::Last>);
  BlockCommandRegistry::Register("trigger_zone_everyone", &HearRoom<What::Everyone>);
  BlockCommandRegistry::Register("trigger_zone_count", &HearRoom<What::Count>);
  BlockCommandRegistry::Register<GateBumpTrigger>("trigger_gate_bump");
  BlockCommandRegistry::Register<TurnstilePassTrigger>("trigger_turnstile_pass");
  BlockCommandRegistry::Register<ZoneCharacterTrigger>("trigger_zone_character");
  ValueReporters::Register("reporter_zone_players", &PlayersIn, "creator.zones");
  BoolReporters::Register("reporter_i_am_in_zone", &IAmIn, "creator.zones");
  BoolReporters::Register("reporter_gate_open_for_me", &OpenForMe, "creator.gates");
  BuildsOn::Add("gate", {"reporter_gate_"});
}

}  // namespace Quelt::Creator
