#pragma once
#include "app/activity/roles/QueltOutfit.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// One's own avatar in the outfit of a role. It turns slowly, until somebody turns it.
class QueltOutfitPreview final : public Component, public DragHandler {
 public:
  static QueltOutfitPreview& Make(Node& card);
  void Show(const RoleDef& role, const TeamDef* team);
  void TurnAs(const QueltOutfitPreview& other) { yaw_ = other.yaw_, held_ = other.held_; }
  void OnLateFrame() override;
  void OnDrag(PointerEvent& event) override;
  float yaw() const { return yaw_; }  // from where it is seen, in degrees

 private:
  void Build();
  Own<QueltModelStage> stage_;
  Own<WornOutfit> worn_;
  Ref<TextureImage> screen_;
  std::function<void()> dress_;
  bool dressed_ = false, held_ = false;
  float yaw_ = 160;  // first from the front
};

}  // namespace Quelt::Creator
