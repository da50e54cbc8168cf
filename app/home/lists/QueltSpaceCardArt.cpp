/*
 * Fills a space's card with its picture, and shows details for a space by its title. A card
 * without a picture looks in each late frame whether one is known; if not, and once the card is
 * near the visible part, it queues a request. Load then fetches the picture through a temporary
 * child, and OnLoaded shows it and shares it through the space. Once it has a picture, the card
 * rests until its frame is resized or the preview changes.
 */
#include "app/home/lists/QueltSpaceCardArt.h"

#include "app/backend/client/ApiConnection.h"
#include "app/interface/cards/QueltLoadQueue.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/screen/QueltViewport.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

void QueltSpaceCardArt::OnEnable() {
  requested_ = filled_ = false;
  lastBox_ = {};
  // The lowest four bits of the id spread the first look over 0 to 0.15 seconds: id 37 gives 5,
  // thus 0.05.
  nextLook_ = Clock::RealTime() + (node().id() & 15) * 0.01;  // not all of them in one frame
  QueltTooltipTarget::Explain(this, "worlds.card.tip");
  Show(nullptr);
  Apply();
}

void QueltSpaceCardArt::Show(const Own<Sprite>& picture) {
  filled_ = bool(picture);
  // Forgets the size last fitted, or Fit would skip a new picture in a frame of the same size.
  lastBox_ = {};
  if (placeholder) placeholder->SetActive(!picture);
  if (!cover) return;
  cover->SetSprite(picture);
  cover->SetEnabled(bool(picture));
  Fit();
}

void QueltSpaceCardArt::Apply() {
  auto* identifier = node().Get<QueltSpaceIdentifier>();
  if (!identifier || !cover) return;
  const Own<QueltSpaceScene>& space = identifier->myScene;
  Own<Sprite> known = identifier->queltImage ? identifier->queltImage : space ? space->queltImage : nullptr;
  // Comes before the test of `requested_`, so a picture that another card has loaded for the same
  // space is shown even if this card's own request brought none.
  if (known) return Show(known);
  if (requested_ || !space || space->imageUrl.empty() || Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + 0.15;
  Box* self = node().Get<Box>();
  if (!ApiConnection::Instance.Get() || !QueltViewport::IsNear(self, node().Above<ScrollView>())) return;
  // Set only once the card is near. It stays set until the card is enabled again, so a failed load
  // isn't repeated in each frame.
  requested_ = true;
  QueltLoadQueue::Request(self, {this, &QueltSpaceCardArt::Load});
}

void QueltSpaceCardArt::Load(Action<> done) {
  // Kept so that OnDisable can report the end to the queue if the card goes away before the
  // picture comes.
  loading_ = done;
  auto& renderer = node().AddChild("QueltCardThumbnail").Add<SpriteRenderer>();
  loader_ = Ref<Node>(renderer.node());
  ApiConnection::Instance->getCachedImage(node().Get<QueltSpaceIdentifier>()->myScene->imageUrl,
                                          {this, [this, done] { OnLoaded(done); }}, &renderer);
}

void QueltSpaceCardArt::OnLoaded(Action<> done) {
  done();
  loading_ = Action<>();
  // The card was disabled while loading, and OnDisable has destroyed the child.
  if (!*loader_) return;
  Own<Sprite> picture = (*loader_)->Get<SpriteRenderer>()->sprite();
  Destroy(**loader_);
  loader_ = Ref<Node>();
  auto& space = node().Get<QueltSpaceIdentifier>()->myScene;
  // Other cards of this space, and QueltJoinPrompt, find the picture here without loading it; one
  // that is already there is kept.
  if (picture && space && !space->queltImage) space->queltImage = picture;
  Show(picture);
}

void QueltSpaceCardArt::OnLateFrame() {
  filled_ ? Fit() : Apply();
  auto* identifier = node().Get<QueltSpaceIdentifier>();
  QueltSpaceManager* manager = identifier ? identifier->myManager.Get() : nullptr;
  if (identifier) Creator::ShowChosen(node(), manager && manager->previewedSpace == identifier->myScene);
  if (!filled_ || !manager || !cover) return;  // looks whether it comes near
  // Both listeners have to be in place before Rest, as they are what wakes the card for a new fit
  // or a new mark.
  if (Box* frame = cover->node().parent()->Get<Box>()) frame->resized.Listen(this, &QueltSpaceCardArt::Wake);
  manager->PreviewChanged.Listen(this, &QueltSpaceCardArt::Wake);
  Rest();
}

void QueltSpaceCardArt::OnDisable() {
  QueltLoadQueue::Forget(node().Get<Box>());
  if (*loader_) Destroy(**loader_);
  loader_ = Ref<Node>();
  // Emptied as it is run, so that the queue isn't told twice from here.
  std::exchange(*loading_, {})();
}

void QueltSpaceCardArt::Fit() {
  Node* frame = cover ? cover->node().parent() : nullptr;
  if (!filled_ || !frame || frame->Get<Box>()->size() == lastBox_) return;
  // A width of 0 means that nothing was fitted; the size isn't noted then, and the next call tries
  // again.
  if (Vector2 size = QueltCoverFit::Fit(cover.Get()); size.x > 0) lastBox_ = size;
}

// ---- details

QueltSpaceScene* QueltSpaceDetail::Find(std::string_view name) {
  QueltSpaceManager* screen = QueltSpaceManager::instance.Get();
  if (!screen || name.empty()) return nullptr;
  for (const auto& space : screen->finalSpacesList) {
    if (space->IsCalled(name)) return space.Get();
  }
  return nullptr;
}

void QueltSpaceDetail::OnEnable() {
  QueltLoc::Changed().Listen(this, &QueltSpaceDetail::Wake);
  if (title) title->rewritten.Listen(this, &QueltSpaceDetail::Wake);
}

void QueltSpaceDetail::OnLateFrame() {
  // Rests first, so that a Wake raised by the work below isn't cancelled by it.
  Rest();
  if (!title) return;
  // The title is both the key and the result: the space is found by the words on show, possibly in
  // the previous language, and they are then replaced by its current title. If none is found, the
  // words stay, and platforms and download note are hidden.
  QueltSpaceScene* space = Find(title->text());
  if (space) title->SetText(space->Title());  // the language may have changed
  if (platforms) {
    platforms->SetText(space ? QueltSpaceCatalog::DescribePlatforms(space) : "");
    platforms->node().SetActive(space);
  }
  if (downloadNote) downloadNote->SetActive(space && space->isDlc);
}

}  // namespace Quelt::UI
