/*
 * Adds the seen part of its plate to the taken areas whenever WordsInRoom asks, from enabling
 * until disabling. It adds nothing without a main camera or an enabled root canvas, or on a
 * headset.
 */
#include "app/interface/notices/SaidInRoom.h"

#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/Camera.h"

namespace Quelt::UI {

void SaidInRoom::OnEnable() { WordsInRoom::SaidAsked->Listen(this, &SaidInRoom::Tell); }
void SaidInRoom::OnDisable() { WordsInRoom::SaidAsked->Stop(this); }

void SaidInRoom::Tell(std::vector<Rect>& areas) {
  const Camera* eye = Camera::Main();
  const Canvas* canvas = Canvas::Of(node());
  if (!eye || !canvas || !canvas->Root().enabled() || DeviceManager::IsHeadset()) return;
  const std::optional<Rect> share = ClearOfCards::AreaOf(*node().Get<Box>(), *eye);
  if (!share) return;
  // The plate is cut at the edges of the picture; one wholly outside has no size left and isn't
  // added.
  const Rect picture = eye->Area(), seen = Common(FromShare(*share, picture), picture);
  if (seen.width > 0 && seen.height > 0) areas.push_back(seen);
}

}  // namespace Quelt::UI
