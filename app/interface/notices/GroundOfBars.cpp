/*
 * Gives a card a paper ground that follows the bars between light and dark. Only when it has
 * turned does the image take its new role, and then `Turned` is raised.
 */
#include "app/interface/notices/GroundOfBars.h"

#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/notices/FaintFrame.h"

namespace Quelt::UI {

void GroundOfBars::OnCreate() {
  node().Add<QueltPaper>([](QueltPaper& paper) { paper.window = paper.slate = true; });
}

void GroundOfBars::OnFrame() {
  auto& paper = *node().Get<QueltPaper>();
  if (!FaintFrame::Follow(paper)) return;
  node().Get<QueltThemedImage>()->role = paper.slate ? ColorRole::Surface : ColorRole::Background;
  FaintFrame::Turned.Get()(node());
}

}  // namespace Quelt::UI
