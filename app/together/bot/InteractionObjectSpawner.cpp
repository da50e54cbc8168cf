/*
 * Carries out the chat-bot's actions in the scene and gives back what the bot says about them.
 * DoTheAction lets one run through at a time and hands each action to Do, which finds the thing by
 * name or lets Spawn bring a new one. A change may show only some time after it was asked for, so
 * each step has a condition that Until polls every frame, for 8 seconds at most.
 */
#include "app/together/bot/InteractionObjectSpawner.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/space/effects/ReadyEffects.h"
#include "app/space/elements/QueltElementProps.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

using Quelt::UI::QueltLoc;
using Kind = InteractionObject::actions;

namespace {

constexpr double Patience = 8;  // seconds, until the room has told what was done

Task<bool> Until(std::function<bool()> holds) {
  // The condition is tested before the first wait, so what already holds costs no frame.
  for (const double end = Clock::RealTime() + Patience; Clock::RealTime() < end; co_await NextFrame()) {
    if (holds()) co_return true;
  }
  co_return false;
}

}  // namespace

RuntimeMadeObject* InteractionObjectSpawner::FindObjectByNameInHireachy(std::string_view name) const {
  RuntimeMadeObject* found = nullptr;
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    // Leaves out the element that this component belongs to, so the bot can't delete or paint
    // itself.
    const bool own = node().IsBelow(element->node()) || &node() == &element->node();
    if (!own && !element->beingDeleted && Text::EqualIgnoringCase(element->myName, name)) found = element;
  }
  return found;
}

Task<std::string> InteractionObjectSpawner::DoTheAction(std::vector<InteractionObject> actions) {
  const Ref<InteractionObjectSpawner> self(this);
  while (self && works_) co_await NextFrame();
  if (!self) co_return "";
  // Checked after the wait, because the right to edit may have changed while an earlier run went
  // on.
  if (!Quelt::Creator::QueltPlayers::MayEdit()) co_return QueltLoc::Get("chatbot.mayNot");
  works_ = true;
  std::string outcome = QueltLoc::Get("chatbot.nothingDone");
  co_await Seconds(0.5f);
  {
    const QueltEditRecorder::OutsideEditing records;
    for (size_t i = 0; self && i < actions.size(); ++i) {
      const std::optional<Kind> kind = actions[i].Kind();
      // Actions without a known kind are skipped and leave the outcome as it was.
      if (kind) outcome = co_await Do(actions[i], *kind);
    }
  }
  // Lets in the runs that wait above; an exit added after works_ is set has to do the same.
  if (self) works_ = false;
  co_return outcome;
}

Task<std::string> InteractionObjectSpawner::Do(InteractionObject action, Kind kind) {
  const std::string late = QueltLoc::Get("chatbot.notDone", {action.objectToAffect});
  if (kind == Kind::spawn) {
    const bool there = co_await Spawn(action.objectToAffect);
    co_return there ? action.description : action.NotFound();
  }
  const Ref<RuntimeMadeObject> thing(FindObjectByNameInHireachy(action.objectToAffect));
  if (!thing) co_return action.NotFound();
  std::function<bool()> done;
  switch (kind) {
    case Kind::destroy:
      thing->OnClickDelete();
      done = [thing] { return !thing; };
      break;
    case Kind::hide:
    case Kind::show:
      thing->SetPhotonActive(kind == Kind::show);
      // A thing that has vanished counts as done; otherwise the wait would run its full 8 seconds.
      done = [thing, kind] { return !thing || thing->node().active() == (kind == Kind::show); };
      break;
    case Kind::rename:
      thing->SetPhotonName(action.param);
      done = [thing, name = action.param] { return !thing || thing->myName == name; };
      break;
    default: {
      // A colour that can't be read ends the action here, before the thing is touched.
      const std::optional<Color> colour = Quelt::UI::QueltTheme::TryHex(action.param);
      if (!colour) {
        Log::Error("[ChatBot] \"" + action.param + "\" is no colour.");
        co_return std::string(BotAnswer::InvalidColor);
      }
      thing->ChangeMaterialsColors(*colour);
      done = [thing] { return !thing || thing->Props().painted; };
    }
  }
  co_return co_await Until(std::move(done)) ? action.description : late;
}

Task<bool> InteractionObjectSpawner::Spawn(std::string name) {
  const ToolsGenerator* toolbox = ToolsGenerator::Instance.Get();
  const auto named = [&](std::string_view other) { return Text::EqualIgnoringCase(other, name); };
  Ref<RuntimeMadeObject> made;
  // Tiles of the toolbox come first. A tile that is found but fails to be placed doesn't lead on
  // to places and effects of the same name.
  bool known = false;
  if (toolbox) {
    const auto tile =
        std::ranges::find_if(toolbox->ObjectsInSpawnlist, [&](const ToolBoxBTN& one) { return named(one.name); });
    if (tile != toolbox->ObjectsInSpawnlist.end()) {
      known = true;
      made = co_await TileSpawner::Place(ToolBoxBTN(*tile));
    }
  }
  if (toolbox && !known) {
    using Ready = PrefabPhotonSpawnManager;
    std::string address, title;
    Ready::objectType type = Ready::env;
    if (const Ready::Templates* places = co_await Ready::FetchTemplates()) {
      for (const SceneEnvironementResult& one : *places) {
        // There is no early exit: of several places with this name the last one counts, whereas
        // below the first effect does, and only if no place was found.
        if (!named(one.name)) continue;
        address = one.identifier;
        title = one.name;
      }
    }
    for (const ReadyEffects::Effect& effect : ReadyEffects::All()) {
      if (!address.empty() || !(named(effect.name) || named(QueltLoc::Get(effect.key)))) continue;
      address = effect.name;
      title = QueltLoc::Get(effect.key);
      type = Ready::effect;
    }
    if (!address.empty()) made = co_await Ready::SpawnObject(address, type, title);
  }
  if (!made) {
    Log::Warning("Sorry,prefab not found!");
    co_return false;
  }
  // It is there once one sees it and it has its name, or can't be brought.
  co_await Until(
      [made] { return !made || (!made->myName.empty() && QueltSpawnSizing::TryMeasure(&made->node()).has_value()); });
  // Even after a timeout this is true as long as the thing exists, with or without a name or a
  // size.
  co_return made;
}
