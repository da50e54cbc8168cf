/*
 * Takes a link from its arrival to the joining of a room. `Submit` puts it into `pending_`, and a
 * single `Pump` handles it: wait until the app is free, look up the target, ask the person, leave
 * the present room and join. A newer link takes the place of the pending one at any time, so after
 * each wait the steps ask `Wanted` and give up quietly if it is no longer theirs. Where nobody is
 * led anywhere, `NotLed` may tell others, with an empty text if nothing is wrong.
 */
#include "app/making/sharing/DeepLinkRouter.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/HomeUIDisabler.h"
#include "app/home/lists/spaces/QueltSpaceCatalog.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/sharing/QueltSceneDetails.h"
#include "app/making/sharing/SceneJoiner.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

namespace {

bool AtHome() { return Scenes::Active().name == "HomeScene"; }
// The scene's name alone isn't enough: the joiner and the disabler are used afterwards and have to
// exist.
bool HomeReady() { return AtHome() && SceneJoiner::instance && HomeUIDisabler::Instance; }

bool SignedIn() { return UserData::Instance && UserData::Instance->isLoggedIn; }

// False on the screens before home, and while a room is being entered or switched, as a second
// move would get in the way of the first.
bool Free() {
  const std::string& scene = Scenes::Active().name;
  for (std::string_view before : {"StartScene", "LoginScene", "LoadingScene", "LoadingScene2"}) {
    if (scene == before) return false;
  }
  return !RoomManager::Switching() && !QueltEntry::IsEntering;
}

bool IsAlreadyThere(const DeepLinkRequest& request) {
  SceneData* now = SceneData::instance.Get();
  // The same scene counts as another place if one is solo and the other isn't.
  if (AtHome() || !now || (now->roomMode == SceneData::Solo) != request.solo) return false;
  if (!request.preferredRoom.empty()) {  // a scene may have several
    const JoinedRoom* room = Multiplayer::Client().room();
    // If the link names a room, that alone decides, whatever scene the request has.
    return room && room->name == request.preferredRoom;
  }
  if (request.mode == DeepLinkRequest::QueltSpace) return Text::EqualIgnoringCase(now->RoomToJoinName, request.id);
  // An id that is no number gives an empty value, which equals no scene.
  return Numbers::ParseInt(request.id) == TPSaver::Instance->sceneID;
}

}  // namespace

// ---- requests

DeepLinkRouter& DeepLinkRouter::Instance() {
  if (!instance_) instance_ = Scenes::Kept().Add("DeepLinkRouter").Add<DeepLinkRouter>();
  return *instance_;
}

void DeepLinkRouter::Submit(const std::string& text) {
  Reading<DeepLinkRequest> request = DeepLinkRequest::Parse(text);
  if (request) return Instance().Submit(std::move(*request));
  Log::Warning("[DeepLinkRouter] Rejected link \"" + text + "\": " + request.why);
  QueltPopup::Notify(QueltLoc::Get("link.unrecognised"), request.why);
}

void DeepLinkRouter::Submit(DeepLinkRequest request) {
  if (pending_ && pending_->Matches(request))
    return Log::Info("[DeepLinkRouter] Ignoring duplicate link " + request.Name());
  Log::Info("[DeepLinkRouter] Accepted link " + request.Name());
  // The question on the screen may belong to the older link, which is replaced here.
  if (pending_) QueltPopup::Close();
  pending_ = std::make_shared<DeepLinkRequest>(std::move(request));
  // A pump that runs already finds the new request in its next round. A second one would handle
  // two links at once.
  if (!busy_) Pump().Forget();
}

Task<> DeepLinkRouter::Pump() {
  busy_ = true;
  // The copy of the pointer keeps the request alive while it is handled, even if `pending_`
  // changes.
  while (const Request request = pending_) {
    co_await Handle(request);
    if (Ended()) co_return;
    // If link B came while A was being asked about, `pending_` is B by now and mustn't be cleared;
    // the loop goes on with it.
    if (Wanted(request)) pending_ = nullptr;
  }
  busy_ = false;
}

Task<> DeepLinkRouter::Handle(Request request) {
  if (!co_await Ready(request)) co_return;
  // Whoever a trainer calls to where they are already sees no popup at all.
  if (request->fromTrainer && IsAlreadyThere(*request)) co_return (*NotLed)("");
  QueltPopup::Busy(QueltLoc::Get(request->preConfirmed ? "invites.busy.title" : "link.busy.title"),
                   QueltLoc::Get("link.busy.checking"));
  std::optional<Target> target =
      co_await (request->mode == DeepLinkRequest::QueltSpace ? FindSpace(request) : FindScene(request));
  if (Ended()) co_return;
  // The busy popup has to go before the question or before the request is dropped, or it would
  // stay on the screen.
  if (QueltPopup::IsBusy()) QueltPopup::Close();
  if (!target || !Wanted(request)) co_return;
  const bool agreed = co_await Agrees(request, *target);
  if (!Ended() && agreed && Wanted(request)) co_await Go(request, std::move(*target));
}

