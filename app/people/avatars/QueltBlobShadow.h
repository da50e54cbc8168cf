#pragma once
#include "base/PerRun.h"
#include "engine/render/Renderer.h"

// A soft dark disc on the floor under a person: wide where the sun throws no shadows, else only about their feet, so
// that nobody seems to float.
class QueltBlobShadow final : public Component {
 public:
  static constexpr std::string_view MaterialPath = "QUELT/BlobShadow";
  static constexpr float Size = 1.3f, FeetSize = 0.72f, Reach = 2.5f, FadeHeight = 1.2f;  // metres
  static void Attach(Node& player);
  static bool Wanted();  // the device draws no real shadows of people

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void Fit();  // to what the device draws
  void SetFade(float fade);
  Ref<Node> player_;
  Ref<MeshRenderer> disc_;
  float fade_ = -1;
};
