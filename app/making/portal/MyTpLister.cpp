/*
 * Fetches the spaces of the signed-in person and shows them as cards, newest first, a page at a
 * time. Activate shows the list and imports; each import gets a number from load_, Ask fetches and
 * retries under that number, and Show sorts the answer into mine_ and builds the first cards. From
 * then on the lazy list calls BuildMore as one scrolls, with built_ counting how many of mine_
 * have been turned into cards. Clicks on a card go back to the lister, which hands them to the
 * windows manager or to Delete.
 */
#include "app/making/portal/MyTpLister.h"

#include "app/backend/access/QueltApprovalCards.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/making/portal/MySceneLister.h"
#include "app/making/portal/TPAllInterfacesManager.h"
#include "base/Numbers.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

// ---- a card

void TPElement::OnEnable() {
  QueltCoverCard::OnEnable();
  if (edit) edit->clicked.Listen(this, &TPElement::OnClickEditTp);
  if (erase) erase->clicked.Listen(this, &TPElement::OnClickDelete);
  QueltLoc::Changed().Listen(this, &TPElement::ShowBadge);
}

void TPElement::OnDisable() {
  QueltCoverCard::OnDisable();
  if (edit) edit->clicked.Stop(this);
  if (erase) erase->clicked.Stop(this);
}

// Reads tpData unchecked, so it has to be set before. ShowBadge does check, since a change of
// language can call it on a card that has no space yet.
void TPElement::Fill() {
  ShowBadge();
  LoadCover(tpData->Image);
}

void TPElement::ShowBadge() {
  if (tpData) Quelt::Approval::QueltApprovalCards::OwnSpace(Frame(), *tpData);
}

void TPElement::OnClickScenes() {
  if (myTpLister && tpData) myTpLister->OnClickListScenes(*tpData);
}
std::optional<Quelt::Share::ShareTarget> TPElement::Shared() const {
  return tpData ? std::optional(Quelt::Share::ShareTarget::SpaceTp(*tpData)) : std::nullopt;
}
void TPElement::OnClickEditTp() {
  if (myTpLister && tpData) myTpLister->OnClickEditTP(tpData);
}
void TPElement::OnClickDelete() {
  if (myTpLister && tpData) myTpLister->OnClickDeleteTP(*this);
}

// ---- the list

void MyTpLister::Activate() {
  if (windowsManager) windowsManager->HideInterfaces();
  // Has to come before Import, which does nothing while the node is inactive.
  node().SetActive(true);
  if (createSceneBTN) {
    // Activate runs at each opening. Without this, one click would be heard once for each of them.
    createSceneBTN->clicked.Clear();
    createSceneBTN->clicked.Listen(this, &MyTpLister::OnClickCreateTP);
  }
  if (view) view->ShowSpaces();
  Import();
  QueltLoc::Changed().Listen(this, &MyTpLister::Import);  // the first spaces have a name in each language
}

void MyTpLister::Import() {
  if (!node().active()) return;
  const auto* list = spawnContent->Above<ScrollView>();
  // Only taken while cards stand. A second import before the answer finds built_ at 0 and so keeps
  // the place noted by the first.
  if (list && built_ > 0) left_ = {mine_.front()->Id, built_, list->content()->anchoredPosition()};
  ClearContent();
  ImportTps();
}

void MyTpLister::ImportTps() {
  ShowEmpty(false);
  problem = ListMessage::Silent;
  if (!QueltSkeleton::Showing(spawnContent.Get()))
    QueltSkeleton::Show(spawnContent.Get(), Placeholders, QueltSkeleton::Shape::Card);
  Ask(++load_).Forget();
}

void MyTpLister::ClearContent() {
  QueltPool::ReleaseAll(spawnContent.Get());
  built_ = 0;
  if (lazy_) lazy_->Finished();  // what was listed before doesn't come back
}