// A link waits on the screens before the home screen, unless who is signed in signs out.
Task<bool> DeepLinkRouter::Ready(Request request) {
  // `known` remembers that somebody was signed in. A link opened before that waits without a
  // limit; once they have signed in and out again, it is dropped, so it doesn't open for the next
  // person.
  for (bool known = false; Wanted(request); known = known || SignedIn()) {
    if (SignedIn() && Free()) co_return true;
    if (known && !SignedIn()) {
      Log::Info("[DeepLinkRouter] Dropping parked link: the user logged out.");
      co_return false;
    }
    co_await NextFrame();
    if (Ended()) co_return false;
  }
  co_return false;
}

void DeepLinkRouter::Reject(const Request& request, std::string_view titleKey, const std::string& message) {
  Log::Warning("[DeepLinkRouter] " + std::string(titleKey) + " for " + request->Name() + ": " + message);
  // The log gets every failure, but the person hears only of the link they still want.
  if (!Wanted(request)) return;
  QueltPopup::Notify(QueltLoc::Get(titleKey), message);
  (*NotLed)(message);
}

// ---- where it leads

Task<std::optional<DeepLinkRouter::Target>> DeepLinkRouter::FindSpace(Request request) {
  // The list is fetched afresh, yet a problem with that counts only if the space isn't found: what
  // the catalog holds may be enough.
  const std::string problem = co_await FetchSpaces(true);
  if (Ended() || !Wanted(request)) co_return std::nullopt;
  const auto& spaces = QueltSpaceCatalog::Instance().Spaces();
  QueltSpaceScene* space = QueltSpaceCatalog::Find(spaces, Text::Trim(request->id));
  if (!space) {
    Reject(request, "link.unavailable",
           problem.empty() ? QueltLoc::Get("link.unavailable.gone", {request->id}) : problem);
    co_return std::nullopt;
  }
  if (!RunsHere(request, *space)) co_return std::nullopt;
  if (space->isDlc && !space->dlcData) {
    Reject(request, "link.unavailable", QueltLoc::Get("link.unavailable.noDownload", {space->Title()}));
    co_return std::nullopt;
  }
  Target target;
  target.UseSpace(*space);
  if (!space->HasSavedScene()) co_return target;
  // Its description is worth a short wait.
  const Task<std::optional<TPMinified>> asked = QueltSceneDetails::Get(space->sceneId);
  // If the time runs out, the space is offered without the description; that is no failure.
  for (const double end = Clock::RealTime() + DescriptionWaitSeconds; !asked.Done() && Clock::RealTime() < end;) {
    co_await NextFrame();
    if (Ended() || !Wanted(request)) co_return std::nullopt;
  }
  if (const std::optional<TPMinified> scene = asked.Done() ? asked.Result() : std::nullopt) {
    target.description = DetailLines::Plain(scene->Description);
    // The picture of the space goes before that of its scene.
    if (target.picture.empty()) target.picture = scene->Image.value_or("");
  }
  co_return target;
}

bool DeepLinkRouter::RunsHere(const Request& request, const QueltSpaceScene& space) {
  if (QueltSpaceCatalog::IsPlayableHere(&space)) return true;
  Reject(request, "link.wrongDevice",
         QueltLoc::Get("link.wrongDevice.body", {space.Title(), QueltSpaceCatalog::DescribePlatforms(&space)}));
  return false;
}

void DeepLinkRouter::Target::UseSpace(QueltSpaceScene& found) {
  space = Own<QueltSpaceScene>(&found);
  name = found.Title();
  // A space without a picture leaves the one that `FindScene` has already set.
  if (!found.imageUrl.empty()) picture = found.imageUrl;
}

Task<std::string> DeepLinkRouter::FetchSpaces(bool again) {
  // Shared with the callback, which may come after this call has returned. The result is the
  // problem, empty if there was none.
  auto fetched = std::make_shared<TaskSource<std::string>>();
  QueltSpaceCatalog::Instance().Fetch(
      again, QueltSpaceCatalog::Told([fetched](const QueltSpaceCatalog::List&, const std::string& problem) {
        fetched->Complete(problem);
      }));
  co_return co_await fetched->task();
}

