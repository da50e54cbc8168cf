/*
 * Lists the scenes of one space as cards and passes on what is clicked there. OnClickListScenes
 * clears the old cards and starts Ask, which fills the list with one card per scene; the cards
 * only forward their clicks to the lister. Each request gets a number from load_, and an answer
 * whose number is no longer the current one is dropped. When the language changes, the space
 * itself is fetched again and then listed like a newly opened one.
 */
#include "app/making/portal/MySceneLister.h"

#include "app/backend/access/QueltApprovalCards.h"
#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/making/portal/QueltApprovalSheet.h"
#include "app/making/portal/QueltMySceneSheet.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

// ---- a card

void SceneElement::OnEnable() {
  QueltCoverCard::OnEnable();
  if (edit) edit->clicked.Listen(this, &SceneElement::OnClickEditScene);
  if (erase) erase->clicked.Listen(this, &SceneElement::OnClickDeletScene);
  if (Button* open = node().Get<Button>()) open->clicked.Listen(this, &SceneElement::OnClickJoinScene);
  QueltLoc::Changed().Listen(this, &SceneElement::ShowBadges);
}

// Cards go back to a pool and are taken out again, so the clicks that OnEnable listens to are
// given up here.
void SceneElement::OnDisable() {
  QueltCoverCard::OnDisable();
  for (Button* button : {edit.Get(), erase.Get(), node().Get<Button>()}) {
    if (button) button->clicked.Stop(this);
  }
}

void SceneElement::Fill() {
  ShowBadges();
  LoadCover(sceneData->Image.value_or(""));
}

void SceneElement::ShowBadges() {
  using Cards = Quelt::Approval::QueltApprovalCards;
  // A change of language can reach a card before it has a scene.
  if (!sceneData) return;
  // Whoever doesn't own the scene only sees its state. The owner's badge opens the approval sheet,
  // which gets this method as its callback so that the card can follow what was changed there.
  if (!Quelt::Approval::QueltSceneVisibility::Owns(*sceneData)) {
    Cards::SceneInList(Frame(), *sceneData);
    return Cards::SceneVisibility(Frame(), sceneData.get(), false);
  }
  Cards::OwnScene(
      Frame(), *sceneData,
      {this, [this] { Quelt::Approval::QueltApprovalSheet::Open(sceneData, {this, &SceneElement::ShowBadges}); }});
}

void SceneElement::OnClickJoinScene() {
  if (mySceneLister && sceneData) mySceneLister->OnClickJoinScene(sceneData);
}
std::optional<Quelt::Share::ShareTarget> SceneElement::Shared() const {
  return sceneData ? std::optional(Quelt::Share::ShareTarget::Scene(*sceneData)) : std::nullopt;
}
void SceneElement::OnClickEditScene() {
  if (mySceneLister && sceneData) mySceneLister->OnClickEditScene(sceneData);
}
void SceneElement::OnClickDeletScene() {
  if (mySceneLister && sceneData) mySceneLister->OnClickDeleteScene(*this);
}

// ---- the list

void MySceneLister::OnClickListScenes(const SimpleTP& space) {
  auto bind = [this](const Ref<Button>& button, void (MySceneLister::*press)()) {
    if (!button) return;
    // The buttons are bound anew with each listing. Clearing them first keeps one click from
    // acting several times.
    button->clicked.Clear();
    button->clicked.Listen(this, press);
  };
  bind(returnBtn, &MySceneLister::OnClickReturn);
  bind(createSceneBTN, &MySceneLister::OnClickCreateScene);
  if (view) {
    view->ShowLevels();
    if (!space.Titre.empty()) view->Name(space.Titre);
  }
  const auto* list = spawnContent->Above<ScrollView>();
  // The position is read before the cards are released, and only if a list had been filled. A
  // second call before the answer thus keeps the position saved by the first, not that of the
  // placeholders.
  if (std::exchange(listed_, false) && list) left_ = list->content()->anchoredPosition();
  QueltPool::ReleaseAll(spawnContent.Get());
  ShowEmpty(false);
  std::optional<int> id = Numbers::ParseInt(space.Id);
  if (!id) return;
  // A position from another space means nothing here, so its list starts at the top.
  if (*id != currentTPId) left_ = {};
  currentTPId = *id;
  // Without a known owner or a known user, the space counts as one's own.
  isOwnSpace_ = space.OwnerId.empty() || !UserData::Instance || space.OwnerId == UserData::Instance->id;
  Ask(space.Id, ++load_).Forget();
  QueltLoc::Changed().Listen(this, &MySceneLister::Translate);
}

// The first spaces and scenes have a name in each language.
void MySceneLister::Translate() {
  // Passes the current number without raising it: the list on screen stays valid until the space
  // has come, and if another listing starts before that, this answer is dropped.
  if (node().active()) AskAnew(load_).Forget();
}

