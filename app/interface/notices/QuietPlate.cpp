/*
 * Colours a plate by the theme's background role instead of a fixed colour.
 */
#include "app/interface/notices/QuietPlate.h"

#include "app/interface/kit/QueltThemed.h"

namespace Quelt::UI {

void QuietPlate::Make(Image& plate) { plate.node().Need<QueltThemedImage>().SetRole(ColorRole::Background); }

}  // namespace Quelt::UI
