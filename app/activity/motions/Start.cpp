#include "app/activity/motions/MotionPicker.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/paths/PathTab.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

void AddField(Node& row, const std::string& chosen, const Action<const std::string&>& pick) {
  MotionPicker::Field(row, {.category = "sitting",
                            .chosen = chosen,
                            .pick = pick,
                            .orNone = true,
                            .goesOn = true,
                            .noneKey = "motions.stands"});
}

// The motions that characters use at points and stops of the open scene.
QueltLibraryUsage::Uses UsesOfScene() {
  std::vector<std::string> motions;
  for (const QueltPoint* point : QueltPoints::All()) motions.push_back(point->block().pose.value_or(""));
  for (const QueltPath* path : QueltPaths::All()) {
    for (const StopDef& stop : path->block().stops) motions.push_back(stop.anim.value_or(""));
  }
  return QueltLibraryUsage::Animations(motions);
}

}  // namespace

void StartActivityMotions(Start& start) {
  start.AfterFirstScene([] {
    QueltAnimations::Boot();
    MotionsSection::Boot();
    PathTab::motionField = PathTab::MotionField(&AddField);
    QueltLibraryUsage::RegisterScene(MotionDef::Kind, &UsesOfScene);
  });
}
