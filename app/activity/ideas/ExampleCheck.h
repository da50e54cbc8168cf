#pragma once

namespace Quelt::Creator {

// Names what still has the words of a ready-made activity.
struct ExampleCheck {
  static void Register();
};

}  // namespace Quelt::Creator
