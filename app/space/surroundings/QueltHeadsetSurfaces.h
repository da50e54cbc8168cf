#pragma once
#include "engine/render/Renderer.h"

// Placed in a room by its author: in a headset, some of its materials are worn with another bump strength and
// smoothness, since every gleam trembles there.
class QueltHeadsetSurfaces final : public Component {
 public:
  struct Surface {
    Own<Material> material;  // of this room
    float normalScale = 1, smoothness = 0.5f;
  };
  std::vector<Surface> surfaces;

  void Show(bool headsetLook);

  void OnEnable() override;
  void OnDisable() override;

 private:
  void Fit();
  void PutOn();
  void TakeOff();

  struct Swapped {
    Ref<Renderer> renderer;
    std::vector<Own<Material>> materials;  // as they were
  };
  Live<std::vector<std::pair<Own<Material>, Own<Material>>>> copies_;  // by the room's material
  Live<std::vector<Swapped>> swapped_;
  Live<bool> headsetLook_;
};