// Goes on while the list is hidden.
Task<> MyTpLister::Ask(int load) {
  for (int attempt = 1;; ++attempt) {
    const UserData* user = UserData::Instance.Get();
    if (!user) co_return;
    auto reply = co_await QueltCreatorApi::Get<SimpleTPTemplate>("/tps/getAll/" + user->id);
    // Checked after each wait: the component may be gone, or a newer import may have raised load_,
    // and then this answer must not touch the list.
    if (Ended() || load != load_) co_return;
    if (reply) {
      QueltSkeleton::Hide(spawnContent.Get());
      EnableCanvas(true);
      // A refusal by the backend is final. Only a request without any reply is tried again.
      if (!reply->success) co_return NotListed(reply->error);
      co_return Show(reply->data.value_or(std::vector<SimpleTP>{}));
    }
    if (attempt == MostAttempts) {
      QueltSkeleton::Hide(spawnContent.Get());
      co_return NotListed(reply.why);
    }
    // With a RetryWait of 1.5 this waits 1.5 seconds after the first attempt and 3 after the
    // second. The third one reports the failure instead.
    co_await RealSeconds(static_cast<float>(attempt) * RetryWait);
    if (Ended() || load != load_) co_return;
  }
}

// An id that isn't a number gives -1 and so sorts behind those with positive numbers. As the sort
// is stable, such spaces keep the order in which they came.
int MyTpLister::Number(const SimpleTP& space) { return Numbers::ParseInt(space.Id).value_or(-1); }

bool MyTpLister::IsOwn(const SimpleTP& space) {
  return space.OwnerId.empty() || !UserData::Instance || space.OwnerId == UserData::Instance->id;
}

void MyTpLister::Show(std::vector<SimpleTP> spaces) {
  std::ranges::stable_sort(spaces, std::greater(), &MyTpLister::Number);
  mine_.clear();
  // Shared, because cards and the form for changes hold the same record. Cards still on screen
  // keep theirs alive until they are released.
  for (SimpleTP& space : spaces) mine_.push_back(std::make_shared<SimpleTP>(std::move(space)));
  ClearContent();
  BuildMore();
  const Left left = std::exchange(left_, {});
  // The place is restored only if the newest space is still the same. With 24 cards built before,
  // pages are added until 24 stand again, or 20 if only 20 spaces are left. After a new space the
  // list starts at the top.
  const bool same = !mine_.empty() && mine_.front()->Id == left.first;
  while (same && built_ < std::min(left.built, mine_.size())) BuildMore();
  if (auto* list = spawnContent->Above<ScrollView>()) {
    lazy_ = Ref<QueltLazyList>(QueltLazyList::Drive(list, {this, &MyTpLister::BuildMore}));
    if (lazy_) lazy_->hasMore = built_ < mine_.size();
  }
  if (same) ScrollTo(left.at);
  ShowIfEmpty();
}

void MyTpLister::BuildMore() {
  // With 30 spaces built_ goes 12, 24, 30, and then hasMore turns false.
  const size_t end = std::min(built_ + PageSize, mine_.size());
  while (built_ < end) Card(mine_[built_++]);
  if (lazy_) lazy_->hasMore = built_ < mine_.size();
}

void MyTpLister::Card(const std::shared_ptr<SimpleTP>& space) {
  TPElement* card = QueltPool::Take(spawnContent.Get(), tpPrefab.Get());
  if (!card) return;
  card->tpData = space;
  card->myTpLister = *this;
  card->node().name = space->Titre;
  // Set both ways on each card, since one from the pool may have been used for a space with
  // another owner.
  for (Button* button : {card->edit.Get(), card->visibility.Get(), card->erase.Get()}) {
    if (button) button->node().SetActive(IsOwn(*space));
  }
  QueltChatWords::Typed(card->title.Get(), space->Titre);
}

// ---- what one does with them

void MyTpLister::OnClickListScenes(const SimpleTP& space) {
  if (windowsManager) windowsManager->ShowSceneList(space);
}
void MyTpLister::OnClickCreateTP() {
  if (windowsManager) windowsManager->ShowCreateTPInterface();
}
void MyTpLister::OnClickEditTP(const std::shared_ptr<SimpleTP>& space) {
  if (windowsManager) windowsManager->ShowUpdateTPInterface(space);
}
void MyTpLister::OnClickDeleteTP(TPElement& card) {
  Delete(card.node(),
         {card.tpData->Id, card.tpData->Titre, "spaces.deleteTitle", "spaces.deleteMessage", "/tps/Delete"})
      .Forget();
}
