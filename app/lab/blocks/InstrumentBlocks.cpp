// Blocks for hot plates and stopwatches.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/devices/LabHeater.h"
#include "app/lab/devices/LabStopwatch.h"

namespace Quelt::Interactables {

namespace {

using Lab = LabFlowBlocks;

void Time(ScriptRun, std::optional<Choice> action, Choice watch) {
  auto* found = Lab::Find<LabStopwatch>(watch, "watch");
  if (!found) return;
  // Resetting ends here, so a reset is not followed by the test below, which would stop a running
  // watch.
  if (action && *action == "Reset") return found->ResetWatch(LabStopwatch::As::Script);
  // Only "Start" means running. No action, or another word, stops the watch.
  const bool run = action && *action == "Start";
  // Run is called only where the state really changes, so starting a watch that already runs does
  // nothing.
  if (found->Running() != run) found->Run(run, LabStopwatch::As::Script);
}

class HeatedTo final : public Creator::FeatureTrigger {
 public:
  explicit HeatedTo(BlockParameters& inputs)
      : container_(inputs.GetDropdown("container")), degrees_(inputs.GetFloat("n")) {}

 private:
  void Hook() override { Hear(*LabHeater::Warmed, &HeatedTo::OnWarmed); }
  void OnWarmed(LabContainer& glass, float before, float now) {
    const float wanted = degrees_.GetValue();
    // Fires for the step that comes up to the wanted temperature or passes it. With 80 wanted, 75
    // to 80 fires and the next step, 80 to 85, doesn't; cooling down never does.
    if (glass.Lab().Id() == container_ && before < wanted && wanted <= now) FireForRoom(container_);
  }
  const std::string container_;
  VariableParameter degrees_;
};

class Boils final : public Creator::FeatureTrigger {
 public:
  explicit Boils(BlockParameters& inputs) : container_(inputs.GetDropdown("container")) {}

 private:
  void Hook() override { Hear(*LabHeater::BoilingStarted, &Boils::OnBoiling); }
  void OnBoiling(LabContainer& glass) {
    // The heater reports the start of boiling, so no temperature is compared here. Like HeatedTo,
    // this fires for the whole room.
    if (glass.Lab().Id() == container_) FireForRoom(container_);
  }
  const std::string container_;
};

float PlateOf(ExecutableContext*, const std::string& id) {
  const auto* heater = Lab::Peek<LabHeater>(id);
  // Without a heater the block shows room temperature rather than 0, as a missing plate is no cold
  // one.
  return heater ? heater->PlateTemp() : LabHeater::RoomTemperature;
}

float TimeOn(ExecutableContext*, const std::string& id) {
  const auto* watch = Lab::Peek<LabStopwatch>(id);
  return watch ? static_cast<float>(watch->Elapsed()) : 0;
}

}  // namespace

void LabFlowBlocks::AddInstruments() {
  BlockCommandRegistry::Register("lab_watch", {"action", "watch"}, &Time);
  BlockCommandRegistry::Register<HeatedTo>("trigger_lab_temp");
  BlockCommandRegistry::Register<Boils>("trigger_lab_boil");
  ValueReporters::Register("reporter_lab_plate", &PlateOf, "creator.lab_heaters");
  ValueReporters::Register("reporter_lab_watch", &TimeOn, "creator.lab_watches");
}

}  // namespace Quelt::Interactables
