#pragma once
#include "app/activity/paths/QueltPoint.h"

namespace Quelt::Creator {

// The points that people can choose to go to, in a list over the room.
class QueltPlaces {
 public:
  static void Open();
  static void Teleport(const QueltPoint& point);  // whoever plays here; others see it
  static void Boot();
};

}  // namespace Quelt::Creator
