#pragma once
#include "app/lab/glass/LabContainer.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Listed.h"

class ElementText;

namespace Quelt::Interactables {

// A hot plate: it warms the glasses on it, and shows how hot it is. The device that decides works it out for all.
class LabHeater final : public Listed<LabHeater>, public ILabPart, public ILabReadout {
 public:
  static constexpr const char* Kind = "heater";
  static constexpr float RoomTemperature = 20;  // °C, as all others here
  // On the device that decides. A glass on a plate has become warmer: how warm it was, and is.
  static inline PerRun<Event<LabContainer&, float, float>> Warmed;
  static inline PerRun<Event<LabContainer&>> BoilingStarted;

  Ref<Node> knob;
  Ref<Renderer> plate, lamp;
  Ref<ElementText> display;

  bool On() const { return lab().Bool("on"); }
  float Target() const { return lab().Number("target", 100); }
  float Rate() const;  // by its power
  float PlateTemp() const;
  LabObject& lab() const { return *node().Get<LabObject>(); }
  bool Carries(Vector3 place) const;  // something that stands there, stands on the plate

  // A quarter of a second on the device that decides.
  void Warm(float seconds);

  static void Build(Node& root);
  void OnCreate() override;
  void OnLab(LabObject& lab, const LabChange& change) override;
  void Readouts(std::vector<Reading>& into) override;

 private:
  void Show();
  Live<Quaternion> knobRest_;
  Live<Own<Material>> plateLook_, lampLook_;
  struct Plate {
    float now = RoomTemperature, told = RoomTemperature;  // the room hears of larger steps alone
  };
  Live<Plate> plateTemp_;
};

}  // namespace Quelt::Interactables
