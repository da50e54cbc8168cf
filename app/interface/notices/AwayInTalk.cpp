#include "app/interface/notices/AwayInTalk.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/canvas/Group.h"

namespace Quelt::UI {

void AwayInTalk::OnFrame() {
  if (DeviceManager::IsHeadset()) return;
  FaintFrame::WakeUnder(*node().Get<Box>());
  const float gone = FaintFrame::Gone();
  if (std::exchange(gone_, gone) == gone) return;
  Group& group = node().Need<Group>();
  group.SetAlpha(1 - gone);
  // The finger that brings it back doesn't press what it couldn't see.
  if (DeviceManager::IsMobile()) group.SetInteractable(gone < 0.5f);
}

void StaysInTalk::OnStart() {
  constexpr float Side = 8, Above = 6;  // as far as the plate of the bar reaches beyond its buttons
  node().Need<Group>().SetIgnoresParents(true);
  Image& plate = QueltUIFactory::Panel(node(), "Plate", ColorRole::Background, 16);
  plate.pointerTarget = false;
  plate.box().Fill(-Side, -Above, -Side, -Above);
  QueltUIFactory::Size(plate).SetIgnored(true);
  plate.node().SetIndex(0);
  plate.node().SetActive(false);
  plate_ = plate.node();
}

void StaysInTalk::OnFrame() {
  const float gone = FaintFrame::Gone();
  if (plate_->active() != gone > 0) plate_->SetActive(gone > 0);
  if (gone > 0) plate_->Need<Group>().SetAlpha(gone);
}

}  // namespace Quelt::UI
