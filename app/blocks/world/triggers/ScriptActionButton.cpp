/*
 * Gathers the key, the phone button and the controller into one fact: the frame of the last press.
 * `OnFrame` writes it and `PressedThisFrame` compares it with the present frame, so many scripts
 * can read it and none has to clear it, provided they look after `OnFrame` in the same frame. Each
 * `Acquire` needs its `Release`, since presses count only while there are listeners.
 */
#include "app/blocks/world/triggers/ScriptActionButton.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "engine/input/Keyboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace {
struct Presses {
  int listeners = 0;
  int64_t frame = -1;
  Ref<ScriptActionButton> button;
};
PerRun<Presses> presses;
}  // namespace

void ScriptActionButton::Acquire() {
  ++presses->listeners;
  // Made once, and left there when the count falls to 0.
  if (!presses->button) presses->button = Scenes::Kept().Add("[ScriptActionButton]").Add<ScriptActionButton>();
}

void ScriptActionButton::Release() { presses->listeners = std::max(0, presses->listeners - 1); }

bool ScriptActionButton::PressedThisFrame() { return presses->frame == Clock::Frame(); }

void ScriptActionButton::OnFrame() {
  // Taken in each frame, also when the key isn't free, or a tap made then would count later.
  bool tapped = std::exchange(phoneTapped_, false);
  bool free = !Quelt::Editing::EditTypingFocus::Active() && QueltInteractable::Showing() == 0 &&
              !QueltWorldClicks::Blocked() && !EditMode::IsOn();
  // Stands before the return below, so that the button also goes away with the last listener.
  Show(free);
  if (!free || presses->listeners == 0) return;
  if (tapped || Keyboard::WentDown(Key::E) ||
      QueltInput::ControllerPressed(QueltHand::Left, QueltControllerButton::Primary)) {
    presses->frame = Clock::Frame();
  }
}

void ScriptActionButton::Show(bool allowed) {
  bool wanted = allowed && presses->listeners > 0 && DeviceManager::IsMobile();
  if (wanted && !phoneButton_) Build();
  if (phoneButton_) phoneButton_->node().SetActive(wanted);
}

// Looks like the jump button, and stands above it.
void ScriptActionButton::Build() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  Node* controls = player ? player->node().Child("JoystickCanvas") : nullptr;
  Node* jump = controls ? controls->Find("Jump") : nullptr;
  // Without a jump button nothing is made, and `Show` tries again in the next frame in which it is
  // wanted.
  if (!jump) return;
  Node& copy = jump->CopyHidden(jump->parent());
  copy.name = "ScriptAction";
  // The copy brings the jump button's own control along; that goes before the new one is added.
  for (Button* old : copy.AllBelow<Button>()) DestroyNow(*old);
  phoneButton_ =
      copy.Add<Button>([this](Button& button) { button.clicked.Listen(this, [this] { phoneTapped_ = true; }); });
  Box &place = *copy.Get<Box>(), &below = *jump->Get<Box>();
  const Vector2 at = below.anchoredPosition() + Vector2{0, 1.25f * below.height()};
  Quelt::UI::ScreenPieces::Add(
      place, {.rank = Quelt::UI::ScreenRank::Keys, .spots = {{.corner = {1, 0}, .inwards = {-at.x, at.y}, .up = 480}}});
  if (Node* icon = copy.Find("Icon")) DestroyNow(*icon);
  Quelt::UI::QueltIconSprites::Make(copy, "Icon", "touch_app", 48, {1, 1, 1});
  Quelt::UI::QueltTooltipTarget::Explain(phoneButton_.Get(), "cobble.actionButton");
}
