/*
 * Runs the animation block and fills its dropdowns. The command finds the thing and the audience,
 * then sends an "anim" effect to chosen people, asks the room, or applies the animation to the
 * node directly. The effect carries a JSON array of key, action and animation name, which
 * ApplyAnimation unpacks where it arrives. Both dropdowns are refreshed whenever the selector's
 * items change, since the names depend on the things.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/models/AnimationDispatcher.h"
#include "app/space/models/ModelClips.h"
#include "base/Text.h"
#include "base/data/Json.h"

namespace {

constexpr char Animated[] = "scene_objects.with_animations", OnTarget[] = "animations_on_target";

Task<> ControlAnimation(ScriptRun run, Choice action, Choice target, Choice animation, std::optional<Choice> wait,
                        std::optional<Choice> audience) {
  Node* found = run.Target(target, "Animation");
  if (!found) co_return;
  // Held as a Ref, since the thing may be gone before the wait at the end is over.
  Ref<Node> thing(*found);
  const std::string what = action, name = animation;
  Audience reached = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  const bool personal = reached.IsPersonalFor(&run);
  if (personal) {
    ScriptEffects::Send("anim", WriteJson(Json::array({SceneTargets::KeyOf(found), what, name})), reached, &run);
  } else if (auto* element = found->Get<RuntimeMadeObject>()) {
    // Play is the fallback, used only when AskRoom returns false.
    if (!AnimationDispatcher::AskRoom(*found, what, name)) element->Play(ModelClips::Command, what, name);
  } else {
    AnimationDispatcher::Apply(*found, what, name);
  }
  // Only a start with a named animation has an end to wait for; a stop or an empty name finishes
  // at once.
  if (!WaitChosen(wait) || !AnimationDispatcher::IsStart(what) || name.empty()) co_return;
  // A personal effect that doesn't reach this device isn't played here, so there would be no
  // completion to wait for.
  if (!personal || ScriptAuthority::Reaches(reached, &run)) {
    co_await AnimationDispatcher::AwaitCompletion(thing, name, run.Token);
  }
}

void ApplyAnimation(const std::string& payload, const ScriptRun&) {
  auto parts = ReadJson(payload);
  // Fewer than three parts drop the whole payload, while a part that isn't text becomes an empty
  // string.
  if (!parts || !parts->is_array() || parts->size() < 3) return;
  auto part = [&](size_t i) { return AsText((*parts)[i]).value_or(""); };
  if (Node* thing = SceneTargets::Find(part(0))) AnimationDispatcher::Apply(*thing, part(1), part(2));
}

std::vector<std::string> NamesOn(const std::string& target) {
  Node* thing = ObjectSelectorRegistry::GetObject(target);
  // Gives an empty list for anything that isn't a RuntimeMadeObject, in line with the filter on
  // the dropdown of things.
  return thing && thing->Get<RuntimeMadeObject>() ? AnimationDispatcher::Names(*thing) : std::vector<std::string>();
}

}  // namespace

void RegisterAnimations() {
  BlockCommandRegistry::Register("action_animation_control_animation",
                                 {"action", "target", "animation", "wait", "audience"}, &ControlAnimation);
  ScriptEffects::Register("anim", &ApplyAnimation, {"action_animation_control_animation"});
  DynamicDropdownRegistry::Register(Animated, ObjectSelectorRegistry::ListOf([](Node& thing) {
                                      return thing.Get<RuntimeMadeObject>() && AnimationDispatcher::HasAny(thing);
                                    }));
  DynamicDropdownRegistry::Register(OnTarget,
                                    {.options = [] { return DropdownList::Options(); }, .optionsFor = &NamesOn});
  ObjectSelectorRegistry::ItemsChanged->Listen([] {
    DynamicDropdownRegistry::Changed(Animated);
    DynamicDropdownRegistry::Changed(OnTarget);
  });
}
