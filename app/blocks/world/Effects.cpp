/*
 * Lets scripts highlight things and play short sounds for a chosen audience. The commands only
 * send a payload; the Apply functions registered under the same effect name do the work where it
 * arrives. A highlight is registered as lasting, with a reader and a writer that turn its payload
 * into a state and back, whereas a sound is registered as brief.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/world/World.h"
#include "app/interface/sound/QueltUISound.h"
#include "base/Text.h"
#include "base/data/Json.h"

namespace {

std::string Word(std::string_view choice) { return Text::Lower(Text::Trim(choice)); }

// ---- a bright line around a thing

void Highlight(ScriptRun run, Choice action, Choice target, std::optional<Choice> audience) {
  Node* thing = run.Target(target, "Highlight");
  if (!thing) return;
  // Any action that doesn't begin with "stop" switches it on: " Stop " gives false, an empty
  // action gives true.
  bool on = !Word(action).starts_with("stop");
  ScriptEffects::Send("highlight", WriteJson(Json::array({SceneTargets::KeyOf(thing), on})),
                      ScriptAuthority::ParseAudience(audience.value_or(Choice())), &run);
}

using Lasting = ScriptEffects::Lasting;

// Nothing comes back for a payload without a key, but a flag that can't be read counts as off.
// ["k", true] becomes {k, true}, and WriteHighlight makes the same array of it again.
std::optional<Lasting::State> ReadHighlight(const std::string& payload) {
  const auto parts = ReadJson(payload);
  if (!parts || !parts->is_array() || parts->size() < 2) return {};
  const std::string thing = AsText((*parts)[0]).value_or("");
  if (thing.empty()) return {};
  return Lasting::State{thing, AsFlag((*parts)[1]).value_or(false)};
}

std::string WriteHighlight(const Lasting::State& state) { return WriteJson(Json::array({state.thing, state.on})); }

void ApplyHighlight(const std::string& payload, const ScriptRun&) {
  const auto state = ReadHighlight(payload);
  Node* thing = state ? SceneTargets::Find(state->thing) : nullptr;
  // A thing that isn't found, or has no ObjectSelectorItem, is passed over.
  if (auto* item = thing ? thing->Get<ObjectSelectorItem>() : nullptr) item->SetHighlighted(state->on);
}

void ClearHighlights(const std::string&) {
  // Another page may still want its highlights, so nothing is cleared until none is running.
  if (!PageExecutionRegistry::RunningIds().empty()) return;
  for (Node* thing : ObjectSelectorRegistry::GetAll()) thing->Get<ObjectSelectorItem>()->SetHighlighted(false);
}

// ---- short sounds

void PlaySound(ScriptRun run, Choice sound, std::optional<Choice> audience) {
  ScriptEffects::Send("sfx", sound, ScriptAuthority::ParseAudience(audience.value_or(Choice())), &run);
}

void ApplySound(const std::string& payload, const ScriptRun&) {
  std::string word = Word(payload);
  using enum Quelt::UI::QueltUICue;
  // A word that matches none of these, the empty one included, sounds as Success. " Alert " was
  // turned into "alert" above and gives Warning.
  Quelt::UI::QueltUISound::Play(word == "error"                              ? Error
                                : word == "alert" || word == "warning"       ? Warning
                                : word == "notification" || word == "notify" ? Notify
                                : word == "click"                            ? Click
                                                                             : Success);
}

}  // namespace

void RegisterWorldEffects() {
  BlockCommandRegistry::Register("appearance_highlight", {"action", "target", "audience"}, &Highlight);
  BlockCommandRegistry::Register("sound_play_effect", {"sound", "audience"}, &PlaySound);
  ScriptEffects::Register("highlight", &ApplyHighlight, {"appearance_highlight"},
                          Lasting{"cn_fx_hl_", &ReadHighlight, &WriteHighlight});
  ScriptEffects::Register("sfx", &ApplySound, {"sound_play_effect"}, {}, ScriptEffects::Brief);
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>(&ClearHighlights));
}
