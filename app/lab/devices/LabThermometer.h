#pragma once
#include "app/lab/glass/LabContainer.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

// Shows how warm the glass is in which its tip stands.
class LabThermometer final : public Listed<LabThermometer>, public ILabReadout {
 public:
  static constexpr const char* Kind = "thermometer";
  Ref<Node> column, tip;
  LabContainer* In() const { return inside_->Get(); }  // or none
  float Degrees() const;                               // °C

  static void Build(Node& root);
  static void Boot();
  void OnHidden() override;
  void OnFrame() override;
  void Readouts(std::vector<Reading>& into) override;

 private:
  void Check();
  void Enter(LabContainer* glass);
  Live<Ref<LabContainer>> inside_;
  Live<bool> stands_;  // in a glass, which may be gone by now
  Live<float> shown_{20};
};

}  // namespace Quelt::Interactables
