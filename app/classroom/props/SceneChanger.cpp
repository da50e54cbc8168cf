/*
 * Builds the doors of a ready-made space from its plan and takes people through them to other
 * spaces. Place waits for the plan, adds a child node for each door and then has the catalog read;
 * until FindDestinations has filled scenesData, MayGo keeps the doors unusable. A press opens a
 * list of destinations, and its buttons lead to Go either directly or by way of a kept room call
 * that LoadLearningSpace receives. Calls heard too early wait in early_. Go ends with a deep link
 * request, so this code loads no scene itself.
 */
#include "app/classroom/props/SceneChanger.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/network/UnsavedWork.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/AlongGround.h"
#include "engine/scene/Waits.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

namespace {
// The box stands on the door's position, 0.9 m wide and deep and 2 m high. A door at (3, 0, 5)
// gets the box from (2.55, 0, 4.55) to (3.45, 2, 5.45).
Bounds DoorAt(Vector3 place) {
  constexpr Vector3 Half{0.45f, 0, 0.45f};  // metres
  return {place - Half, place + Half + Up * 2};
}

// Whoever has just come in stands before the door, but looks into the room.
bool FacesDoor(Vector3 door) {
  constexpr float Threshold = 0.6f;  // metres: there, one still means it
  const Node* eye = QueltViewer::Eye();
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  // With no eye or no player of one's own there is nothing to measure against, so the door counts
  // as faced.
  if (!eye || !me) return true;
  const Vector3 way = AlongGround(door - me->node().position());
  const bool isAhead = Dot(way, HeadingOf(eye->forward())) > 0;
  // Being close replaces only the test of direction; the door must be in the picture in both
  // cases. From 0.4 m away a door behind the person passes the first half, from 1 m away it fails.
  return (isAhead || way.Length() < Threshold) && QueltSight::IsInPicture({door, door + Up * 2});
}
}  // namespace

void SceneChanger::AddDoors(Node& room, std::string space) {
  room.Add<SceneChanger>().Place(std::move(space)).Forget();
}

// The room's kept value comes as soon as one is in, maybe before the doors stand.
Task<> SceneChanger::Place(std::string space) {
  const std::shared_ptr<const FurnishedSpace> plan = co_await Surroundings::Prepare(std::move(space));
  const std::vector<FurnishedSpace::Place> doors = plan ? plan->Places("doors") : std::vector<FurnishedSpace::Place>();
  // The wait for the plan can outlast this component, so this comes before anything that touches
  // its node.
  if (Ended()) co_return;
  // No plan and a plan without doors end the same way: the component removes itself and the
  // catalog is never asked.
  if (doors.empty()) co_return Destroy(*this);
  for (const FurnishedSpace::Place& door : doors) {
    Node& node = this->node().AddChild("Door");
    node.SetPosition(door.position);
    node.Add<QueltInteractable>([&](QueltInteractable& use) {
      use.SetPrompt("door.use", "door_open");
      use.highlight = false;
      use.first = true;  // the wall in which it is doesn't hide it
      // The position is copied into the lambdas because doors belongs to this coroutine and is
      // gone by the time they run.
      use.targetArea = {this, [place = door.position](Bounds& area) { area = DoorAt(place); }};
      use.available = {this, [this, place = door.position](bool& may) { may = MayGo() && FacesDoor(place); }};
      use.Interacted.Listen(this, &SceneChanger::Ask);
    });
  }
  AskForSpaces();
}

// Together with AskAgain this repeats without a limit, every AskAgainAfter seconds, until the list
// has been read or the component has ended.
void SceneChanger::AskForSpaces() {
  QueltSpaceCatalog::Instance().Fetch(
      false, QueltSpaceCatalog::Told(this, [this](const QueltSpaceCatalog::List&, const std::string& error) {
        if (error.empty()) return FindDestinations();
        AskAgain().Forget();
      }));
}

// Else a line that was down for a moment would leave the doors dead for the whole visit.
Task<> SceneChanger::AskAgain() {
  co_await RealSeconds(AskAgainAfter);
  if (!Ended()) AskForSpaces();
}

void SceneChanger::OnCreate() {
  RoomView& view = node().Need<NetView>().view();
  view.TakeFixed(FixedViews::Doors);
  // Listening starts here and not in Place, so a call can arrive while scenesData is still empty.
  view.calls.Add(std::string(Call), this, &SceneChanger::LoadLearningSpace);
}

void SceneChanger::FindDestinations() {
  scenesData.clear();
  const SceneData* here = SceneData::instance.Get();
  for (const auto& space : QueltSpaceCatalog::Instance().Spaces()) {
    // The space one is in is left out, so a call that names it finds nothing in Follow and moves
    // nobody who is already there.
    if (!QueltSpaceCatalog::IsPlayableHere(space.Get()) || (here && here->RoomToJoinName == space->queltSceneName))
      continue;
    scenesData.push_back({.tpid = space->apiId,
                          .sceneid = space->sceneId,
                          .tpName = space->queltSceneName,
                          .sceneName = space->queltSceneName,
                          .SceneToLoadName = space->queltSceneObjectName,
                          .RoomToJoinName = space->queltSceneName});
  }
  known_ = true;
  // early_ is emptied before its calls are followed, so each is followed once, and known_ is
  // already set, so later calls go straight to Follow.
  for (const Called& call : std::exchange(early_, {})) Follow(call);
}

