/*
 * Shows a random handful of the spaces playable on this device as cards that lead straight into a
 * space. The first enabling fetches the catalog; the answer is filtered, shuffled and cut to count
 * before pooled cards are filled. A failed fetch is repeated after a pause and also frees the next
 * enabling to ask again. A click on a card goes through a join prompt, and only its confirmation
 * switches the panels and starts the space.
 */
#include "app/home/lists/QueltSuggestedRail.h"

#include "app/home/lists/QueltJoinPrompt.h"
#include "app/home/lists/QueltSpaceCardArt.h"
#include "app/home/lists/RoomJoinPhoton.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltSkeleton.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "base/Log.h"
#include "base/Random.h"
#include "engine/scene/Waits.h"

namespace Quelt::UI {

void QueltSuggestedRail::OnEnable() {
  Shown = this;
  QueltLoc::Changed().Listen(this, &QueltSuggestedRail::Relabel);
  // Sets the flag and reads its old value in one step, so enabling again does not ask twice.
  // OnSpaces resets it after an error.
  if (!std::exchange(requested_, true)) Refresh();
}

void QueltSuggestedRail::OnDisable() {
  // Another shelf may have taken the place already, so only the own entry is cleared.
  if (Shown.Get() == this) Shown = nullptr;
  QueltLoc::Changed().Stop(this);
}

void QueltSuggestedRail::Refresh() {
  if (loading) loading->SetActive(true);
  if (header) header->SetActive(true);
  QueltSkeleton::Show(content.Get(), std::min(count, 5), QueltSkeleton::Shape::Rail);
  QueltSpaceCatalog::Instance().Fetch(false, {this, &QueltSuggestedRail::OnSpaces});
}

void QueltSuggestedRail::OnSpaces(const QueltSpaceCatalog::List& spaces, const std::string& error) {
  if (loading) loading->SetActive(false);
  QueltSkeleton::Hide(content.Get());
  requested_ = error.empty();  // else it asks again when it is shown next
  if (!requested_) {
    if (header) header->SetActive(false);
    // Only an active shelf tries again by itself; a hidden one asks when it is next enabled.
    if (ActiveAndEnabled()) Run(AskAgain());
    return Log::Warning("[QueltSuggestedRail] Could not load worlds: " + error);
  }
  QueltSpaceCatalog::List playable;
  for (const auto& space : spaces) {
    if (QueltSpaceCatalog::IsPlayableHere(space.Get())) playable.push_back(space);
  }
  // Shuffles from the back: with three spaces, the last place is drawn from all three, then the
  // middle one from the first two. The shuffle comes before the cut in Build, so every playable
  // space has a chance to be shown.
  for (size_t i = playable.size(); i > 1; --i)
    std::swap(playable[i - 1], playable[static_cast<size_t>(Random::Shared().Below(static_cast<int>(i)))]);
  Build(playable);
}

// Quietly, for newcomers who see nothing else on that page.
Routine QueltSuggestedRail::AskAgain() {
  constexpr float Pause = 10;  // seconds
  // Fetches without Refresh, so neither the loading sign nor the skeleton comes back. Another
  // failure leads here again through OnSpaces, which makes it a try after every pause while the
  // shelf stays active.
  co_await RealSeconds(Pause);
  QueltSpaceCatalog::Instance().Fetch(false, {this, &QueltSuggestedRail::OnSpaces});
}

void QueltSuggestedRail::Build(const QueltSpaceCatalog::List& spaces) {
  if (!content || !cardPrefab) return;
  QueltPool::ReleaseAll(content.Get());
  // A negative count becomes 0 before the conversion, which would otherwise turn it into a huge
  // number. A count of 12 with five playable spaces gives five cards.
  size_t shown = std::min(spaces.size(), static_cast<size_t>(std::max(count, 0)));
  if (header) header->SetActive(shown > 0);
  for (size_t i = 0; i < shown; ++i) {
    if (auto* card = QueltPool::Take(content.Get(), cardPrefab.Get())) Fill(*card, spaces[i]);
  }
}

void QueltSuggestedRail::Fill(QueltSpaceIdentifier& card, const Own<QueltSpaceScene>& space) {
  QueltSpaceManager* screen = QueltSpaceManager::instance.Get();
  // The screen enters itself in instance when it is created, which may not have happened yet. In
  // that case it is looked for from the topmost node down.
  if (!screen && node().parent()) {
    const Node* root = &node();
    while (root->parent()) root = root->parent();
    screen = root->Below<QueltSpaceManager>();
  }
  card.node().name = "World_" + space->queltSceneName;
  card.myManager = Ref<QueltSpaceManager>(screen);
  card.myScene = space;
  card.queltImage = space->queltImage;
  card.additionalDownloadKeys = space->AdditionalKeys;
  if (screen) card.videoImage = screen->videoImage;
  if (card.textName) card.textName->SetText(space->Title());
  if (card.deviceText) card.deviceText->SetText(QueltSpaceCatalog::DescribePlatforms(space.Get()));
  if (auto* art = card.node().Get<QueltSpaceCardArt>()) art->Apply();
  Button* button = card.node().Get<Button>();
  auto* join = card.node().Get<RoomJoinPhoton>();
  if (!button || !join) return;
  // A pooled card may still hold the listener for the space it showed before, and a click would
  // then open both prompts.
  button->clicked.Clear();
  button->clicked.Listen({this, [this, space, join = Ref<RoomJoinPhoton>(join)] {
                            // The card may be gone by the time the prompt is answered, so its join
                            // part is held as a Ref and checked first.
                            QueltJoinPrompt::Show(space, {this, [this, join] {
                                                            if (join) Enter(*join);
                                                          }});
                          }});
}

void QueltSuggestedRail::Enter(RoomJoinPhoton& join) {
  // A node shows only if all those above it are active, hence the whole chain up to the root is
  // switched on.
  for (Node* above = spacesPanel.Get(); above; above = above->parent()) above->SetActive(true);
  // Hiding the lobby runs the OnDisable of what lies in it, the shelf with its cards included, so
  // the part is checked again before it starts.
  Ref<RoomJoinPhoton> kept(join);
  if (lobbyPanel) lobbyPanel->SetActive(false);
  if (kept) kept->startQueltSpaceDirectly();
}

// Changes only the words; the choice of cards and their order stay, as no new fetch or shuffle
// takes place.
void QueltSuggestedRail::Relabel() {
  if (!content) return;
  for (auto* card : content->AllBelow<QueltSpaceIdentifier>()) {
    if (!card->myScene) continue;
    if (card->textName) card->textName->SetText(card->myScene->Title());
    if (card->deviceText) card->deviceText->SetText(QueltSpaceCatalog::DescribePlatforms(card->myScene.Get()));
  }
}

}  // namespace Quelt::UI
