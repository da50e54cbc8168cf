/*
 * Gives an element with sound a prompt to play or pause it. Keep is to be called again and again:
 * it adds or removes the component, updates its reach and wording, and pauses the sound when a
 * conversation has begun. OnStart makes the interactable, whose use leads to Toggle, as do the
 * element's own Listen buttons.
 */
#include "app/space/media/ListenPrompt.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/QueltUsable.h"
#include "app/space/nodes/ShownFile.h"

void ListenPrompt::Keep(RuntimeMadeObject& element, const ElementMedia& media, bool wanted) {
  auto* prompt = element.node().Get<ListenPrompt>();
  if (wanted && !prompt)
    element.node().Add<ListenPrompt>();
  else if (!wanted && prompt)
    DestroyNow(*prompt);
  else if (prompt && prompt->use_) {
    prompt->use_->distance = std::max(media.Props.reach, 1.0f);
    // heard_ starts at the present count, so conversations from before the prompt don't pause
    // anything.
    const bool talk = std::exchange(prompt->heard_, *Conversations) != *Conversations;
    if (talk && media.Running()) element.SetMediaPlaying(false);
    prompt->Say(media.Running() && !talk);
  }
}

void ListenPrompt::OnStart() {
  use_ = node().Add<QueltInteractable>([this](QueltInteractable& made) {
    made.height = 0.3f;
    made.target = node();
    made.targetArea = {
        this, [this](Bounds& area) { area = {node().position() - One * 0.1f, node().position() + One * 0.1f}; }};
    made.available = {this, [this](bool& may) {
                        may = !EditMode::IsOn() && QueltUsable::Allowed(node().Get<RuntimeMadeObject>()->objectApiID);
                      }};
    made.Interacted.Listen(this, [this] { Toggle(*node().Get<RuntimeMadeObject>()); });
  });
  // Matches saysPause_, which starts as false; Say changes the words only when that flips.
  use_->SetPrompt("look.clickPlay.play", "play_arrow");
}

void ListenPrompt::OnDestroy() {
  // The interactable is a component of its own on the same node and would outlive the prompt.
  if (use_) Destroy(*use_);
}

void ListenPrompt::Say(bool running) {
  if (std::exchange(saysPause_, running) == running) return;
  use_->SetPrompt(running ? "look.clickPlay.pause" : "look.clickPlay.play", running ? "pause" : "play_arrow");
}

void ListenPrompt::Toggle(RuntimeMadeObject& element) {
  const auto& media = *element.node().Get<QueltElementTraits>();
  const auto* file = element.node().Get<ShownFile>();
  // The notice is shown, but the request still goes out below.
  if (file && file->misses > 0 && !media.Ready())
    Quelt::UI::QueltToasts::ShowKey("sound.unavailable", Quelt::UI::ToastKind::Warning);
  element.SetMediaPlaying(!media.Running());
}
