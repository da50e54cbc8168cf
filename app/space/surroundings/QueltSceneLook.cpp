/*
 * Keeps a draft of the scene's look, shows it and saves what its makers change. A changed record
 * or a newly standing ground leads to Read, which fills the draft and calls Show; that passes the
 * look to the atmosphere, the ground and the lighting, then tells listeners. Edits show at once
 * and mark the draft unsent, until OnFrame or a direct Flush saves it.
 */
#include "app/space/surroundings/QueltSceneLook.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/network/VirtualWorldManager.h"
#include "app/space/elements/SceneRecord.h"
#include "app/space/looks/SceneLookPresets.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "app/space/surroundings/DayNightManager.h"
#include "app/space/surroundings/QueltAtmosphere.h"
#include "app/space/surroundings/QueltAutoLighting.h"
#include "app/space/surroundings/QueltGround.h"
#include "base/Log.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

void QueltSceneLook::Boot() {
  QueltRecords::Add<SceneLookRecord>(SceneLookBlock::Block);
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](std::string_view kind, auto&) {
    if (kind == SceneLookBlock::Block) Read();
  }));
  QueltGround::Stands->Listen(Action<>([] {
    // With a new ground the saved look may count again, until the record itself turns up.
    arrived = false;
    Read();
  }));
  VirtualWorldManager::leaving->Listen(Action<>(&QueltSceneLook::Flush));
  Scenes::Kept().Add("[QUELT] Scene look").Add<QueltSceneLook>();
}

const SceneLookBlock& QueltSceneLook::Current() { return **draft; }
bool QueltSceneLook::HasOpenWorld() { return bool(QueltGround::Here); }

// As it was saved, until its record is in the room. Without a record it looks as every new space.
void QueltSceneLook::Read() {
  std::optional<Json> block;
  if (const RuntimeMadeObject* record = QueltRecords::OfScene(SceneLookBlock::Block)) {
    // From here on the saved block is ignored, so a record that goes away leaves the default look,
    // not an outdated one.
    arrived = true;
    QueltHiddenRecord::On(*record);
    block = QueltRecords::Read(*record, SceneLookBlock::Block);
  } else if (const auto saved = QueltRecords::Saved(SceneLookBlock::Block); !*arrived && !saved.empty()) {
    block = saved.front().block;
  }
  Reading<SceneLookBlock> look = Record::Read<SceneLookBlock>(block.value_or(Json::object()), Record::Blocks);
  if (!look) Log::Warning("[SceneLook] Could not read the scene's look: " + look.why);
  draft->Follow(std::move(look).OrDefault());
  Show();
}

void QueltSceneLook::Show() {
  // A copy, so that the night switch changes what is seen but not the draft that gets saved.
  SceneLookBlock look = Current();
  // In a scene that is dark by day, the switch brings the light.
  if (DayNightManager::IsNight()) look.sky = SceneLookPresets::Sky(look.sky).groundShare.g < 0.5f ? "day" : "night";
  QueltAtmosphere::Apply(look);
  if (QueltGround::Here) QueltGround::Here->Apply(look);
  QueltAutoLighting::Invalidate();
  (*Changed)();
}

void QueltSceneLook::OnFrame() {
  if (*unsent && Clock::RealTime() >= *nextSend) Flush();
}

void QueltSceneLook::Flush() {
  if (!std::exchange(*unsent, false)) return;
  // After a save at 10.0 seconds, OnFrame waits until 10.2. A direct Flush doesn't wait.
  nextSend = Clock::RealTime() + SendEvery;
  SceneRecord::Save(SceneLookBlock::Block, "look.record", *draft, Action<bool>(&QueltSceneLook::Say));
}

void QueltSceneLook::Say(bool saved) {
  if (!saved) Quelt::UI::QueltToasts::ShowKey("look.saveFailed", Quelt::UI::ToastKind::Error);
}
