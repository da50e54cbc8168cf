/*
 * Opens the wheel of reactions and plays the chosen one on the local player's body. A choice
 * closes the wheel, is announced through ReactionPlayed, and then runs as a routine that sets the
 * animator's Status and puts it back to 0 once the body is on its feet again.
 */
#include "app/room/InteractionsManager.h"

#include "app/people/moving/PlayerMovement.h"
#include "app/room/MainSceneUI.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Waits.h"

void InteractionSaver::OnCreate() {
  // A second saver takes its whole node with it, not just itself.
  if (instance.Get()) return Destroy(node());
  instance = this;
}

InteractionsManager* InteractionsManager::Mine() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  InteractionsManager* own = player ? player->node().Below<InteractionsManager>() : nullptr;
  // Falls back to the shared instance while there is no local player, or none with a manager below
  // its node.
  return own ? own : instance.Get();
}

void InteractionsManager::OnCreate() {
  if (!instance.Get()) instance = this;
  auto* player = node().Above<PlayerNetworkSetup>();
  // Managers on other people's bodies are switched off; one with no player above it stays on.
  if (player && !player->mine) SetEnabled(false);
}

void InteractionsManager::OnStart() {
  if (!myAnim) myAnim = Ref<Animator>(node().Get<Animator>());
  MainSceneUI* screen = MainSceneUI::Instance.Get();
  if (!interactionUI && screen) interactionUI = screen->reactions;
}

void InteractionsManager::PlayReaction(int32_t number) {
  CloseWheel();
  if ((*PlayerMovement::Led)()) return;  // whoever sits would stand up through the chair
  ReactionPlayed.Get()(number);
  if (!myAnim) return;
  // Back to 0 before the pause, so that choosing the same reaction again is still a change, and a
  // Begin that is waiting for an earlier one sees a foreign Status and ends.
  myAnim->SetInt("Status", 0);
  Run(Begin(number));
}

// The end is told to the room: otherwise latecomers would see it begin.
Routine InteractionsManager::Begin(int32_t number) {
  co_await Seconds(Pause);
  PlayerMovement* player = PlayerMovement::Instance();
  if (player) player->canStopAnimation = false;
  if (!myAnim || (player && player->CurrentMoveSpeed > 0)) co_return;  // walking would end it at once
  myAnim->SetInt("Status", number);
  // Looks only after a frame has passed, as the animator may still report OnFeet in the frame that
  // sets Status.
  do {
    co_await NextFrame();
    if (!myAnim || myAnim->GetInt("Status") != number) co_return;
  } while (!myAnim->Playing("OnFeet"));
  myAnim->SetInt("Status", 0);
}

// ---- the wheel

void InteractionsManager::CloseWheel() {
  if (interactionUI) interactionUI->SetActive(false);
  isActive = false;
}

void InteractionsManager::setInverseActiveStatus() {
  if (!interactionUI) return;
  // Asks the node and not the flag, since clearInteractions() hides the wheel without touching
  // isActive.
  isActive = !interactionUI->active();
  // Its veil covers the rest of the screen, the map as well.
  if (const Node* screen = interactionUI->parent(); screen && isActive)
    interactionUI->SetIndex(static_cast<int>(screen->children().size()) - 1);
  interactionUI->SetActive(isActive);
}

void InteractionsManager::setInteractionManagerActive(bool active) {
  clearInteractions();
  isActive = active;
}

void InteractionsManager::clearInteractions() {
  if (interactionUI) interactionUI->SetActive(false);
}
