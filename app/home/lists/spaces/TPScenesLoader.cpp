/*
 * Lets a row of the list describe its space on the first tap and open it on the second, after a
 * password if it has one. Opening asks the backend for the scenes and fills the scene view of
 * TPSLoader with rows. Rows are reused, so each answer is checked against the list's request
 * number or the space's id before it is used. `started` blocks a second opening until an answer
 * comes or the taps are reset.
 */
#include "app/home/lists/spaces/TPScenesLoader.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/home/lists/ComingHome.h"
#include "app/home/lists/DetailLines.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/words/Dates.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using namespace DetailLines;
using Quelt::Approval::QueltSceneVisibility;

namespace {

struct PasswordPost {
  std::string password, tpId;
  FIELDS(password, tpId)
};
struct PasswordResult {
  bool success = false;
  FIELDS(success)
};

}  // namespace

void TPScenesLoader::OnStart() {
  if (tpsLoader) Bind(tpsLoader.Get());
}

// Has to come before the row is used: it finds the definer and the place where scene rows go. It
// may be called again for a reused row.
void TPScenesLoader::Bind(TPSLoader* list) {
  tpsLoader = Ref<TPSLoader>(list);
  if (!definer) definer = Ref<TPDefiner>(node().Get<TPDefiner>());
  if (list) spawnContent = list->sceneTpContent;
}

void TPScenesLoader::setRoomLocked(bool locked) {
  isRoomPass = locked;
  if (closedLock) closedLock->SetActive(locked);
  if (openLock) openLock->SetActive(!locked);
}

// ---- taps

void TPScenesLoader::startDirectly() {
  // The tap counted in onClickScenes makes this 3, so the row passes as tapped twice and opens at
  // once.
  clicks = 2;
  onClickScenes();
}

void TPScenesLoader::onClickScenes() {
  if (!definer) Bind(tpsLoader.Get());
  if (!definer || !definer->myTp || !tpsLoader) return;
  Describe();
  ++clicks;
  // Each tap takes a new turn, so the resets of earlier taps find another number and do nothing;
  // the count ends one DoubleTap after the last tap.
  ResetClicks(++*turn_).Forget();
  if (clicks <= 1 || started) return;
  // Stays off until the list is shown again, the password is cancelled or a load of the list
  // fails.
  tpsLoader->EnabledAllBtns(false);
  if (isRoomPass) {
    tpsLoader->LatestSelectedRoom = Ref<TPScenesLoader>(this);
    tpsLoader->showPasswordPopUp(true);
    return;
  }
  ++*turn_;  // it stays started
  started = true;
  if (SceneData* choice = SceneData::instance.Get()) choice->tpName = definer->myTp->Titre;
  GetNMaps();
}

Task<> TPScenesLoader::ResetClicks(int turn) {
  co_await Seconds(DoubleTap);
  if (Ended() || turn != *turn_) co_return;
  clicks = 0;
  started = false;
}

void TPScenesLoader::Describe() {
  TPSLoader& list = *tpsLoader;
  const SimpleTP& space = *definer->myTp;
  if (list.EnterBTN) {
    if (auto* label = list.EnterBTN->node().Below<Label>()) label->SetText(QueltLoc::Get("browse.enter"));
    // All rows share this button, so what listened before is removed. It opens whichever row is
    // chosen at the time of the click, which Choose below makes this one.
    list.EnterBTN->clicked.Clear();
    list.EnterBTN->clicked.Listen(&list, &TPSLoader::OpenChosen);
  }
  QueltChatWords::Typed(list.title.Get(), space.Titre);
  Line(list.sceneCreationDate.Get(), "browse.created", FormatDate(space.Date));
  Line(list.sceneOwnerField.Get(), "browse.creator", space.Owner);
  Line(list.sceneDescriptionField.Get(), "", About(RemoveHtmlTags(space.Description), space.Titre));
  Line(list.sceneTag.Get(), "", DetailLines::Tags(space.Tags));
  list.showEnterBtn(true);
  list.Choose(&node());
  list.showWaysIn(false);
  RoomJoinPhoton::Forget();
  list.showCopyBtn(true);
  if (ApiConnection* api = ApiConnection::Instance.Get()) {
    api->getCachedImage(definer->imageLink, list.videoImage.Get(), list.loadingImage.Get());
  }
}

// ---- its scenes

void TPScenesLoader::GetNMaps() {
  if (!tpsLoader || !definer || !definer->myTp) return;
  tpsLoader->Opens(node());
  // Both tasks carry this number. Opening another space or going back to the list raises it, and
  // they then stop at their next check.
  const int request = ++tpsLoader->SceneListAsk;
  OfferWayBack(request).Forget();
  AskForScenes(*definer->myTp, request).Forget();
}

// The list stays as it is until the scenes are there, unless that takes long.
Task<> TPScenesLoader::OfferWayBack(int request) {
  co_await RealSeconds(TPSLoader::Patience);
  if (!Ended() && tpsLoader && request == tpsLoader->SceneListAsk) tpsLoader->ShowWayBack(true);
}

