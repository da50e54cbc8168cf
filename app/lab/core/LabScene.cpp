/*
 * Holds the lab settings of the current scene and hands their substances on. A changed record
 * leads to Read, which takes the new settings over and then raises Changed. Save only writes the
 * record: `settings` themselves change in Read alone.
 */
#include "app/lab/core/LabScene.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/space/elements/SceneRecord.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "base/Log.h"
#include "engine/scene/Layers.h"

namespace Quelt::Interactables {

namespace {

PerRun<LabSceneSettings> settings;
PerRun<Json> known;  // what they were read from

class LabSceneRecord final : public ElementFeature<LabSceneSettings> {
 public:
  bool HidesWords() const override { return true; }
  void OnCreate() override { QueltHiddenRecord::On(*this); }
};

// As everybody has them in the scene; while its things are still on their way, as the scene was saved.
void Read() {
  constexpr const char* Kind = LabSceneSettings::Block;
  const RuntimeMadeObject* record = QueltRecords::OfScene(Kind);
  std::optional<Json> block = record ? QueltRecords::Read(*record, Kind) : std::nullopt;
  const SceneMaker* maker = SceneMaker::Instance.Get();
  if (!record && maker && maker->myTP && !maker->IsSceneFullyLoaded) {
    if (const auto saved = QueltRecords::Saved(Kind); !saved.empty()) block = saved.front().block;
  }
  Json now = std::move(block).value_or(Json());
  // A record can be announced without being any different; listeners then hear nothing.
  if (now == *known) return;
  known = std::move(now);
  Reading<LabSceneSettings> read = Record::Read<LabSceneSettings>(*known, Record::Blocks);
  // Null is the ordinary case of a scene without settings, so only a block that is there and can't
  // be read is worth a warning.
  if (!read && !known->is_null()) Log::Warning("[Lab] Could not read the scene's settings: " + read.why);
  settings = std::move(read).OrDefault();
  // The substances come before Changed, so that its listeners find them in step with the settings.
  LabSubstances::Offer(settings->substances);
  LabSubstances::Carry(settings->carried.value_or(Json()));
  (*LabScene::Changed)();
}

}  // namespace

const LabSceneSettings& LabScene::Settings() { return settings; }

void LabScene::Save(const LabSceneSettings& changed) {
  // The draft has to start from the settings in force: what differs from them is what gets saved.
  Draft<LabSceneSettings> draft(Settings());
  *draft = changed;
  SceneRecord::Save(LabSceneSettings::Block, "lab.scene.record", draft, Action<bool>([](bool saved) {
                      if (!saved) UI::QueltToasts::ShowKey("lab.studio.saveFailed", UI::ToastKind::Warning);
                    }));
}

uint32_t LabScene::PeopleMask() {
  // Worked out at the first call and then kept.
  static const uint32_t mask =
      Layers::Mask({"Player", "Players", "Avatar", "LocalAvatarBody", "LocalAvatarHead", "RemotePlayer"});
  return mask;
}

void LabScene::Boot() {
  QueltRecords::Add<LabSceneRecord>(LabSceneSettings::Block);
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](std::string_view kind, auto&) {
    if (kind == LabSceneSettings::Block) Read();
  }));
}

}  // namespace Quelt::Interactables
