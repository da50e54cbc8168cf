// Blocks that change and read the settings of lab objects, what people wear, and what the lab looked like before.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabState.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/core/LabWear.h"
#include "app/network/hub/ForPeople.h"

namespace Quelt::Interactables {

using Creator::FeatureTrigger;

namespace {

using Lab = LabFlowBlocks;

// ---- what they do

void Set(ScriptRun, Choice setting, Choice object, std::string value) {
  // Find is told the name of the input too, here and in the blocks below. If it finds nothing, or
  // the setting gives no key, the block does nothing.
  LabObject* lab = Lab::Find(object, "object");
  const std::string key = Lab::Key(setting);
  // The value comes as text, so Meant needs the object and the key to make of it what this setting
  // takes.
  if (lab && !key.empty()) lab->Force(key, Lab::Meant(*lab, key, value));
}

void Allow(ScriptRun, std::optional<Choice> allow, Choice setting, Choice object) {
  LabObject* lab = Lab::Find(object, "object");
  const std::string key = Lab::Key(setting);
  // Only the word Stop forbids. A block without a choice allows, as does any other word.
  if (lab && !key.empty()) lab->Allow(key, !allow || *allow != "Stop");
}

void ResetThing(ScriptRun, Choice object) {
  if (LabObject* lab = Lab::Find(object, "object")) lab->ResetToSetup();
}

void Turn(ScriptRun, Choice object, float angle) {
  // The angle is snapped before it is forced, so a script reaches the same steps as a maker who
  // turns the object on its card.
  if (LabObject* lab = Lab::Find(object, "object")) lab->Force("angle", LabTurn::Snap(*lab, angle));
}

// Input is the place in Inputs, not a number of the script: 0 reads the laser input, 1 the heater
// input. Both blocks switch the same setting, "on".
template <int Input>
void Switch(ScriptRun, std::optional<Choice> onoff, Choice thing) {
  constexpr const char* Inputs[]{"laser", "heater"};
  // Switched also gets the present state, since onoff may be missing and the new state can then
  // depend on the old one.
  if (LabObject* lab = Lab::Find(thing, Inputs[Input])) lab->Force("on", Lab::Switched(onoff, lab->Bool("on")));
}

void Colour(ScriptRun, Choice laser, std::optional<Choice> colour) {
  if (LabObject* lab = Lab::Find(laser, "laser")) lab->Force("colour", colour.value_or(Choice("red")));
}

void SetTarget(ScriptRun, Choice heater, float degrees) {
  // Degrees outside 20 to 300 are moved to the nearer end: 500 becomes 300, and 5 becomes 20.
  if (LabObject* lab = Lab::Find(heater, "heater")) lab->Force("target", std::clamp(degrees, 20.0f, 300.0f));
}

void Lock(ScriptRun, std::optional<Choice> lock, Choice board) {
  // Without a choice the board is locked; only Unlock opens it.
  if (LabObject* lab = Lab::Find(board, "board")) lab->Force("locked", !lock || *lock != "Unlock");
}

void SaveSnapshot(ScriptRun, std::string name) { LabState::SaveSnapshot(name); }
void RestoreSnapshot(ScriptRun, std::string name) { LabState::RestoreSnapshot(name); }

// ---- what people wear: each device sees to its own person

constexpr const char* WearEffect = "lab.wear";

char LetterOf(std::string_view word) {
  if (word == "coat") return LabWear::Coat;
  if (word == "gloves") return LabWear::Gloves;
  // Every word that is not coat, gloves or tongs means goggles, an empty one too.
  return word == "tongs" ? LabWear::Tongs : LabWear::Goggles;
}

void Wear(ScriptRun run, std::optional<Choice> puton, Choice wear, std::optional<Choice> audience) {
  // The message is two characters, a sign and the letter of the piece: taking off gloves gives '-'
  // and then LabWear::Gloves. Without a choice the piece is put on.
  const std::string what{puton && *puton == "Take off" ? '-' : '+', LetterOf(wear)};
  const Audience whom = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  // For everyone it goes out as a notice whose second argument is the letter alone, so putting on
  // and taking off one piece share it. Any other audience is reached through ScriptEffects. Both
  // ways end in PutOn.
  if (whom.Kind == Audience::Kinds::Everyone)
    Creator::ForPeople::Tell(WearEffect, what.substr(1), what, std::nullopt);
  else
    ScriptEffects::Send(WearEffect, what, whom, &run);
}

void PutOn(const std::string& what) {
  constexpr char Known[]{LabWear::Goggles, LabWear::Coat, LabWear::Gloves, LabWear::Tongs};
  // Text that is not two characters long, or has an unknown letter, changes nothing. Of the sign
  // only '+' puts on; anything else takes off.
  if (what.size() == 2 && std::ranges::count(Known, what[1])) LabWear::Set(what[1], what[0] == '+');
}

// ---- what they hear of

class SettingChanged final : public FeatureTrigger {
 public:
  // The dropdown's setting is cut down to its key here, once, because the event reports bare keys.
  explicit SettingChanged(BlockParameters& inputs)
      : key_(Lab::Key(inputs.GetDropdown("setting"))), object_(inputs.GetDropdown("object")) {}

