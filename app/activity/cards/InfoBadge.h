#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

class QueltInfo;

// Floats above a thing and says that it has something to tell.
class InfoBadge final : public Component, public ClickHandler {
 public:
  static constexpr float MetresPerUnit = 0.0045f, Half = 0.144f, Gap = 0.076f;
  static InfoBadge& Make(QueltInfo& card);
  void Place(Vector3 top, float size, bool pressed);  // pressed: a click on it opens the card
  void Use();
  void OnPointerClick(PointerEvent& event) override;
  void OnLateFrame() override;  // it goes with its thing

 private:
  Ref<QueltInfo> card_;
  Ref<Visual> reach_;  // what answers to the pointer
};

}  // namespace Quelt::Creator
