/*
 * Shows one type of item either as a model drawn to a film or, where the type only has a card, as
 * a flat frame. Load builds whichever fits and starts over when the look of that type changes.
 * OnFrame advances the angle and redraws, and the drag handlers move the same angle by hand.
 */
#include "app/activity/items/ItemTurntable.h"

#include "app/activity/items/ItemFrame.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/library/preview/QueltModelStage.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

ItemTurntable& ItemTurntable::Make(Node& frame, std::string type, int pixels) {
  return frame.Add<ItemTurntable>([&](ItemTurntable& made) {
    made.kind_ = std::move(type);
    made.pixels_ = pixels;
  });
}

void ItemTurntable::OnCreate() {
  ItemVisuals::Changed->Listen(this, [this](const std::string& type) {
    if (type == kind_) Load();
  });
  QueltItems::TypeChanged->Listen(this, [this](const std::string& type) {  // the picture of a new one comes a bit later
    if (type == kind_ && !*stage_ && !node().Child("Picture")) Load();
  });
  Load();
}

void ItemTurntable::Load() {
  constexpr float IconSize = 160;
  CreatorUI::Clear(node());
  *stage_ = nullptr;
  // Far from the starting angle, so the next OnFrame sees a difference and draws the new stage
  // even while the turn stands still.
  drawn_ = -1000;
  Node& look = ItemVisuals::Make(kind_, 1);
  if (!ItemVisuals::IsCard(look)) {
    *stage_ = ::Make<QueltModelStage>();
    (*stage_)->Load(look, pixels_, pixels_);
    (*stage_)->Stand();
    TextureImage& view = UI::QueltUIFactory::Rect(node(), "View").node().Add<TextureImage>();
    (*stage_)->shownIn = view;
    view.SetTexture((*stage_)->Film());
    UI::QueltUIFactory::Stretch(view.box());
  } else {
    ItemFrame::Fill(node(), QueltItems::Known(kind_), IconSize);
  }
  // Made without a parent, the look stands in the active scene, so it has to go again on both
  // paths.
  DestroyNow(look);
}

void ItemTurntable::OnFrame() {
  constexpr float Speed = 25, Pitch = 12, Zoom = 0.9f;  // degrees a second
  if (!*stage_ || !(*stage_)->IsSeen()) return;
  // Turning resumes 1.5 seconds after a drag has ended; at 25 degrees a second a full turn takes
  // 14.4 seconds.
  if (!dragging_ && Clock::RealTime() > idleSince_ + 1.5) yaw_ += Speed * Clock::RealDelta();
  if (std::exchange(drawn_, yaw_) != yaw_) (*stage_)->Draw(yaw_, Pitch, Zoom);
}

void ItemTurntable::OnDrag(PointerEvent& event) { yaw_ -= 0.4f * event.delta.x; }

void ItemTurntable::OnDragEnd(PointerEvent&) {
  dragging_ = false;
  idleSince_ = Clock::RealTime();
}

}  // namespace Quelt::Creator