Task<> MySceneLister::AskAnew(int load) {
  const UserData* user = UserData::Instance.Get();
  if (!user) co_return;
  const auto reply = co_await QueltCreatorApi::Get<SimpleTPTemplate>("/tps/getAll/" + user->id);
  if (Ended() || load != load_ || !reply || !reply->data) co_return;
  // The Id is text in the record, so 42 is looked up as "42". If the space is no longer among
  // them, the list stays as it is.
  const auto shown = std::ranges::find(*reply->data, std::to_string(currentTPId), &SimpleTP::Id);
  if (shown != reply->data->end()) OnClickListScenes(*shown);
}

Task<> MySceneLister::Ask(std::string space, int load) {
  problem = ListMessage::Silent;
  QueltSkeleton::Show(spawnContent.Get(), 3, QueltSkeleton::Shape::Card);
  TPScene wanted;
  wanted.Id = space;
  auto reply = co_await QueltCreatorApi::Post<TPSceneTemplate>("/scenes/getAll", wanted);
  // Must come before the placeholders are hidden, or a late answer would take away those of the
  // newer request.
  if (Ended() || load != load_) co_return;
  QueltSkeleton::Hide(spawnContent.Get());
  EnableCanvas(true);
  if (!reply || !reply->success) co_return NotListed(reply ? reply->error : reply.why, true);
  for (TPScene& scene : reply->data.value_or(std::vector<TPScene>{})) Card(std::move(scene));
  listed_ = true;
  if (auto* sheet = view && view->levels ? view->levels->Get<QueltMySceneSheet>() : nullptr) sheet->MarkCard();
  // Taken out as it is used, so the position is restored once and doesn't affect a later listing.
  if (const Vector2 left = std::exchange(left_, {}); left != Vector2()) ScrollTo(left);
  ShowIfEmpty();
  if (createSceneBTN && !isOwnSpace_) createSceneBTN->node().SetActive(false);
}

void MySceneLister::Card(TPScene scene) {
  SceneElement* card = QueltPool::Take(spawnContent.Get(), scenePrefab.Get());
  if (!card) return;
  card->sceneData = std::make_shared<TPScene>(std::move(scene));
  card->mySceneLister = *this;
  // Set for each scene, both on and off, because a card from the pool may have served a scene with
  // another owner before.
  for (Button* button : {card->edit.Get(), card->visibility.Get(), card->erase.Get()}) {
    if (button) button->node().SetActive(Quelt::Approval::QueltSceneVisibility::Owns(*card->sceneData));
  }
  card->node().name = card->sceneData->Titre.value_or("");
  QueltChatWords::Typed(card->title.Get(), card->node().name);
}

// ---- what one does with them

void MySceneLister::OnClickJoinScene(const std::shared_ptr<TPScene>& scene) {
  if (scene->Id.value_or("").empty()) return;
  QueltMySceneSheet* sheet = QueltMySceneSheet::For(view && view->levels ? view->levels.Get() : &node());
  if (!sheet) return;
  // On slow frames, the second of two quick clicks is heard late, but few frames after the first.
  constexpr int64_t FewFrames = 4;
  const double since = Clock::Time() - std::exchange(clickedAt_, Clock::Time());
  const int64_t frames = Clock::Frame() - std::exchange(clickedIn_, Clock::Frame());
  // If frames take a second each, clicks in frames 100 and 103 lie three seconds apart, yet count
  // as quick because only three frames passed.
  const bool quick = since < RoomJoinPhoton::ClickSeconds || frames <= FewFrames;
  sheet->Show(*scene);
  // The exchange stands first so that each click is remembered, even a slow one. Quick clicks on
  // A, B and A only show each scene, since the one before was always another; two on A enter it.
  if (std::exchange(clicked_, *scene->Id) == *scene->Id && quick) sheet->Join(true);
}
void MySceneLister::OnClickCreateScene() {
  // Before any space was listed, currentTPId is -1 and there is nowhere to make a scene.
  if (windowsManager && currentTPId >= 0) windowsManager->ShowCreateSceneInterface(currentTPId);
}
void MySceneLister::OnClickEditScene(const std::shared_ptr<TPScene>& scene) {
  if (windowsManager) windowsManager->ShowUpdateSceneInterface(scene);
}
void MySceneLister::OnClickReturn() {
  if (windowsManager) windowsManager->ShowTpListInterface();
}
void MySceneLister::OnClickDeleteScene(SceneElement& card) {
  // It would go on offering ways into a scene that is gone.
  if (auto* sheet = view && view->levels ? view->levels->Get<QueltMySceneSheet>() : nullptr) sheet->Hide();
  Delete(card.node(), {card.sceneData->Id.value_or(""), card.sceneData->Titre.value_or(""), "levels.deleteTitle",
                       "levels.deleteMessage", "/scenes/Delete", std::to_string(currentTPId)})
      .Forget();
}
