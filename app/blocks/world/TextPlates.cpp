/*
 * Shows, hides or paints the plate behind a text. Both blocks meet in Change, which picks one of
 * three ways: a message to some people, which Apply carries out on their devices, a call played on
 * the element, or a direct change where the thing is no element. A change carries either a
 * visibility or a colour, and an absent visibility means that the colour counts.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/world/EffectsForOne.h"
#include "app/blocks/world/ScriptColours.h"
#include "app/blocks/world/World.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/looks/QueltTextPlate.h"
#include "app/space/looks/TextSystem.h"
#include "app/space/nodes/ElementText.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/data/Json.h"

// The plate behind words, shown, hidden or in another colour: for everybody, also those who come later, or for some.
namespace {

constexpr const char* Effect = "textBackground";

void Change(const ScriptRun& run, const Choice& target, std::optional<bool> shown, const std::string& colour,
            const std::optional<Choice>& audience) {
  Node* thing = run.Target(target, "Text background");
  if (!thing) return;
  if (!thing->Below<ElementText>()) return Log::Warning("[Flow] Text background: " + thing->name + " is not a text.");
  const Audience whom = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  auto* element = thing->Get<RuntimeMadeObject>();
  if (whom.IsPersonalFor(&run)) {
    // An absent visibility travels as -1: hiding gives 0 and an empty colour, painting gives -1
    // and the hex value. Apply reads the same three places in this order.
    const Json change = Json::array({SceneTargets::KeyOf(thing), shown ? int{*shown} : -1, colour});
    ScriptEffects::Send(Effect, WriteJson(change), whom, &run);
  } else if (!element) {
    QueltTextPlate::Flow(*thing, shown, colour);
  } else if (shown) {
    element->Play("UpdateTextBackgroundShown", *shown);
  } else {
    element->Play("UpdateTextBackgroundColour", colour);
  }
}

void Show(ScriptRun run, std::optional<Choice> action, Choice target, std::optional<Choice> audience) {
  // Anything but "hide" shows the plate, also a missing action.
  Change(run, target, !Text::EqualIgnoringCase(action.value_or(Choice()), "hide"), "", audience);
}

void Paint(ScriptRun run, Choice colour, Choice target, std::optional<Choice> audience) {
  // An unknown colour becomes white, and the plate is made opaque whatever the script gave.
  Color plain = ScriptColours::Of(colour).value_or(Color{1, 1, 1});
  plain.a = 1;
  Change(run, target, {}, Quelt::UI::QueltTheme::ToHex(plain), audience);
}

void Apply(const std::string& payload, const ScriptRun&) {
  const auto change = ReadJson(payload);
  // A payload that can't be read, or is too short, changes nothing.
  if (!change || !change->is_array() || change->size() < 3) return;
  Node* thing = SceneTargets::Find(AsText((*change)[0]).value_or(""));
  if (!thing || !thing->Below<ElementText>()) return;
  const int shown = static_cast<int>(AsNumber((*change)[1]).value_or(-1));
  QueltTextPlate::FlowHere(*thing, shown < 0 ? std::nullopt : std::optional(shown == 1),
                           AsText((*change)[2]).value_or(""));
  // Colour and visibility are kept under different suffixes, since each payload holds only one of
  // them.
  EffectsForOne::Keep(Effect, *thing, shown < 0 ? ".colour" : "", payload);
}

}  // namespace

void RegisterTextPlates() {
  BlockCommandRegistry::Register("text_background_show", {"action", "target", "audience"}, &Show);
  BlockCommandRegistry::Register("text_background_colour", {"colour", "target", "audience"}, &Paint);
  ScriptEffects::Register(Effect, &Apply, {"text_background_show", "text_background_colour"});
  EffectsForOne::Add(Effect, [](const Node& thing) {
    const auto* words = thing.Get<TextSystem>();
    return words ? words->plateToldAt() : 0;
  });
}
