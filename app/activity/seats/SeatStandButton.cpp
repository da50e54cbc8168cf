/*
 * Shows a button for standing up while somebody tries a seat in edit mode. Ensure makes the single
 * instance on the first call; from then on each frame compares what is wanted with shown_, which
 * runs from 0 to 1 and drives the fade, the rise and whether the canvas is on at all.
 */
#include "app/activity/seats/SeatStandButton.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/panels/CreatorUI.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr int ScreenOrder = 2530;
constexpr float Bottom = 176, Rises = 16, Seconds = 0.18f;
}  // namespace

void SeatStandButton::Ensure() {
  static PerRun<Ref<SeatStandButton>> only;
  if (!*only) *only = Scenes::Kept().Add("QueltSeatStand").Add<SeatStandButton>();
}

void SeatStandButton::OnCreate() {
  canvas_ = CreatorUI::Canvas("QueltSeatStandUI", ScreenOrder);
  Box& card = CreatorUI::Card(*canvas_, "Card", ColorRole::Surface, 18, 12, 8);
  card.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0});
  card.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  column_ = card;
  group_ = card.node().Add<Group>();
  Factory::Size(CreatorUI::Button(card, "seats.standUp", ButtonVariant::Primary, "directions_walk",
                                  Action<>(&QueltSitting::StandUp), ControlSize::Large),
                240, -1);
  CreatorUI::Hint(card, "seats.standUp.keys").SetWrap(false).SetAlign(AlignX::Center, AlignY::Middle);
}

void SeatStandButton::OnFrame() {
  // Relies on the order of the phases: from Rise on, the person is already getting up and the
  // button goes away.
  const bool wanted =
      QueltSitting::TryingInEdit() && QueltSitting::phase() < QueltSitting::Phase::Rise && EditMode::IsOn();
  const float step = Clock::RealDelta() / Seconds;
  shown_ = std::clamp(shown_ + (wanted ? step : -step), 0.0f, 1.0f);
  canvas_->SetEnabled(shown_ > 0);
  if (shown_ <= 0) return;
  group_->SetAlpha(shown_);
  // Follows what is wanted rather than the fade, so a button that is fading out takes no more
  // clicks.
  group_->SetInteractable(wanted);
  group_->SetBlocksHits(wanted);
  // Eases out: hidden it is at 160, half shown at 172 and fully shown at 176.
  column_->SetAnchoredPosition({0, Bottom - Rises * (1 - shown_) * (1 - shown_)});
}

}  // namespace Quelt::Creator
