#pragma once
#include "base/PerRun.h"
#include "engine/render/Renderer.h"

// A soft dark disc on the floor under a person, where the device draws no real shadows of people.
class QueltBlobShadow final : public Component {
 public:
  static constexpr std::string_view MaterialPath = "QUELT/BlobShadow";
  static constexpr float Size = 1.3f, Reach = 2.5f, FadeHeight = 1.2f;  // metres
  static void Attach(Node& player);
  static bool Wanted();

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void ShowOrHide();
  void SetFade(float fade);
  Ref<Node> player_;
  Ref<MeshRenderer> disc_;
  float fade_ = -1;  // below 0: to be set anew
  bool showing_ = false;
};
