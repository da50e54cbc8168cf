#include "app/interface/notices/QuietPlate.h"

#include "app/interface/kit/QueltThemed.h"

namespace Quelt::UI {

void QuietPlate::Make(Image& plate) {
  auto& look = plate.node().Need<QueltThemedImage>();
  look.opacity = Solid;
  look.SetRole(ColorRole::Background);
}

}  // namespace Quelt::UI
