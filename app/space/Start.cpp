/*
 * Ties the parts of the space together at startup: what blocks clicks on the world, when the
 * cursor counts as over something clickable, and when a room is still loading. The hooks are set
 * before the first scene, and the templates are added through Loaded.
 */
#include "app/space/Start.h"

#include "app/entry/content/PersistentLoadingCamera.h"
#include "app/entry/entering/QueltLoadingCover.h"
#include "app/interface/kit/QueltCursor.h"
#include "app/interface/messages/QueltPopup.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/space/clicks/QueltWorldClicks.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/SceneMaker.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "app/space/room/Surroundings.h"
#include "engine/scene/Program.h"

namespace {

void JoinClicks() {
  QueltWorldClicks::BlockedBy(&ViewImageOnClickManager::IsOpen);
  QueltWorldClicks::BlockedBy(&Quelt::UI::QueltPopup::IsOpen);
  QueltWorldClicks::BlockedBy(&PersistentLoadingCamera::CoverUp);
  Quelt::UI::QueltCursor::OverClickableInRoom = &QueltWorldClicks::WouldCount;
}

bool RoomLoading() {
  SceneMaker* maker = SceneMaker::Instance.Get().Get();
  // Without a SceneMaker only the cover counts; with one, the room is loading until its scene is
  // complete, even if the cover has gone.
  return Quelt::UI::QueltLoadingCover::IsShowing || (maker && !maker->IsSceneFullyLoaded);
}

}  // namespace

void StartSpace(Start& start) {
  start.BeforeFirstScene(JoinClicks);
  start.BeforeFirstScene([] { Quelt::UI::QueltBuildTurns::roomLoading = &RoomLoading; });
  start.Loaded(AddElementTemplates);
  start.Loaded(Surroundings::AddTemplates);
}
