#pragma once
#include "base/PerRun.h"
#include "engine/physics/Contacts.h"
#include "engine/render/Renderer.h"

class QueltSceneProp;

// A basketball hoop made from the mesh of its rim: balls bounce off the iron and drop through. Each device that sees
// one drop says so.
class QueltHoop final : public Component {
 public:
  static constexpr double Quiet = 1.5;  // seconds: a ball falls faster, and one is praised no more often
  static constexpr int RimSegments = 16;
  static constexpr float Iron = 0.022f;

  static QueltHoop* Build(MeshRenderer& rim, const MeshRenderer* board);  // none: there is one already
  // Whether a line of sight passes that near to a hoop ahead; the target is then just above it.
  static bool Snap(const Ray& sight, float within, Vector3& target);

  void OnCreate() override;
  void OnLateFrame() override;
  void OnEnable() override { all_->push_back(this); }
  void OnDisable() override { std::erase(all_.Get(), this); }

 private:
  static void AddBox(Node& hoop, const char* name, Vector3 center, Vector3 size, Quaternion turn = {});
  void Entered(const Contact& contact);
  void Left(const Contact& contact);
  static inline PerRun<std::vector<QueltHoop*>> all_;
  Ref<Collider> ballInside_;
  Live<std::vector<Renderer::Hide>> hidden_;
  double enteredAt_ = 0, saidAt_ = -10;
  float enteredY_ = 0;
};
