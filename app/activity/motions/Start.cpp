#include "app/activity/motions/MotionsSection.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityMotions(Start& start) {
  start.AfterFirstScene([] {
    QueltAnimations::Boot();
    MotionsSection::Boot();
  });
}
