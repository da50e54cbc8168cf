#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/PlainElements.h"
#include "app/space/elements/SceneMaker.h"
#include "engine/render/Camera.h"
#include "engine/scene/Program.h"

namespace {

void JoinClicks() {
  QueltWorldClicks::covered->Add(&Quelt::UI::QueltPopup::IsOpen);
  QueltWorldClicks::covered->Add(&PersistentLoadingCamera::CoverUp);
  Quelt::UI::QueltCursor::OverClickableInRoom->Add(&QueltWorldClicks::WouldCount);
}

bool RoomLoading() {
  return Quelt::UI::QueltLoadingCover::IsShowing || (SceneMaker::Instance && !SceneMaker::Instance->IsSceneFullyLoaded);
}

bool ThingsOnTheirWay() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && !maker->AllStands() && !maker->IsSceneFullyLoaded;
}

bool Hidden(const Node& part) {
  const auto* element = part.Above<RuntimeMadeObject>();
  return element && !element->IsSeen();
}

void AddTemplates() {
  ElementTemplates::Add("GameObjectPrefab", [](Node&) {});
  ElementTemplates::Add("LightPrefab", [](Node& root) {
    root.AddChild("Light").Add<Light>();
    root.Add<LightSystem>();
  });
  // Others look through it when they are told to.
  ElementTemplates::Add("CameraPrefab", [](Node& root) { root.Add<Camera>().SetEnabled(false); });
}

}  // namespace

void StartSpaceElements(Start& start) {
  start.BeforeFirstScene(JoinClicks);
  start.BeforeFirstScene([] { QueltSight::hidden->Add(&Hidden); });
  start.BeforeFirstScene([] { Quelt::Creator::QueltCreatorNet::NotReady->Add(&ThingsOnTheirWay); });
  start.BeforeFirstScene([] { Quelt::UI::QueltBuildTurns::roomLoading->Add(&RoomLoading); });
  start.Loaded(AddTemplates);
  start.Loaded(ShowPlainElements);
}