// The row may stand for another space by the time they come.
Task<> TPScenesLoader::AskForScenes(SimpleTP space, int request) {
  TPScene wanted;
  wanted.Id = space.Id;
  // A second try, 1.5 seconds later, is made only if no reply came. A reply that reports a failure
  // ends the loop at once, and either way the list of spaces returns.
  for (int attempt = 1; attempt <= 2; ++attempt) {
    auto reply = co_await QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", wanted);
    if (Ended()) co_return;
    // Done before the request number is checked: even when the scenes are no longer wanted, the
    // row has to be free for another tap.
    clicks = 0;
    started = false;  // it may be opened anew
    if (!tpsLoader || request != tpsLoader->SceneListAsk) co_return;
    if (reply && reply->success) {
      // Takes away the message that a failed first try left.
      tpsLoader->SetError("");
      Show(space, reply->data.value_or(std::vector<TPScene>{}));
      co_return;
    }
    Log::Error("[TPScenesLoader] " + (reply ? reply->error : reply.why));
    tpsLoader->SetError(reply && !reply->error.empty() ? reply->error : QueltLoc::Get("browse.scenesFailed"));
    if (reply || attempt == 2) break;
    co_await RealSeconds(SpacePages::RetryWait);
    if (Ended() || !tpsLoader || request != tpsLoader->SceneListAsk) co_return;
  }
  tpsLoader->ShowSpaceList();
}

void TPScenesLoader::Show(const SimpleTP& space, const std::vector<TPScene>& scenes) {
  TPSLoader& list = *tpsLoader;
  // Whoever was invited into a space that isn't in their list finds nothing there without the invitation.
  if (space.Titre.empty() && std::ranges::all_of(scenes, &QueltSceneVisibility::HiddenFromOthers)) {
    ComingHome::left = 0;
    return list.ShowSpaceList();
  }
  list.ShowView(true);
  list.showEnterBtn(false);
  list.ShowWayBack(true);
  list.openedSpace = space;
  list.openedSpace.Password.clear();
  list.ShowOpenedName();
  // Read and set to 0 in one go, so the scene that somebody left is chosen once and not on later
  // visits.
  const std::string left = std::to_string(std::exchange(*ComingHome::left, 0));
  *ComingHome::to = Action<>([opened = list.openedSpace] {
    // Runs much later, when this row may be gone, so it holds its own copy of the space and finds
    // the panel through Instance.
    if (!TPSLoader::Instance) return;
    *ComingHome::left = TPSaver::SceneId();
    TPSLoader::Instance->OpenTp(opened);
  });
  if (!spawnContent || !uiElementPrefab) return;
  // Goes through a copy of the list, because destroying a row changes the children.
  for (Node* row : std::vector<Node*>(spawnContent->children().begin(), spawnContent->children().end()))
    DestroyNow(*row);
  // Of a single one, people only choose how they enter it.
  const bool isOnly = scenes.size() - std::ranges::count_if(scenes, &QueltSceneVisibility::HiddenFromOthers) == 1;
  for (const TPScene& scene : scenes) {
    // Hidden scenes get no row and don't count for `isOnly` either: of three scenes with two
    // hidden, the one left is chosen right away.
    if (QueltSceneVisibility::HiddenFromOthers(scene)) continue;
    Node& row = uiElementPrefab->Copy(spawnContent.Get());
    row.name = scene.Titre.value_or("");
    auto* holder = row.Get<TPSceneDefiner>();
    if (!holder) continue;
    holder->startBtn = list.EnterBTN;
    holder->initMyRoom(scene);
    holder->tpsloader = Ref<TPSLoader>(&list);
    if (auto* entrance = row.Get<RoomJoinPhoton>(); entrance && (isOnly || scene.Id == left)) entrance->Choose();
  }
  Node* first = spawnContent->children().empty() ? nullptr : spawnContent->children().front();
  // With a single scene the keys go to its "Together" button, otherwise to the first row.
  // LeadKeysTo does nothing if there is none.
  list.LeadKeysTo(isOnly && list.waysIn ? list.waysIn->Child("Together") : first);
}

// ---- its password

void TPScenesLoader::confirmPass(std::string password, Action<bool> answered) {
  if (definer && definer->myTp) Check(std::move(password), definer->myTp->Id, std::move(answered)).Forget();
}

// The texts are taken by value, since the caller's are gone by the time the reply comes.
Task<> TPScenesLoader::Check(std::string password, std::string space, Action<bool> answered) {
  auto reply = co_await QueltCreatorApi::Post<PasswordResult>("/tps/checkPassword", PasswordPost{password, space});
  // The popup may have been cancelled meanwhile; the answer is then dropped, and even a right
  // password opens nothing.
  if (Ended() || !tpsLoader || !tpsLoader->passwordPopUp->active()) co_return;  // nobody asks any more
  if (!reply) {
    tpsLoader->PasswordUnchecked(reply.why);
    co_return;
  }
  // The row may stand for another space by now, and must not open that one with this password.
  if (reply->success && definer && definer->myTp && definer->myTp->Id == space) {
    // Makes a reset still pending from the taps do nothing, so `started` holds until the scenes
    // are answered.
    ++*turn_;
    started = true;
    if (SceneData* choice = SceneData::instance.Get()) choice->tpName = definer->myTp->Titre;
    GetNMaps();
  }
  answered(reply->success);
}

// ---- how texts are shown

std::string TPScenesLoader::FormatDate(std::string_view text) {
  // Expects ten characters of date, a space and eight of time, 19 in all; other text gives an
  // empty string.
  std::optional<Moment> moment = text.size() == 19 && text[10] == ' ' ? Dates::Parse(text) : std::nullopt;
  return moment ? QueltDates::Day(*moment) : "";
}

std::string TPScenesLoader::RemoveHtmlTags(std::string_view text) { return Plain(text); }
