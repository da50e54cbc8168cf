// Blocks for pulses of lasers, and for the targets that light has to reach.
#include "app/activity/flow/FeatureTrigger.h"
#include "app/lab/blocks/LabFlowBlocks.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabTarget.h"

namespace Quelt::Interactables {

namespace {

using Lab = LabFlowBlocks;

// Find only gives back a lab object, so the laser component is looked for before the pulse is
// fired; an object without one is left alone.
void SendPulse(ScriptRun, Choice laser) {
  LabObject* lab = Lab::Find(laser, "laser");
  if (lab && lab->node().Get<LabLaser>()) LabLaser::FireByScript(*lab);
}

class LightComes final : public Creator::FeatureTrigger {
 public:
  // The dropdown is read once, when the trigger is made; OnHit compares each later hit with this
  // id.
  explicit LightComes(BlockParameters& inputs) : target_(inputs.GetDropdown("target")) {}

 private:
  // Hit is one event for all targets, so OnHit has to pick out its own.
  void Hook() override { Hear(*LabTarget::Hit, &LightComes::OnHit); }
  void OnHit(LabTarget& target, const std::string&) {
    if (target.Lab() && target.Lab()->Id() == target_) FireForRoom(target_);
  }
  const std::string target_;
};

class LightGoes final : public Creator::FeatureTrigger {
 public:
  explicit LightGoes(BlockParameters& inputs) : target_(inputs.GetDropdown("target")) {}

 private:
  void Hook() override { Hear(*LabTarget::Lost, &LightGoes::OnLost); }
  void OnLost(LabTarget& target) {
    // A target may have no lab object, so that is asked before its id; light lost by another
    // target fires nothing here.
    if (target.Lab() && target.Lab()->Id() == target_) FireForRoom(target_);
  }
  const std::string target_;
};

bool IsLit(ExecutableContext*, const std::string& id) {
  const auto* target = Lab::Peek<LabTarget>(id);
  return target && target->IsLit();
}

float HitsOf(ExecutableContext*, const std::string& id) {
  const auto* target = Lab::Peek<LabTarget>(id);
  // A target that is not found gives 0, which a script cannot tell from a target with no hits.
  return target ? static_cast<float>(target->Hits()) : 0;
}

}  // namespace

void LabFlowBlocks::AddLight() {
  BlockCommandRegistry::Register("lab_laser_pulse", {"laser"}, &SendPulse);
  BlockCommandRegistry::Register<LightComes>("trigger_lab_hit");
  BlockCommandRegistry::Register<LightGoes>("trigger_lab_lost");
  BoolReporters::Register("reporter_lab_lit", &IsLit, "creator.lab_targets");
  ValueReporters::Register("reporter_lab_hits", &HitsOf, "creator.lab_targets");
}

}  // namespace Quelt::Interactables
