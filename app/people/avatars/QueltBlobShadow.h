#pragma once
#include "base/PerRun.h"
#include "engine/render/Renderer.h"

// A soft dark disc on the floor under a person who throws no real shadow: on devices that draw none of people, and
// under a roof, where no sun reaches them.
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
  float Strength();  // as long as the device could draw a real one
  bool InShade() const;
  Ref<Node> player_;
  Ref<MeshRenderer> disc_;
  float fade_ = -1;  // below 0: to be set anew
  bool showing_ = false, inShade_ = false;
  float strength_ = 0;
  double nextLook_ = 0;
};
