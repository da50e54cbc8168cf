/*
 * Counts down the seconds of one level from its start time and duration against the room's clock,
 * so it keeps no count of its own that could drift. The number is worked out in each frame, but
 * sign and screen card are only touched when it differs from the one shown. While another level is
 * played it is -1, which hides both.
 */
#include "app/worlds/escape/TimerController.h"

#include "app/activity/scoring/QueltObjectivesClock.h"
#include "app/interface/kit/ClockText.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/space/nodes/ElementText.h"
#include "app/worlds/escape/LevelManager.h"

void TimerController::OnCreate() {
  Node& words = node().AddChild("Time");
  words.SetLocalRotation(Quaternion::Around(Up, 180));  // words are read from behind their node
  timerText_ = ElementText::Build(words);
  timerText_->SetSize(3.5f);  // tenths of a metre
  timerText_->SetColor(Color::Hex(0xFFE08A));
  timerText_->SetVisible(false);
  board_ = SignBoard::Behind(words);
  board_->Fit({.size = {1.15f, 0.5f}, .radius = 0.08f, .colour = Color::Hex(0x24365A)});
  board_->node().SetActive(false);
}

void TimerController::OnFrame() {
  const EscapeState& game = LevelManager::Instance->Game();
  int left = -1;
  if (game.Level() == level) {
    const int64_t end = game.since + EscapeRules::Duration(level);
    // Milliseconds become whole seconds, rounded down: 61999 left shows as 61. An overdue level
    // stays at 0, since -1 would hide the sign.
    left = static_cast<int>(std::max<int64_t>(end - Quelt::Creator::QueltObjectivesClock::Now(), 0) / 1000);
  }
  if (left == shown_) return;
  shown_ = left;
  timerText_->SetVisible(left >= 0);
  board_->node().SetActive(left >= 0);
  const std::string time = left >= 0 ? ClockText::TwoDigit(left) : "";
  timerText_->SetText(time);
  ShowOnScreen(time);
}

void TimerController::ShowOnScreen(const std::string& time) {
  using namespace Quelt::UI;
  using Quelt::Creator::CreatorUI;
  if (DeviceManager::IsHeadset()) return;  // signs are near enough there
  if (time.empty()) {
    // The reference is emptied as the card goes, so the next time to show builds a new one.
    if (card_) Destroy(std::exchange(card_, nullptr)->node());
    return;
  }
  if (!card_) {
    card_ = ScreenPlaces::Add(ScreenPlace::Scores, "TimeLeft");
    CreatorUI::Icon(card_->body(), "timer", 18, ColorRole::TextSecondary);
    CreatorUI::Words(card_->body(), "", TextRole::BodyStrong).SetWrap(false).SetEvenDigits(true);
  }
  card_->body().Child("Words")->Get<Label>()->SetText(time);
}
