/*
 * Ties the classroom props to the rest of the program. StartClassroomProps hands its work to Start
 * for three moments: once things are loaded, before the first scene and after it. Much of that
 * work only leaves listeners, templates and scene builders behind, which act later, when a place
 * is built, a headset rig is made, a session begins or a room is set up.
 */
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/results/NewSession.h"
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/classroom/props/ObjectGrabCopy.h"
#include "app/classroom/props/PlayersSimulator.h"
#include "app/classroom/props/QueltBakedSpace.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltSpaceInteractions.h"
#include "app/classroom/props/QueltWebWindow.h"
#include "app/classroom/props/SceneChanger.h"
#include "app/classroom/props/SittingBtn.h"
#include "app/classroom/props/SpeakerSystem.h"
#include "app/classroom/props/StatisticsManager.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/classroom/props/WhiteRoom.h"
#include "app/network/FixedViews.h"
#include "app/network/NetView.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/room/RoomTool.h"
#include "app/room/WorldScene.h"
#include "app/room/places/ReadyMadePlaces.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/surroundings/Surroundings.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/physics/Mover.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Whoever comes to the next session isn't called together, nor told to sit.
void ForgetOrders() {
  // Each pair names a view and a call kept on it. The names must be the very ones under which the
  // calls are sent, or the old orders stay in the room.
  for (const auto& [who, order] :
       {std::pair(FixedViews::Gathering, "RPC_ChangeSpawnPosition"), std::pair(FixedViews::Chairs, "RPC_SitRandom")}) {
    // A view that isn't there is passed over.
    if (NetView* view = NetView::Find(who)) view->view().ForgetCalls(order);
  }
}

}  // namespace

void StartClassroomProps(Start& start) {
  start.Loaded(&QueltSpaceInteractions::AddOwn);
  start.Loaded(&ObjectGrabCopy::AddTemplates);
  start.Loaded(&WhiteRoom::Register);
  start.BeforeFirstScene([] { QueltWorldClicks::covered->Add(&QueltWebWindow::IsOpen); });
  start.Loaded([] {
    ReadyMadePlaces::Built->Listen(Action<ReadyMadePlaces&>([](ReadyMadePlaces& places) {
      // Without surroundings there are no loose pieces and no speakers, but the interactions below
      // are installed all the same.
      if (const Surroundings* ground = Surroundings::Here.Get()) {
        ObjectGrabCopy::AddPieces(*ground, places.node());
        SpeakerSystem::AddSpeakers(*ground, places.node());
      }
      QueltSpaceInteractions::Install(places.node().scene());
    }));
    // The pusher is added in two places, to the PC player's template here and to the body of a
    // headset rig below, so that both kinds of player push props.
    Templates::Extend("PC/Player", [](Node& player) { player.Add<QueltPropPusher>(); });
    QueltXRSession::Made->Listen(Action<QueltXRRig&>([](QueltXRRig& rig) {
      if (rig.Body()) rig.Body()->node().Add<QueltPropPusher>();
    }));
    // Three features ask whether the hands are busy, each through its own list. A prop carried
    // from the scene has to be in all of them, or one of them would still treat the hands as free.
    for (auto* busy : {&QueltFlatGrab::HandsBusy, &Quelt::Creator::QueltItemRoom::HandsBusy,
                       &Quelt::Whiteboard::WhiteboardDesk::HandsBusy})
      (*busy)->Add([] { return QueltSceneProp::Carried.Get() != nullptr; });
  });
  start.Loaded([] { RuntimeMadeObject::Placed->Listen(Action<RuntimeMadeObject&>(&QueltBakedSpace::Arrive)); });
  start.AfterFirstScene([] {
    // What the last group left is cleared whenever a session begins in the room: copies, kept
    // orders and props away from their places.
    Quelt::Creator::NewSession::RoomBegins->Listen(&ObjectGrabCopy::TidyUp);
    Quelt::Creator::NewSession::RoomBegins->Listen(&ForgetOrders);
    Quelt::Creator::NewSession::RoomBegins->Listen(&QueltSceneProp::AllHome);
  });
  start.AfterFirstScene(&SittingBtn::Boot);
  start.AfterFirstScene([] { Scenes::Kept().Add("StatisticsManager").Add<StatisticsManager>(); });
  start.BeforeFirstScene([] {
    Scenes::Add(PlayersSimulator::Scene, [](Scene& scene) {
      BuildWorldScene(scene);
      scene.Add("PlayersSimulator").Add<PlayersSimulator>();
    });
  });
  start.Loaded(&ChairSystem::AddTools);
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      // This stays above the return below, because every room gets chairs, while doors and web
      // screens are only for the ready-made spaces.
      scene.Add("Chairs").Add<ChairSystem>();
      const std::vector<std::string> readyMade = FurnishedSpace::Names();
      if (std::ranges::find(readyMade, scene.name) == readyMade.end()) return;
      SceneChanger::AddDoors(scene.Add("SceneChanger"), scene.name);
      webViewPhotonReciever::AddScreens(scene.Add("WebScreens"), scene.name);
    });
  });
  start.Loaded([] {
    RoomTools::Add({.id = "WebPage",
                    .icon = "language",
                    .label = "web.tool",
                    .press =
                        [] {
                          // The tool is added once, but the screens come with a room, so the
                          // instance is looked up at each press and tested, even though the tool
                          // is hidden without one.
                          if (auto* pages = webViewPhotonReciever::Instance.Get()) pages->ShowCurrentWebView();
                        },
                    .shown = [] { return webViewPhotonReciever::Instance.Get() != nullptr; }});
  });
}
