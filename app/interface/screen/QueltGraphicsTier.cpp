/*
 * Picks a quality level by joining the device family's name with a preset, either saved by the
 * user or guessed from chip, model and memory. Init listens for scene loads, after which Refresh
 * applies a level only if the family has changed, while Set applies one at once. Changes of
 * quality also set the shader globals again. The family last applied is shared state for the run.
 */
#include "app/interface/screen/QueltGraphicsTier.h"

#include "app/interface/screen/DeviceManager.h"
#include "base/Log.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "engine/device/Machine.h"
#include "engine/render/Environment.h"
#include "engine/render/Quality.h"
#include "engine/scene/Scene.h"

namespace {

// Indexed by Family and Preset, so the order must follow those enums. Auto is -1 and has no name
// here: Current turns it into a real preset first.
constexpr std::string_view FamilyNames[] = {"Phone", "Desktop", "Headset"}, PresetNames[] = {"Low", "Medium", "High"};

PerRun<int> applied{-1};
PerRun<Event<>> changed;

std::string KeyOf(QueltGraphicsTier::Family family) {
  return std::string(QueltGraphicsTier::PrefKey) + std::string(FamilyNames[family]);
}

// Case counts: callers lower the text first, so the parts must be written in lower case too.
bool HasAny(const std::string& text, std::initializer_list<std::string_view> parts) {
  return std::ranges::any_of(parts, [&](std::string_view part) { return text.find(part) != std::string::npos; });
}

}  // namespace

Event<>& QueltGraphicsTier::Changed() { return changed; }

void QueltGraphicsTier::Init() {
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([](Scene&, SceneMode) { Refresh(); }));
  Quality::changed().Listen(Action<>(&QueltGraphicsTier::ApplyShaderLook));
  // No family has the value -1, so the Refresh below is sure to apply a level.
  applied = -1;
  Refresh();
  // Called directly as well, so that the globals are set even if no change of quality was
  // announced.
  ApplyShaderLook();
}

QueltGraphicsTier::Family QueltGraphicsTier::CurrentFamily() {
  // Without a DeviceManager a headset can't be told apart and counts as Phone or Desktop. Once
  // there is one, the Refresh after a scene load puts this right.
  if (!DeviceManager::Instance.Get()) return Machine::Here().mobile ? Phone : Desktop;
  return DeviceManager::IsHeadset() ? Headset : DeviceManager::IsMobile() ? Phone : Desktop;
}

// Saved numbers out of range are pulled in: 7 becomes High, -5 becomes Auto.
int QueltGraphicsTier::Chosen() { return std::clamp<int>(Settings::Int(KeyOf(CurrentFamily()), Auto), Auto, High); }

int QueltGraphicsTier::Current() {
  int chosen = Chosen();
  return chosen == Auto ? Detected() : chosen;
}

int QueltGraphicsTier::Detect(Family family) {
  const Machine& machine = Machine::Here();
  const std::string chip = Text::Lower(machine.chip), model = Text::Lower(machine.model);
  if (family == Phone) {
    if (HasAny(chip, {"adreno (tm) 4", "adreno (tm) 5", "mali-t", "powervr"})) return Low;
    // The cores matter only where machine.apple is false. With 6000 MB such a machine gets Medium,
    // while one with machine.apple set gets High.
    if (machine.apple ? machine.memory >= 5500 : machine.memory >= 7000 && machine.cores >= 8) return High;
    return machine.memory >= 3500 ? Medium : Low;
  }
  const bool inSoftware = HasAny(chip, {"swiftshader", "llvmpipe", "basic render"});
  if (family == Headset) {
    if (inSoftware) return Low;
    if (HasAny(model, {"quest 3", "quest pro"})) return High;
    // This short name is contained in the longer ones above, so it must be tested after them.
    if (HasAny(model, {"quest"})) return HasAny(model, {"quest 2"}) ? Medium : Low;
    return machine.mobile ? Medium : High;
  }
  if (inSoftware) return Low;
  if (HasAny(chip, {"apple m"})) return High;
  if (HasAny(chip, {"nvidia", "geforce", "rtx", "radeon rx", "radeon pro", "arc(tm)"})) {
    // A videoMemory of 0 doesn't count as little: only 1 to 2499 lowers the preset to Medium.
    return machine.videoMemory > 0 && machine.videoMemory < 2500 ? Medium : High;
  }
  return machine.videoMemory >= 1000 || machine.memory >= 8000 ? Medium : Low;
}

void QueltGraphicsTier::Set(int preset) {
  const Family family = CurrentFamily();
  Settings::SetInt(KeyOf(family), preset);
  Settings::Save();
  // Refresh would do nothing here, since the family is still the same. The choice is saved per
  // family, so others keep theirs.
  Apply(family);
}

void QueltGraphicsTier::Refresh() {
  if (CurrentFamily() != applied) Apply(CurrentFamily());
}

void QueltGraphicsTier::Apply(Family family) {
  // Noted before the level is tried: a name that Quality doesn't know isn't tried again at each
  // scene load, and Changed stays silent for it.
  applied = family;
  const std::string name = std::string(FamilyNames[family]) + " " + std::string(PresetNames[Current()]);
  if (!Quality::Set(name)) {
    return Log::Info("[Graphics] no quality level \"" + name + "\" on this platform; keeping " +
                     std::string(Quality::Now().name));
  }
  const Machine& machine = Machine::Here();
  Log::Info("[Graphics] " + name + (Chosen() == Auto ? " (auto)" : " (chosen)") + " | " + machine.model + " | " +
            machine.chip + " | " + std::to_string(machine.memory) + " MB");
  changed.Get()();
}

void QueltGraphicsTier::ApplyShaderLook() {
  Environment& around = Environment::Now();
  around.SetGlobal("_QueltTonemap", HasPost() ? 0.0f : 1.0f);
  around.SetGlobal("_QueltSpecularAA", 1);
  around.SetGlobal("_QueltSpecOcclusion", 1);
}

// No level works over the finished picture.
bool QueltGraphicsTier::HasPost() { return false; }
