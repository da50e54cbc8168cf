/*
 * Puts a script's words on a text. For some people they travel as a "text" effect that ApplyText
 * sets; for the room they are kept on the network view under Call, whose handler is
 * UpdateTextMessage. A thing without such a view or without a PlayedText gets its words on this
 * device only.
 */
#include "app/blocks/world/PlayedText.h"

#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/language/ScriptText.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/ElementText.h"
#include "base/Json.h"

ElementText* PlayedText::Words(const Node& thing) { return thing.Below<ElementText>(); }

void PlayedText::OnCreate() {
  if (auto* view = node().Get<NetView>()) {
    // The call is registered at creation, so that words kept under this name find their handler.
    // Without a NetView there is nothing to register with.
    view->view().calls.Add(std::string(Call), this, &PlayedText::UpdateTextMessage);
  }
}

void PlayedText::UpdateTextMessage(const std::string& text) {
  if (ElementText* words = Words(node())) words->SetText(text);
}

namespace {

constexpr std::string_view Effect = "text";

void ApplyText(const std::string& payload, const ScriptRun&) {
  auto parts = ReadJson(payload);
  if (!parts || !parts->is_array() || parts->size() < 2) return;
  Node* thing = SceneTargets::Find(AsText((*parts)[0]).value_or(""));
  ElementText* words = thing ? PlayedText::Words(*thing) : nullptr;
  // A value that isn't text empties the words rather than leaving the old ones.
  if (words) words->SetText(AsText((*parts)[1]).value_or(""));
}

// For the whole room it is kept for those who come later; for some of the people it is theirs alone.
void SetText(ScriptRun run, Choice target, std::string value, std::optional<Choice> audience) {
  Node* thing = run.Target(target, "Set text");
  if (!thing) return;
  ElementText* words = PlayedText::Words(*thing);
  if (!words) {
    Log::Warning("[Cobble] Set text skipped: '" + thing->name + "' is not a text object.");
    return;
  }
  // Filled once, here where the run is at hand, so that everyone reached gets the same finished
  // words.
  std::string text = ScriptText::Fill(value, run);
  Audience reached = ScriptAuthority::ParseAudience(audience.value_or(Choice()));
  if (reached.IsPersonalFor(&run)) {
    ScriptEffects::Send(Effect, WriteJson(Json::array({SceneTargets::KeyOf(thing), text})), reached, &run);
  } else if (NetView* view = SceneTargets::Networked(thing); view && thing->Get<PlayedText>()) {
    // The thing needs a PlayedText as well as a view, since that component is what answers the
    // call; with a view alone the words would be kept but not shown.
    view->Keep(PlayedText::Call, text);
  } else {
    words->SetText(text);
  }
}

}  // namespace

void RegisterWorldTexts() {
  BlockCommandRegistry::Register("action_set_text_value", {"target", "value", "audience"}, &SetText);
  ScriptEffects::Register(Effect, &ApplyText);
}
