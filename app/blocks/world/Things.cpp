/*
 * Carries out the blocks that change a thing's words, visibility, colour, physics switches and
 * parent, or delete it. A block function finds its target through the run. Text and visibility
 * then part ways: for a personal audience they go out as a script effect whose payload ApplyText
 * or ApplyVisible unpacks, otherwise the change is played on the element as a call to the room.
 * RegisterThings ties the block names to the functions and the effect names to their receivers, so
 * the names used for sending and for registering have to agree.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/BuildsOn.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/language/ScriptText.h"
#include "app/blocks/world/EffectsForOne.h"
#include "app/blocks/world/ScriptColours.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/TextSystem.h"
#include "app/space/nodes/ElementText.h"
#include "base/Text.h"
#include "base/data/Json.h"

// What scripts do to things is play: the room keeps it for those who come later, and nothing of it is ever saved.
namespace {

// Null stands both for a target that isn't found and for one that is no RuntimeMadeObject, so
// callers need just one check.
RuntimeMadeObject* Element(const ScriptRun& run, const Choice& target, std::string_view block) {
  const Node* thing = run.Target(target, block);
  return thing ? thing->Get<RuntimeMadeObject>() : nullptr;
}

// It happens here, too, once the room tells it. Blocks that build on it wait for that.
template <class T>
void PlayInOrder(RuntimeMadeObject& element, std::string_view call, const T& value) {
  // The two calls that come through here, RPC_SetMeshRenderer and RPC_Set_Object_Parent, are the
  // ones that RegisterThings gives to BuildsOn. The names must match on both sides.
  Quelt::Creator::Unanswered::Called(call);
  element.Play(call, value);
}

// Effects on a thing carry its key and a value.
std::string ThingPayload(const Node& thing, Json value) {
  // Read relies on this order: hiding a thing with the key k gives [k, false].
  return WriteJson(Json::array({SceneTargets::KeyOf(&thing), std::move(value)}));
}
// Anything but an array of at least two entries gives null and leaves value as it was. With a good
// array value is filled before the thing is looked up, so it can be set although null comes back.
Node* Read(const std::string& payload, Json& value) {
  auto parts = ReadJson(payload);
  if (!parts || !parts->is_array() || parts->size() < 2) return nullptr;
  value = (*parts)[1];
  return SceneTargets::Find(AsText((*parts)[0]).value_or(""));
}

// ---- words

void ApplyText(const std::string& payload, const ScriptRun&) {
  Json text;
  Node* thing = Read(payload, text);
  // A value that AsText can't read empties the words instead of leaving the old ones.
  const std::string said = AsText(text).value_or("");
  if (auto* element = thing ? thing->Get<TextSystem>() : nullptr) {
    element->SayHere(said);
    // Kept just for a TextSystem, because that is the type whose toldAt is registered under "text"
    // below.
    EffectsForOne::Keep("text", *thing, "", payload);
  } else if (ElementText* words = thing ? thing->Below<ElementText>() : nullptr) {
    words->SetText(said);
  }
}

// An absent audience is parsed as an empty choice. If the audience isn't personal, an element
// plays the text to the room, while words on a thing that is no element are set directly.
void SetText(ScriptRun run, Choice target, std::string value, std::optional<Choice> audience) {
  Node* thing = run.Target(target, "Set text");
  if (!thing) return;
  ElementText* words = thing->Below<ElementText>();
  if (!words) {
    Log::Warning("[Cobble] Set text skipped: '" + thing->name + "' is not a text object.");
    return;
  }
  // Placeholders are filled before sending, with the run of the sender. ApplyText shows what it
  // gets as it is.
  std::string text = ScriptText::Fill(value, run);
  Audience reached = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  if (reached.IsPersonalFor(&run))
    ScriptEffects::Send("text", ThingPayload(*thing, text), reached, &run);
  else if (auto* element = thing->Get<RuntimeMadeObject>())
    element->Play("UpdateTextMessage", text);
  else
    words->SetText(text);
}

// ---- whether it is seen

void Show(RuntimeMadeObject& element, bool visible, const std::optional<Choice>& audience, const ScriptRun& run) {
  Audience reached = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  if (reached.IsPersonalFor(&run))
    ScriptEffects::Send("visible", ThingPayload(element.node(), visible), reached, &run);
  else
    PlayInOrder(element, "RPC_SetMeshRenderer", visible);
}

// The receiving end of Show for a personal audience. A value that is no flag counts as hidden.
void ApplyVisible(const std::string& payload, const ScriptRun&) {
  Json visible;
  Node* thing = Read(payload, visible);
  auto* element = thing ? thing->Get<ElementCalls>() : nullptr;
  if (!element) return;
  element->ShowHere(AsFlag(visible).value_or(false));
  EffectsForOne::Keep("visible", *thing, "", payload);
}

// Just "hide" hides, whatever its capitals and the blanks around it. An empty or unknown action
// shows the thing.
void SetVisible(ScriptRun run, Choice action, Choice target, std::optional<Choice> audience) {
  if (auto* element = Element(run, target, "Show / hide"))
    Show(*element, Text::Lower(Text::Trim(action)) != "hide", audience, run);
}

void InverseVisibility(ScriptRun run, Choice target, std::optional<Choice> audience) {
  auto* element = Element(run, target, "Show or hide");
  if (!element) return;
  // For everybody, what the person here alone sees of it doesn't count.
  const bool personal = ScriptAuthority::ParseAudience(audience.value_or(Choice())).IsPersonalFor(&run);
  // Suppose the room shows a thing that is hidden for this person alone. Flipped for everybody it
  // becomes hidden, since ShownInRoom is true; flipped for this person it is shown again, since
  // isMeshVisible is false.
  Show(*element, !(personal ? element->isMeshVisible : ElementCalls::ShownInRoom(*element)), audience, run);
}

// ---- colour and body

void SetColour(ScriptRun run, Choice target, Choice colour) {
  // A colour that can't be read paints the thing white; the block isn't skipped.
  Color paint = ScriptColours::Of(colour).value_or(Color{1, 1, 1});
  if (auto* element = Element(run, target, "Set colour")) {
    element->Play("RPC_ChangeMaterialsColors", paint.r, paint.g, paint.b, paint.a);
  }
}

// Every other word, an empty one too, means off.
bool IsOn(const Choice& status) {
  std::string word = Text::Lower(Text::Trim(status));
  return word == "active" || word == "on" || word == "yes" || word == "true";
}

// The room's call by which a thing falls, stays in place, lets people through or can be taken.
constexpr char Gravity[] = "RPC_Set_Object_Gravity", Kinematic[] = "RPC_Set_Object_Kinematic",
               Trigger[] = "RPC_Set_Object_Trigger", Grabbable[] = "RPC_Set_Object_Grabbable";
// The call is a template argument so that each block gets a plain function of its own to register.
// A string literal can't be such an argument, hence the named arrays above.
template <const char* call>
void Switch(ScriptRun run, Choice status, Choice target) {
  auto* element = Element(run, target, "Switch");
  bool solid = std::string_view(call) == Trigger;  // what is solid lets nobody through
  // The comparison turns the status round for Trigger alone: "on" gives true for gravity, but for
  // solid true != true gives false, so the thing stops being a trigger.
  if (element) element->Play(call, IsOn(status) != solid);
}

// ---- where it hangs, and whether it is there

void Attach(ScriptRun run, Choice target, Choice parent) {
  auto* element = Element(run, target, "Attach");
  const Node* to = run.Target(parent, "Attach");
  const NetView* view = to ? to->Get<NetView>() : nullptr;
  // A parent that hangs below the thing itself is refused, as the two would form a ring. The
  // parent needs a NetView, because its id is what the room is told.
  if (element && view && !to->IsBelow(element->node())) PlayInOrder(*element, "RPC_Set_Object_Parent", view->id());
}

void Detach(ScriptRun run, Choice target) {
  // Zero takes the place of the parent's view id, which means no parent.
  if (auto* element = Element(run, target, "Detach")) PlayInOrder(*element, "RPC_Set_Object_Parent", int32_t{0});
}

Task<> DeleteThing(ScriptRun run, Choice target) {
  return SceneTargets::DeleteAsync(run.Target(target, "Delete"), run.Token);
}

}  // namespace

// The names in braces follow the order of the function's parameters after the run. Many of these
// are of the same type, so two swapped names would compile and swap the values.
void RegisterThings() {
  BlockCommandRegistry::Register("action_set_text_value", {"target", "value", "audience"}, &SetText);
  BlockCommandRegistry::Register("appearance_set_visibility", {"action", "target", "audience"}, &SetVisible);
  BlockCommandRegistry::Register("appearance_inverse_visibility", {"target", "audience"}, &InverseVisibility);
  BlockCommandRegistry::Register("appearance_set_colour", {"target", "colour"}, &SetColour);
  BlockCommandRegistry::Register("action_physics_set_gravity", {"status", "target"}, &Switch<Gravity>);
  BlockCommandRegistry::Register("action_physics_set_kinematic", {"status", "target"}, &Switch<Kinematic>);
  BlockCommandRegistry::Register("action_physics_set_solid", {"status", "target"}, &Switch<Trigger>);
  BlockCommandRegistry::Register("action_physics_set_grabable", {"status", "target"}, &Switch<Grabbable>);
  BlockCommandRegistry::Register("action_transform_set_parent", {"target", "parent"}, &Attach);
  BlockCommandRegistry::Register("action_transform_unparent", {"target"}, &Detach);
  BlockCommandRegistry::Register("action_delete_object", {"target"}, &DeleteThing);
  // A flip straight after a "show" has to wait for it, otherwise it would turn round the state
  // from before.
  BuildsOn::Add("RPC_SetMeshRenderer", {"reporter_is_visible", "reporter_is_hidden", "appearance_inverse_visibility"});
  BuildsOn::Add("RPC_Set_Object_Parent",
                {"motion_", "action_transform_", "paths_", "reporter_target_", "reporter_distance_to",
                 "players_teleport", "reporter_is_visible", "reporter_is_hidden"});
  ScriptEffects::Register("text", &ApplyText, {"action_set_text_value"});
  ScriptEffects::Register("visible", &ApplyVisible, {"appearance_set_visibility", "appearance_inverse_visibility"});
  EffectsForOne::Add("text", [](const Node& thing) {
    const auto* words = thing.Get<TextSystem>();
    return words ? words->toldAt() : 0;
  });
  EffectsForOne::Add("visible", [](const Node& thing) {
    const auto* seen = thing.Get<ElementCalls>();
    return seen ? seen->toldAt() : 0;
  });
}
