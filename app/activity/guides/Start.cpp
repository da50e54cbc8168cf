/*
 * Registers the guide blocks on loading, and boots the guides and their way finding after the
 * first scene.
 */
#include "app/activity/guides/GuideBlocks.h"
#include "app/activity/guides/GuideWay.h"
#include "app/activity/guides/QueltGuide.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityGuides(Start& start) {
  start.Loaded(&RegisterGuideBlocks);
  start.AfterFirstScene(&QueltGuide::Boot);
  start.AfterFirstScene(&GuideWay::Boot);
}
