/*
 * Runs the cards of spaces and scenes, which fill themselves late and then sleep. After enabling,
 * a card checks every LookEvery seconds whether it is near the visible part of its list; once it
 * is and its data is known, Fill sets the words and badges and queues the picture. It keeps
 * running each frame until Waits() is false, then listens for changes that wake it and rests.
 * Disabling gives up a load still under way. The derived cards supply the data, the loader and the
 * filling, while the base keeps picture, frame and timing.
 */
#include "app/home/lists/QueltTpCard.h"

#include "app/backend/access/QueltApprovalCards.h"
#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/ApiConnection.h"
#include "app/files/pictures/Davinci.h"
#include "app/home/lists/spaces/TPSLoader.h"
#include "app/home/lists/spaces/TPScenesLoader.h"
#include "app/interface/cards/QueltLoadQueue.h"
#include "app/interface/cards/QueltPeopleBadge.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/screen/QueltViewport.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

void QueltCoverCard::OnEnable() {
  // A card can be enabled again for something else, so all that it showed before is reset here and
  // Fill runs anew.
  filled_ = false;
  fitted_ = {};
  QueltTooltipTarget::Explain(this, TipKey());
  list_ = Ref<ScrollView>(node().Above<ScrollView>());
  // Spreads the first look by node id: id 21 gives 21 & 15 = 5, so 0.05 seconds, and the longest
  // delay is 0.15.
  nextLook_ = Clock::RealTime() + (node().id() & 15) * 0.01;  // not all of them in one frame
  if (cover) {
    cover->SetSprite(nullptr);
    cover->SetEnabled(false);
  }
  QueltPeopleBadge::Hide(Frame());
}

Box* QueltCoverCard::Frame() const {
  Node* frame = cover ? cover->node().parent() : nullptr;
  return frame ? frame->Get<Box>() : nullptr;
}

void QueltCoverCard::OnLateFrame() {
  // Known() is asked first, so a card whose data comes late goes on looking and is not marked as
  // filled while empty.
  if (!filled_ && Known() && Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + LookEvery;
    if (QueltViewport::IsNear(node().Get<Box>(), list_.Get())) {
      filled_ = true;
      Fill();
    }
  }
  KeepCover();
  TPSLoader* loader = Loader();
  if (loader) Creator::ShowChosen(node(), loader->chosen() == &node());  // the details tell about it
  // From here on the card has nothing left to wait for. The listeners are set before Rest(), since
  // after it only they bring the card back to update its picture, size or mark.
  if (Waits()) return;
  if (cover) cover->pictured.Listen(this, &QueltCoverCard::Wake);
  if (Box* frame = Frame()) frame->resized.Listen(this, &QueltCoverCard::Wake);
  if (loader) loader->Marked.Listen(this, &QueltCoverCard::Wake);
  Rest();
}

// A picture still on its way belongs to what it stood for until now, and others may take its turn.
void QueltCoverCard::OnDisable() {
  QueltLoadQueue::Forget(node().Get<Box>());
  if (cover) Davinci::release(*cover);
  // The action is taken out before it is called, so the end of this load is reported once from
  // here and the queue can go on to the next card.
  std::exchange(*loading_, {})();
}

void QueltCoverCard::KeepCover() {
  if (!cover) return;
  bool pictured = bool(cover->sprite());
  if (cover->enabled() != pictured) {
    cover->SetEnabled(pictured);
    // Forgets the fitted size, so that a new picture is fitted even if the frame has kept its
    // size.
    fitted_ = {};
  }
  if (coverLoading) coverLoading->SetActive(!pictured);
  Box* frame = Frame();
  if (!pictured || !frame || frame->size() == fitted_) return;
  // Only a usable size is remembered. After a fit without width, the next call tries again.
  if (Vector2 size = QueltCoverFit::Fit(cover.Get()); size.x > 0) fitted_ = size;
}

void QueltCoverCard::LoadCover(const std::string& link) {
  if (!cover) return;
  cover->SetEnabled(false);
  if (coverLoading) coverLoading->SetActive(true);
  if (link.empty() || !ApiConnection::Instance.Get()) return;
  QueltLoadQueue::Request(node().Get<Box>(), {this, [this, link](Action<> done) {
                                                // Kept so that OnDisable can report the end if the
                                                // card goes before the picture has come.
                                                loading_ = done;
                                                ApiConnection::Instance->getCachedImage(
                                                    link, cover.Get(), coverLoading.Get(), done, CoverSize);
                                              }});
}

// ---- spaces

bool QueltTpCard::Known() const {
  auto* definer = node().Get<TPDefiner>();
  return definer && definer->myTp;
}

TPSLoader* QueltTpCard::Loader() const {
  auto* opens = node().Get<TPScenesLoader>();
  return opens ? opens->tpsLoader.Get() : nullptr;
}

bool QueltTpCard::Waits() const {
  TPSLoader* loader = Loader();
  // A card whose space is opened stays awake, because OnLateFrame has to follow the loader to
  // switch the opening sign on and off.
  return QueltCoverCard::Waits() || (loader && loader->opened == &node());
}

void QueltTpCard::OnLateFrame() {
  // The base may put the card to rest in this call; the sign is still set once afterwards, so it
  // is right while the card sleeps.
  QueltCoverCard::OnLateFrame();
  TPSLoader* loader = Loader();
  if (opening) opening->SetActive(loader && loader->Opening(node()));
}

void QueltTpCard::Fill() {
  if (!Known()) return;
  auto& definer = *node().Get<TPDefiner>();
  QueltChatWords::Typed(title.Get(), definer.myTp->Titre);
  QueltChatWords::Typed(owner.Get(), definer.myTp->Owner);
  // Hides the whole node of an unnamed owner, not just its text.
  if (owner) owner->node().SetActive(!definer.myTp->Owner.empty());
  QueltPeopleBadge::Show(Frame(), definer.myTp->player_count);
  LoadCover(definer.imageLink);
}

// ---- scenes

bool QueltSceneCard::Known() const {
  auto* definer = node().Get<TPSceneDefiner>();
  return definer && definer->myScene;
}

TPSLoader* QueltSceneCard::Loader() const {
  auto* definer = node().Get<TPSceneDefiner>();
  return definer ? definer->tpsloader.Get() : nullptr;
}

void QueltSceneCard::OnEnable() {
  // The base comes first, as it resets the card and hides the people badge; then the approval
  // badges of the scene shown before are cleared.
  QueltCoverCard::OnEnable();
  Approval::QueltApprovalCards::Clear(Frame());
  QueltLoc::Changed().Listen(this, &QueltSceneCard::ShowBadges);
}

void QueltSceneCard::Fill() {
  if (!Known()) return;
  auto& definer = *node().Get<TPSceneDefiner>();
  QueltChatWords::Typed(title.Get(), definer.myScene->Titre.value_or(""));
  QueltPeopleBadge::Show(Frame(), definer.myScene->player_count);
  ShowBadges();
  LoadCover(definer.imageLink);
}

// Also called when the language changes, which can happen before the card has a scene, hence the
// check. It renews only the badges and leaves title and picture alone.
void QueltSceneCard::ShowBadges() {
  if (!Known()) return;
  const TPScene& scene = *node().Get<TPSceneDefiner>()->myScene;
  Approval::QueltApprovalCards::SceneInList(Frame(), scene);
  Approval::QueltApprovalCards::SceneVisibility(Frame(), &scene, Approval::QueltSceneVisibility::Owns(scene));
}

}  // namespace Quelt::UI
