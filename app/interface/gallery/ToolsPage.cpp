/*
 * Leaves its sheet as it is: Tools adds nothing to it.
 */
#include "app/interface/gallery/Pages.h"
#include "app/interface/gallery/Specimens.h"

namespace Quelt::UI::Pages {

void Tools(Node& sheet) {}

}  // namespace Quelt::UI::Pages
