#pragma once

namespace Quelt::Creator {

// The parts that every thing could have without a feature of its own: it can be taken, falls, turns to whoever looks,
// plays its animations, has buttons, stays where it is, or lets people arrive.
class QueltBuiltInParts {
 public:
  static void Register();
};

}  // namespace Quelt::Creator
