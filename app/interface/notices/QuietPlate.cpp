#include "app/interface/notices/QuietPlate.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/screen/QueltScreen.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
constexpr float Quiet = 0.88f, Full = 0.96f;  // also small grey words can be read before a light wall
}

void QuietPlate::Make(Image& plate) {
  auto& look = plate.node().Need<QueltThemedImage>();
  look.opacity = Quiet;
  look.SetRole(ColorRole::Background);
  plate.node().Add<QuietPlate>();
}

void QuietPlate::OnFrame() {
  const bool isNear = QueltScreen::HasHoverPointer() && QueltScreen::PointerOver(node().Get<Box>());
  const float goal = isNear ? 1 : 0;
  if (near_ == goal) return;
  const float step = Clock::RealDelta() / std::max(QueltMotion::Fast(), 0.01f);
  near_ = QueltMotion::Reduced() ? goal : near_ + std::clamp(goal - near_, -step, step);
  auto& look = *node().Get<QueltThemedImage>();
  look.opacity = Lerp(Quiet, Full, near_);
  look.Apply();
}

}  // namespace Quelt::UI