 private:
  void Hook() override { Hear(*LabEvents::ParamChanged, &SettingChanged::OnChanged); }
  void OnChanged(LabObject& lab, const std::string& key, LabObject::Player) {
    if (key == key_ && lab.Id() == object_) Fire();
  }
  std::string key_, object_;
};

// ---- what they tell

float ValueOf(ExecutableContext*, const std::string& value) {
  // One dropdown value names both the object and its setting; Split takes them apart.
  const Lab::Part part = Lab::Split(value);
  const LabObject* lab = LabObject::Find(part.id);
  if (!lab || part.what.empty()) return 0;
  // A switch is told as a number, 1 for on and 0 for off; the kind of the stored value decides how
  // it is read.
  return lab->Value(part.what).is_boolean() ? lab->Bool(part.what) : lab->Number(part.what);
}

float AngleOf(ExecutableContext*, const std::string& id) {
  const LabObject* lab = LabObject::Find(id);
  return lab ? lab->Number("angle") : 0;
}

bool IsOn(ExecutableContext*, const std::string& id) {
  const LabObject* lab = LabObject::Find(id);
  return lab && lab->Bool("on");
}

}  // namespace

void LabFlowBlocks::AddThings() {
  BuildsOn::Add("lab", {"reporter_lab_"});
  // The names of the inputs stand in the order of the function's parameters after ScriptRun.
  // Change one list and the other must follow.
  BlockCommandRegistry::Register("lab_set", {"setting", "object", "value"}, &Set);
  BlockCommandRegistry::Register("lab_allow", {"allow", "setting", "object"}, &Allow);
  BlockCommandRegistry::Register("lab_reset", {"object"}, &ResetThing);
  BlockCommandRegistry::Register("lab_turn", {"object", "angle"}, &Turn);
  BlockCommandRegistry::Register<SettingChanged>("trigger_lab_changed");
  ValueReporters::Register("reporter_lab_value", &ValueOf, "creator.lab_values");
  ValueReporters::Register("reporter_lab_angle", &AngleOf, "creator.lab_turnables");

  BlockCommandRegistry::Register("lab_laser", {"onoff", "laser"}, &Switch<0>);
  BlockCommandRegistry::Register("lab_laser_colour", {"laser", "colour"}, &Colour);
  BoolReporters::Register("reporter_lab_laser_on", &IsOn, "creator.lab_lasers");
  BlockCommandRegistry::Register("lab_heater", {"onoff", "heater"}, &Switch<1>);
  BlockCommandRegistry::Register("lab_heater_target", {"heater", "n"}, &SetTarget);
  BlockCommandRegistry::Register("lab_board_lock", {"lock", "board"}, &Lock);

  BlockCommandRegistry::Register("lab_snapshot_save", {"name"}, &SaveSnapshot);
  BlockCommandRegistry::Register("lab_snapshot_restore", {"name"}, &RestoreSnapshot);

  // The effect and the notice share the name WearEffect and the same handler, so a message means
  // the same whichever way Wear sent it.
  ScriptEffects::Register(WearEffect, [](const std::string& what, const ScriptRun&) { PutOn(what); }, {"lab_wear"});
  Creator::QueltCreatorNet::OnNotice(
      WearEffect, [](RoomPlayer*, const std::string& what) { PutOn(what); },
      [](const RoomPlayer* by) { return Creator::QueltPlayers::ByScript(by, {"lab_wear"}); });
  BlockCommandRegistry::Register("lab_wear", {"puton", "wear", "audience"}, &Wear);
  BoolReporters::Register(
      "reporter_lab_wears",
      [](const RoomPlayer* who, const std::string& wear) { return LabWear::Wears(LetterOf(wear), who); },
      "creator.lab_wear");
}

}  // namespace Quelt::Interactables
