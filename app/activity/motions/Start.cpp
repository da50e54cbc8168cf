/*
 * Registers one callback with the program's start that boots the animations, then the motions
 * section, and then hands PathTab the function that adds a motion field to a row.
 */
#include "app/activity/motions/MotionPicker.h"
#include "app/activity/motions/MotionsSection.h"
#include "app/activity/paths/PathTab.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

// Both arguments go straight on to the picker; what it offers in such a row is fixed here.
void AddField(Node& row, const std::string& chosen, const Action<const std::string&>& pick) {
  MotionPicker::Field(row, {.category = "sitting",
                            .chosen = chosen,
                            .pick = pick,
                            .orNone = true,
                            .goesOn = true,
                            .noneKey = "motions.stands"});
}

}  // namespace

void StartActivityMotions(Start& start) {
  start.AfterFirstScene([] {
    QueltAnimations::Boot();
    MotionsSection::Boot();
    PathTab::motionField = PathTab::MotionField(&AddField);
  });
}
