#pragma once
#include "engine/render/Renderer.h"
#include "engine/sound/SoundClip.h"

// The light around somebody who arrives: a ring that spreads on the floor, a column that rises, sparks that fly up.
class QueltMaterializeFx final : public Component {
 public:
  static constexpr float Life = 1.9f;  // seconds
  struct Parts {
    Own<Material> ring, column, spark;
    Own<SoundClip> chime;
  };
  static Node& Build(Vector3 feet, float height, const Parts& parts);

  void OnStart() override { OnLateFrame(); }
  void OnLateFrame() override;

 private:
  void AddSparks(const Own<Material>& material);
  Ref<MeshRenderer> ring_, column_;
  double began_ = 0;
  float height_ = 1.8f;
};

// Four notes upwards, with a breath of air.
class QueltMaterializeChime {
 public:
  static constexpr int Rate = 22050;
  static constexpr float Length = 1.3f;  // seconds
  static Own<SoundClip> Make();
};
