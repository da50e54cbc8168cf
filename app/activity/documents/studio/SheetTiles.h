#pragma once

namespace Quelt::Creator {

// One's own sheets in the toolbox: whoever types the name of one can hang it up in the space.
struct SheetTiles {
  static void AddTemplates();
  static void Boot();
};

}  // namespace Quelt::Creator
