#pragma once
#include "app/activity/roles/QueltOutfit.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// One's own avatar in the outfit of a role, turning slowly.
class QueltOutfitPreview final : public Component {
 public:
  static QueltOutfitPreview& Make(Node& card);
  void Show(const RoleDef& role, const TeamDef* team);
  void OnLateFrame() override;

 private:
  void Build();
  Own<QueltModelStage> stage_;
  Own<WornOutfit> worn_;
  Ref<TextureImage> screen_;
  std::function<void()> dress_;
  bool dressed_ = false;
};

}  // namespace Quelt::Creator
