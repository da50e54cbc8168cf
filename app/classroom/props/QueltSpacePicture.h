#pragma once
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/interface/graphics/Sprite.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Renderer.h"

// A picture that hangs in a ready-made space. Whoever is near sees it large, with the words below it.
class QueltSpacePicture final : public Component,
                                public PointerTarget,
                                public WorldClickable,
                                public ClickedFromNearby {
 public:
  float reach = 5;  // metres; 0: from anywhere

  static QueltSpacePicture* Adopt(Node& node);  // none: nothing is pictured there
  static Texture* Picture(const MeshRenderer& drawn);
  static bool CanPressNow();
  void Grow();
  std::string Caption() const;
  bool ClickWouldOpen() override;
  bool OpensFromNearer() override { return CanPressNow() && !ClickWouldOpen(); }

  void OnCreate() override;
  void OnFrame() override;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Press; }

 private:
  void Area(Bounds& area);
  Ref<MeshRenderer> drawn_;
  Own<Sprite> sprite_;
  Ref<Texture> shown_;
  double nextLook_ = 0;
};
