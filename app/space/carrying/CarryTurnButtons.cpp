/*
 * Shows two round buttons on phones that turn what is carried by one step left or right. Ensure
 * adds the component once, OnCreate builds the buttons, and OnFrame fades them in and out with
 * what can be turned. Both a press and a long hold end in Turn, which notes the time that Repeat
 * measures from.
 */
#include "app/space/carrying/CarryTurnButtons.h"

#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/interface/widgets/HoldPress.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "base/Only.h"
#include "engine/scene/Clock.h"

using Quelt::Creator::CreatorUI, Quelt::UI::ColorRole, Quelt::UI::HoldPress, Quelt::UI::QueltUICue,
    Quelt::UI::QueltUISound;
using Factory = Quelt::UI::QueltUIFactory;

namespace {
Only<CarryTurnButtons> instance;
}

void CarryTurnButtons::Ensure() {
  if (DeviceManager::IsMobile() && !instance)
    CreatorUI::Canvas("QueltCarryTurnButtons", Order).node().Add<CarryTurnButtons>();
}

void CarryTurnButtons::OnCreate() {
  constexpr float Size = 124, Apart = 86, IconSize = 60;
  instance = this;
  group_ = node().Need<Group>();
  // Starts unseen and lets touches through until OnFrame finds something to turn.
  group_->SetAlpha(0);
  group_->SetBlocksHits(false);
  Box& row = Factory::Rect(node(), "Row");
  row.SetSize({320, 132});
  // Above what is said, and beside what lies open.
  Quelt::UI::ScreenPieces::Add(row, {.rank = Quelt::UI::ScreenRank::Keys,
                                     .spots = {{.corner = {0.5f, 0}, .inwards = {0, 150}, .aside = 300, .up = 300}}});
  for (const int steps : {-1, 1}) {
    Image& button = Factory::Panel(row, steps < 0 ? "TurnLeft" : "TurnRight", ColorRole::Surface, Size / 2);
    button.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetSize({Size, Size});
    // The centres lie 86 to either side, so with a size of 124 there is a gap of 48 between the
    // buttons.
    button.box().SetAnchoredPosition({static_cast<float>(steps) * Apart, 0});
    Factory::Stretch(Factory::Outline(button, "Edge", ColorRole::Accent, Size / 2, 2).box());
    Image& icon = CreatorUI::Icon(button, "undo", IconSize, ColorRole::TextPrimary);
    icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
    // One icon serves both ways, mirrored for the right.
    if (steps > 0) icon.node().SetLocalScale({-1, 1, 1});
    button.node().Add<HoldPress>([&](HoldPress& press) {
      press.down = {this, [this, steps, &press] {
                      Turn(steps);
                      press.node().SetLocalScale(One * 0.92f);
                    }};
      press.held = {this, [this, steps](double seconds) { Repeat(steps, seconds); }};
      press.up = {&press, [&press] { press.node().SetLocalScale(One); }};
    });
  }
}

void CarryTurnButtons::OnFrame() {
  constexpr float Fade = 6;  // a second
  const bool shown = DeviceManager::IsMobile() && QueltFlatGrab::Turnable() && !QueltWorldClicks::Blocked() &&
                     !Quelt::UI::QueltPopup::IsOpen();
  // A full fade takes a sixth of a second. Touches follow `shown` at once, so a button that is
  // fading out no longer takes them.
  const float step = Fade * Clock::RealDelta(), now = group_->alpha();
  group_->SetAlpha(shown ? std::min(now + step, 1.f) : std::max(now - step, 0.f));
  group_->SetBlocksHits(shown);
  group_->SetInteractable(shown);
}

void CarryTurnButtons::Turn(int steps) {
  turnedAt_ = Clock::RealTime();
  if (QueltFlatGrab* hands = QueltFlatGrab::Instance.Get()) hands->Turn(steps);
  QueltUISound::Play(QueltUICue::Click);
}

void CarryTurnButtons::Repeat(int steps, double seconds) {
  constexpr double HoldFor = 0.4, RepeatEvery = 0.12;  // seconds
  // The press itself has turned once. After 0.4 seconds of holding the next turn comes, then
  // another whenever more than 0.12 have passed since the last.
  if (seconds > HoldFor && Clock::RealTime() - turnedAt_ > RepeatEvery) Turn(steps);
}
