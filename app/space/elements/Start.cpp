/*
 * Connects the elements of a space with the rest of the program. StartSpaceElements registers the
 * functions above it: some before the first scene, where they answer questions about clicks,
 * presence and loading, the others once things are loaded, where they supply templates and words.
 * The answers about loading are worked out from SceneMaker::Instance at each call, so they hold
 * across changes of world and also where there is none.
 */
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/PlainElements.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/nodes/UseWords.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Program.h"

namespace {

void JoinClicks() {
  QueltWorldClicks::covered->Add(&Quelt::UI::QueltPopup::IsOpen);
  QueltWorldClicks::covered->Add(&PersistentLoadingCamera::CoverUp);
  WorldPointer::Passes->Add(&QueltWorldClicks::Passes);
  Quelt::UI::QueltCursor::OverClickableInRoom->Add(&QueltWorldClicks::WouldCount);
}

// Without a SceneMaker the cover alone decides. With one, the room counts as loading until
// IsSceneFullyLoaded is set, even if the cover is gone.
bool RoomLoading() {
  return Quelt::UI::QueltLoadingCover::IsShowing || (SceneMaker::Instance && !SceneMaker::Instance->IsSceneFullyLoaded);
}

// This ends earlier than RoomLoading can: it is enough that all elements stand, though the room
// may still be closed.
bool ThingsOnTheirWay() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && !maker->AllStands() && !maker->IsSceneFullyLoaded;
}

// Parts that belong to no element are left as they were. For the room ElementCalls decides; for
// this device an element that still waits behind its placeholder counts as unseen.
void KnowElement(const Node& part, Presence::For whom, Presence::Is& is) {
  const auto* element = part.Above<RuntimeMadeObject>();
  if (!element) return;
  const bool seen = whom == Presence::For::Room ? ElementCalls::SeenInRoom(*element)
                                                : element->IsSeen() && !QueltSpawnPlaceholder::Waits(element->node());
  // The minimum only ever lowers the answer, so what another listener has already put lower stays.
  if (!seen) is = std::min(is, Presence::Unseen);
}

void AddTemplates() {
  ElementTemplates::Add("GameObjectPrefab", [](Node&) {});
  ElementTemplates::Add("LightPrefab", [](Node& root) {
    // The light sits on a child and its LightSystem on the root, so the two have separate nodes.
    root.AddChild("Light").Add<Light>();
    root.Add<LightSystem>();
  });
  // Others look through it when they are told to.
  ElementTemplates::Add("CameraPrefab", [](Node& root) { root.Add<Camera>().SetEnabled(false); });
}

}  // namespace

void StartSpaceElements(Start& start) {
  start.BeforeFirstScene(JoinClicks);
  start.BeforeFirstScene(
      [] { Presence::Asked->Listen(Action<const Node&, Presence::For, Presence::Is&>(&KnowElement)); });
  start.BeforeFirstScene([] { Quelt::Creator::QueltCreatorNet::NotReady->Add(&ThingsOnTheirWay); });
  start.BeforeFirstScene([] { Quelt::UI::QueltBuildTurns::roomLoading->Add(&RoomLoading); });
  start.Loaded(AddTemplates);
  start.Loaded(ShowPlainElements);
  start.Loaded([] { UseWords::Add("mytext", "use.press", UseWords::AfterNames); });  // its words stand on it
}