bool SceneChanger::MayLeadAll() {
  return Multiplayer::InRoom() && (Multiplayer::Client().IsMaster() || ScenePermissionService::IsOwnerOrGlobalAdmin());
}

void SceneChanger::Ask() {
  question_ = CreatorUI::MakeModal("SceneChanger", "door.title", 520);
  PlayPaper::Under(*question_);
  // Each button copies this, since its action runs long after Ask has returned. Clearing question_
  // gives up the modal, whether a choice was made or not.
  const auto close = [this] { question_ = nullptr; };
  question_->Closing.Listen(Action<>(this, close));
  for (size_t i = 0; i < scenesData.size(); ++i) {
    Box& row = CreatorUI::Row(*question_->body, "To_" + scenesData[i].sceneName, 10, 44);
    Factory::Size(CreatorUI::Words(row, Quelt::UI::QueltDefaultNames::Show(scenesData[i].sceneName)), 0, -1, 1);
    const int destination = static_cast<int>(i);
    if (MayLeadAll()) {
      CreatorUI::Button(row, "door.all", ButtonVariant::Ghost, "groups",
                        {this,
                         [this, close, destination] {
                           close();
                           LoadSceneForAll(destination);
                         }},
                        ControlSize::Small);
    }
    CreatorUI::Button(row, "door.go", ButtonVariant::Primary, "arrow_forward",
                      {this,
                       [this, close, destination] {
                         close();
                         LoadSceneForMe(destination);
                       }},
                      ControlSize::Small);
  }
  question_->Show(true);
}

// This only sends. The sender leaves by the same way as the others, when the call reaches
// LoadLearningSpace.
void SceneChanger::LoadSceneForAll(int destination) {
  if (!Multiplayer::InRoom()) return Quelt::UI::QueltToasts::ShowKey("common.offline", Quelt::UI::ToastKind::Warning);
  const SceneDataModel& to = scenesData[static_cast<size_t>(destination)];
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const NetView* body = me ? me->node().Get<NetView>() : nullptr;
  // The order and types of these eight values must match the parameters of LoadLearningSpace. The
  // last is -1 if one has no body with a view.
  node().Get<NetView>()->view().Call(CallTo::EveryoneInOrderKept, Call, to.tpName, to.sceneName, to.modeName,
                                     to.SceneToLoadName, to.RoomToJoinName, int32_t{to.tpid}, int32_t{to.sceneid},
                                     int32_t{body ? body->id() : -1});
}

void SceneChanger::LoadLearningSpace(const std::string&, const std::string& sceneName, const std::string&,
                                     const std::string&, const std::string&, int32_t, int32_t, int32_t,
                                     const SentBy& by) {
  // A call without a known sender counts as somebody else's. With CallCounts at 60, one made at
  // second 100 of the room's clock is still heeded at 160 and dropped at 161.
  const Called call{sceneName, by.seconds(), by.sender && by.sender->local};
  // It is kept for who arrives in this minute. Whoever comes back later wants to be here.
  if (Multiplayer::Client().Seconds() - call.at > CallCounts) return;
  if (known_)
    Follow(call);
  else
    early_.push_back(call);
}

// The name is looked up in one's own list, and one that isn't there is ignored. Whoever called
// goes at once, the others after 3 seconds.
void SceneChanger::Follow(const Called& call) {
  const auto known = std::ranges::find(scenesData, call.to, &SceneDataModel::sceneName);
  if (known != scenesData.end()) Go(*known, call.mine ? 0 : OthersFollowAfter).Forget();
}

// The destination is taken by value, because scenesData may change while this waits.
Task<> SceneChanger::Go(SceneDataModel to, float delay) {
  // The mark stays set through the delay and the question about unsaved work. Meanwhile further
  // calls and presses are dropped, and MayGo turns the doors off.
  if (std::exchange(going_, true)) co_return;
  if (delay > 0) co_await RealSeconds(delay);
  // Ended() is tested first, so that nobody is asked about their work for a door that went away
  // during the delay.
  const bool leaves = !Ended() && co_await UnsavedWork::MayGo();
  // Cleared before the answer is looked at, or a person who chose to stay could never use a door
  // again.
  going_ = false;
  if (Ended() || !leaves) co_return;
  DeepLinkRequest request;
  request.rawUrl = "door:" + to.sceneName;
  request.action = DeepLinkRequest::OpenSceneAction;
  request.mode = DeepLinkRequest::QueltSpace;
  request.id = to.sceneName;
  request.preConfirmed = true;
  DeepLinkRouter::Instance().Submit(std::move(request));
}