Task<std::optional<DeepLinkRouter::Target>> DeepLinkRouter::FindScene(Request request) {
  const QueltSceneDetails::Answer answer = co_await QueltSceneDetails::Ask(Numbers::ParseInt(request->id).value_or(0),
                                                                           [this, request] { return Wanted(request); });
  if (Ended() || !Wanted(request) || answer.cancelled) co_return std::nullopt;
  if (!answer.scene) {
    // A 200 without a scene means that it exists but isn't open to this person. Status 0 is no
    // answer at all; the rest are failures to check.
    if (answer.status == 404)
      Reject(request, "link.unavailable", QueltLoc::Get("visibility.error.goneOrPrivate"));
    else if (answer.status == 200)
      Reject(request, "link.unavailable", QueltLoc::Get("link.unavailable.noAccess"));
    else
      Reject(request, "link.failed", QueltLoc::Get(answer.status ? "link.failed.check" : "link.failed.noAnswer"));
    co_return std::nullopt;
  }
  Target target;
  target.scene = answer.scene;
  target.name = answer.scene->Titre.empty() ? QueltLoc::Get("link.thisScene") : answer.scene->Titre;
  target.picture = answer.scene->Image.value_or("");
  target.description = DetailLines::Plain(answer.scene->Description);
  // It may be the one in which a ready-made space keeps what people have placed there.
  co_await FetchSpaces(false);
  if (Ended() || !Wanted(request)) co_return std::nullopt;
  const int scene = Numbers::ParseInt(request->id).value_or(0);
  // If so, the target has both a scene and a space. The space must run on this device, and `Go`
  // then joins by way of it.
  if (QueltSpaceScene* space = QueltSpaceCatalog::FindByScene(QueltSpaceCatalog::Instance().Spaces(), scene)) {
    if (!RunsHere(request, *space)) co_return std::nullopt;
    target.UseSpace(*space);
  }
  co_return target;
}

Task<bool> DeepLinkRouter::Agrees(Request request, Target target) {
  // Comes before the look at `preConfirmed`, so that even somebody who agreed already isn't sent
  // out of the room and back into it.
  if (IsAlreadyThere(*request)) {
    QueltPopup::Notify(QueltLoc::Get("link.alreadyHere"), QueltLoc::Get("link.alreadyHere.body", {target.name}));
    (*NotLed)("");
    co_return false;
  }
  if (request->preConfirmed) co_return true;
  const bool home = AtHome();
  std::string question = QueltLoc::Get("link.ask.body", {target.name});
  if (!home) question += "\n\n" + QueltLoc::Get("link.ask.leave");
  Action<Image&> picture;
  if (!target.picture.empty())
    picture = Action<Image&>([link = target.picture](Image& image) {
      if (ApiConnection::Instance) ApiConnection::Instance->getCachedImage(link, &image);
    });
  const Answer answer =
      co_await QueltPopup::Ask({.title = QueltLoc::Get("link.ask.title"),
                                .message = question,
                                .confirm = QueltLoc::Get(home ? "link.ask.join" : "link.ask.leaveJoin"),
                                .cancel = QueltLoc::Get("link.ask.stay"),
                                .bringPicture = picture,
                                .description = target.description == target.name ? "" : target.description});
  co_return answer == Answer::Yes;
}

// ---- going there

Task<bool> DeepLinkRouter::Until(Request request, bool (*holds)(), float seconds) {
  // Returns at once if it holds already. False means either too late or no longer wanted, so
  // callers look at `Wanted` before they report a timeout.
  for (const double end = Clock::RealTime() + seconds; !holds() && Clock::RealTime() < end;) {
    co_await NextFrame();
    if (Ended() || !Wanted(request)) co_return false;
  }
  co_return holds();
}

Task<> DeepLinkRouter::Go(Request request, Target target) {
  auto failed = [this, request](std::string_view key) { Reject(request, "link.failed", QueltLoc::Get(key)); };
  const std::string opening = QueltLoc::Get("link.busy.opening", {target.name});
  if (!AtHome()) {
    if (!VirtualWorldManager::Instance) co_return failed("link.failed.leave");
    // Who accepted an invitation leaves without a word about unsaved work. Anybody else, and
    // whoever is called by a trainer, goes through `MayGo` first, which can still stop it.
    const bool leaves = (request->preConfirmed && !request->fromTrainer) || co_await UnsavedWork::MayGo();
    if (!leaves || Ended() || !Wanted(request)) co_return;
    QueltPopup::Busy(opening, QueltLoc::Get("link.busy.leaving"));
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    const bool home = co_await Until(request, AtHome, ReturnHomeTimeoutSeconds);
    if (Ended() || !Wanted(request)) co_return;
    if (!home) co_return failed("link.failed.homeTimeout");
  }
  // Also needed when we were at home all along, since the joiner may not be there yet.
  const bool ready = co_await Until(request, HomeReady, HomeReadyTimeoutSeconds);
  if (Ended() || !Wanted(request)) co_return;
  if (!ready) co_return failed("link.failed.homeNotReady");
  if (QueltPopup::IsBusy()) QueltPopup::Close();
  // Without a space the target comes from `FindScene`, which has always set the scene by then.
  if (!target.space) co_return SceneJoiner::instance->JoinValidatedTp(*target.scene, *request);
  // Has to be said before joining, as the call below isn't given the request and so can't know the
  // room.
  if (!request->preferredRoom.empty()) RoomManager::PreferRoom(target.space->sceneId, request->preferredRoom);
  // Solo counts only for a link to a scene; one that names the space itself passes false.
  SceneJoiner::instance->JoinValidatedSpace(target.space, target.scene && request->solo);
}
