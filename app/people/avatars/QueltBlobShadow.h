#pragma once
#include "base/PerRun.h"
#include "engine/render/Renderer.h"

// A soft dark disc on the floor under a person. It is fainter where the device draws real shadows, but never gone: in
// the shade of a room the sun throws none, and people would seem to float.
class QueltBlobShadow final : public Component {
 public:
  static constexpr std::string_view MaterialPath = "QUELT/BlobShadow";
  static constexpr float Size = 0.7f, Reach = 2.5f, FadeHeight = 1.2f;  // metres
  static constexpr float BesideReal = 0.6f;                             // as strong, where there are real ones
  static Node& Attach(Node& player);                                    // the shade
  static bool Wanted();                                                 // nobody throws a real shadow
  static void Lay(Node& shade, Vector3 feet);                           // for a person who only stands in a picture
  static void Paint(Renderer& spot, float fade = BesideReal);           // also for the shade of things

  void OnLateFrame() override;

 private:
  void SetFade(float fade);
  Ref<Node> player_;
  Ref<MeshRenderer> disc_;
  float fade_ = -1;
};
