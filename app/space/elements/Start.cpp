#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltCursor.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/SceneMaker.h"
#include "engine/scene/Program.h"

namespace {

void JoinClicks() {
  QueltWorldClicks::BlockedBy(&Quelt::UI::QueltPopup::IsOpen);
  QueltWorldClicks::BlockedBy(&PersistentLoadingCamera::CoverUp);
  Quelt::UI::QueltCursor::OverClickableInRoom = &QueltWorldClicks::WouldCount;
}

bool RoomLoading() {
  return Quelt::UI::QueltLoadingCover::IsShowing || (SceneMaker::Instance && !SceneMaker::Instance->IsSceneFullyLoaded);
}

}  // namespace

void StartSpaceElements(Start& start) {
  start.BeforeFirstScene(JoinClicks);
  start.BeforeFirstScene([] { Quelt::UI::QueltBuildTurns::roomLoading = &RoomLoading; });
  start.Loaded(AddElementTemplates);
}
