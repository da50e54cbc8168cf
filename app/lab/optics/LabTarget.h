#pragma once
#include "app/lab/core/LabObject.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

// The goal of an exercise with light. It glows while light of the right colour reaches its front; after some time, the
// deciding device counts a hit.
class LabTarget final : public Listed<LabTarget>, public ILabPart, public ILabReadout {
 public:
  // On the deciding device: a hit was counted, with its colour; and that light is gone.
  static inline PerRun<Event<LabTarget&, const std::string&>> Hit;
  static inline PerRun<Event<LabTarget&>> Lost;

  // By default the pieces "_Glow", "_Rim" and "_Lamp": the last two are seen from all sides.
  Ref<Renderer> glow, rim, lamp;

  LabObject* Lab() const { return lab_.Get(); }
  bool IsLit() const { return lit_; }
  const std::string& LitColour() const { return colour_; }
  int Hits() const;
  static void ResetHits(LabObject& lab);

  // ---- for the tracer: in each frame, between these two, it is told of all light that reaches it
  static void BeginFrame();
  void Touch(std::string_view colour);
  static void EndFrame();

  static void Boot();
  void OnCreate() override;
  void OnLab(LabObject&, const LabChange& change) override;
  void Readouts(std::vector<Reading>& into) override;

 private:
  void Settle();
  void Glow(float time);
  void Judge();
  Routine Celebrate();

  Ref<LabObject> lab_;
  Live<Own<Material>> own_;
  Live<std::string> colour_;  // of the last light that counted
  std::string accepts_ = "any";
  float hold_ = 0.5f;  // seconds
  Live<bool> touched_, lit_, counted_;
  Live<double> since_{-1.0};  // when light came, in game time; below 0: there is none
  Live<float> shown_{-1.0f};  // how much it glows, 0 to 1
};

}  // namespace Quelt::Interactables
