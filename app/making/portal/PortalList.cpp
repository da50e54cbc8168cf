/*
 * Asks before a card is deleted, sends the deletion and removes the card once the server agrees;
 * the rest sets the messages and the empty state around the cards. Delete starts SayWhoIsInside
 * beside its own wait and both hold the same question, so the number of people inside can be added
 * while it is still open.
 */
#include "app/making/portal/PortalList.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Catalogue.h"
#include "app/backend/records/Spaces.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/panels/PageRefill.h"
#include "app/interface/questions/QueltPopup.h"
#include "base/Log.h"

using namespace Quelt::UI;

void PortalList::EnableCanvas(bool usable) {
  if (uiGroup) uiGroup->SetInteractable(usable);
}

void PortalList::SetError(std::string_view text) {
  if (errorTxt) errorTxt->SetError(text);
}

void PortalList::NotListed(const std::string& why, bool scenes) {
  Log::Warning("[Portal] Not listed: " + why);
  if (ApiConnection::LooksOffline(why))
    problem = scenes ? ListMessage::ScenesOffline : ListMessage::Offline;
  else
    problem = scenes ? ListMessage::ScenesFailed : ListMessage::Failed;
}

void PortalList::ScrollTo(Vector2 place) {
  if (auto* list = spawnContent->Above<ScrollView>()) Quelt::Creator::PageRefill::ScrollBack(*list, place);
}

void PortalList::ShowEmpty(bool nothing) {
  if (empty) empty->SetActive(nothing);
  // A button inside `empty` comes and goes with it. Switching it off here as well would hide it
  // just when nothing is listed.
  if (createSceneBTN && !(empty && createSceneBTN->node().IsBelow(*empty))) createSceneBTN->node().SetActive(!nothing);
}

void PortalList::ShowIfEmpty() { ShowEmpty(!ListMessage::HasCards(spawnContent.Get())); }

// The list may be hours old, so the question asks for itself.
Task<> PortalList::SayWhoIsInside(Deletion what, Task<Answer> asked) {
  TPScene wanted;
  // A scene is looked up through its space, and the loop then picks it out by id. With 2, no and 3
  // players in three scenes, deleting the space counts 5, and deleting the second scene counts 0
  // and leaves the question as it was.
  wanted.Id = what.space.empty() ? what.id : what.space;
  const auto reply = co_await QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", wanted);
  if (!reply || !reply->data || asked.Done()) co_return;
  int people = 0;
  for (const TPScene& scene : *reply->data) {
    if (what.space.empty() || scene.Id == what.id) people += scene.player_count.value_or(0);
  }
  if (people == 0) co_return;
  QueltPopup::Reword(QueltLoc::Get(what.messageKey, {what.name}) + "\n\n" +
                     QueltLoc::Plural("portal.inside", people, {people}));
}

Task<> PortalList::Delete(Ref<Node> card, Deletion what) {
  const Task<Answer> asked = QueltPopup::Ask({.title = QueltLoc::Get(what.titleKey),
                                              .message = QueltLoc::Get(what.messageKey, {what.name}),
                                              .confirm = QueltLoc::Get("common.delete"),
                                              .cancel = QueltLoc::Get("common.cancel"),
                                              .destructive = true});
  // Not awaited: a slow count must not hold up the answer.
  SayWhoIsInside(what, asked).Forget();
  const Answer answer = co_await asked;
  if (answer != Answer::Yes || Ended()) co_return;
  EnableCanvas(false);
  ModelsCategory wanted;
  wanted.Id = what.id;
  auto reply = co_await QueltCreatorApi::Post<TPSceneTemplate>(std::string(what.route), wanted);
  if (Ended()) co_return;
  // Comes before the reply is judged, so that a failed deletion gives the panel back too.
  EnableCanvas(true);
  if (reply && reply->success) {
    // The card must be gone before ShowIfEmpty looks for cards, or the last one would still count.
    if (card) DestroyNow(*card);
    TPSLoader::Outdated();
    ShowIfEmpty();
    co_return;
  }
  const std::string why = reply ? reply->error : reply.why;
  Log::Error("[Portal] Could not delete " + what.id + ": " + why);
  SetError(why);
}
