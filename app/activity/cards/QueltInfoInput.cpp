/*
 * Lets the player open the card of a thing whose own prompt does something else, by a key, a
 * controller button or a phone button. Once per late frame OnLateFrame handles a click on a badge,
 * then renews card_, from which the prompt's hint, the phone button and the key press all follow.
 * hinted_ remembers which prompt carries the hint, so that it can be taken back when the focus
 * moves on.
 */
#include "app/activity/cards/QueltInfoInput.h"

#include "app/activity/cards/InfoBadge.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/QueltInput.h"
#include "base/Only.h"
#include "engine/input/Cursor.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {
Only<QueltInfoInput> instance;
}

void QueltInfoInput::Boot() { instance = Scenes::Kept().Add("QueltInfoInput").Add<QueltInfoInput>(); }

// Tells the state of the last late frame, and false until Boot has made the instance.
bool QueltInfoInput::Aiming() { return instance && instance->card_; }

QueltInfo* QueltInfoInput::Aimed() const {
  const QueltInteractable* prompt = EditMode::IsOn() ? nullptr : QueltInteractable::Focused();
  QueltInfo* card = prompt ? prompt->Target().Above<QueltInfo>() : nullptr;
  return card && (*QueltInfo::answersOtherwise)(*card) && !card->DoneWith() && !card->WaitsForSearch() ? card : nullptr;
}

// While the mouse turns the view, the interface hears of no pointer: what is in the middle is clicked.
void QueltInfoInput::ClickBadge() {
  const Mouse* mouse = Mouse::Current();
  if (!DeviceManager::IsDesktop() || !Cursor::Locked() || !mouse || !mouse->WentDown() || QueltWorldClicks::Blocked())
    return;
  const Hit hit = Hits::First(Mouse::Pointer());
  if (auto* badge = hit ? hit.node->Above<InfoBadge>() : nullptr) badge->Use();
}

void QueltInfoInput::OnLateFrame() {
  ClickBadge();
  QueltInteractable* prompt = QueltInteractable::Focused();
  card_ = Aimed();
  // This has to come before hinted_ is replaced: when the focus passes from one prompt to another,
  // the first would otherwise keep its hint.
  if (hinted_ && (!card_ || hinted_ != prompt)) hinted_->SetHint("");
  hinted_ = card_ ? prompt : nullptr;
  const bool phone = DeviceManager::IsMobile(), headset = DeviceManager::IsHeadset();
  if (hinted_) hinted_->SetHint(headset ? "info.keys.headset" : phone ? "info.keys.touch" : "info.keys.keyboard");
  ShowButton(card_ && phone);
  // Under a popup the hint and the phone button stay as they are, and the press read below is
  // ignored.
  if (!card_ || UI::QueltPopup::IsOpen()) return;
  const bool asked = headset ? QueltInput::ControllerPressed(QueltHand::Either, QueltControllerButton::Secondary)
                             : Keyboard::WentDown("r", Key::R) && !Editing::EditTypingFocus::Active();
  if (asked) card_->Open();
}

void QueltInfoInput::ShowButton(bool shown) {
  // Made at first need, then switched on and off. The press reads card_ at that moment, so one
  // button serves whichever card is aimed at.
  if (shown && !button_) {
    button_ = UI::ScreenPlaces::Add(UI::ScreenPlace::Bottom, "LookCloser", 5);
    CreatorUI::Button(button_->body(), "info.prompt", ButtonVariant::Secondary, "info",
                      {this,
                       [this] {
                         if (card_) card_->Open();
                       }},
                      ControlSize::Large);
  }
  if (button_) button_->node().SetActive(shown);
  if (!shown) return;
  // One may stand between several things, with another one in the hand.
  constexpr size_t Most = 26;  // letters
  std::string title = card_->Title();
  // A title of 30 letters is cut at 25, and the ellipsis makes 26; one of exactly 26 stays whole.
  if (Text::Length(title) > Most) title = Text::Cut(title, Most - 1) + "…";
  Label* words = button_->body().Below<QueltButton>()->label.Get();
  UI::LocalizedText::Say(words, title.empty() ? "info.prompt" : "info.prompt.of", {title});
}

}  // namespace Quelt::Creator
