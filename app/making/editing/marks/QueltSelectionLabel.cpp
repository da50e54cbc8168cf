/*
 * Puts a plate with the name of what is selected at the top of the screen. Build makes the plate
 * and its words and must come first, since Show and Hide write straight into them. Show only
 * stores the words and the wish to be seen, while OnLateFrame decides each frame whether the plate
 * is active, how wide it is and where it stands between the bars.
 */
#include "app/making/editing/marks/QueltSelectionLabel.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/panels/ObjectPanel.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

QueltSelectionLabel& QueltSelectionLabel::Build(Node& screen) {
  QueltSelectionLabel& label = screen.Add<QueltSelectionLabel>();
  Image& plate = Factory::Panel(screen, "SelectionLabel", ColorRole::SurfaceRaised, 16);
  plate.pointerTarget = false;
  plate.box().SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetSize({100, 56});
  Factory::Size(Factory::Outline(plate, "Edge", ColorRole::BorderStrong, 16)).SetIgnored(true);
  Factory::Row(plate, 12, {18, 22, 14, 14}, Align::MiddleCenter);
  Image& marker = Factory::Panel(plate, "Marker", ColorRole::Accent, 3);
  marker.pointerTarget = false;
  Factory::Size(marker, 5, 26, 0, 0);
  const TextRole role = QueltPhoneSize::IsPhone() ? TextRole::Heading : TextRole::Subheading;
  Label& words = Factory::Text(plate, "Words", role, "", "", Align::MiddleLeft);
  words.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  words.node().Need<LayoutSize>().SetMinWidth(0);
  words.pointerTarget = false;
  // Notices keep off it. Among the bars, it would make way for itself.
  ScreenPieces::Add(plate.box(), {.rank = ScreenRank::Talk});
  label.plate_ = plate.box();
  label.words_ = words;
  // Only after plate_ is set, which Hide needs. The plate starts out inactive.
  label.Hide();
  return label;
}

void QueltSelectionLabel::Show(std::string_view name, size_t count) {
  const int others = static_cast<int>(count) - 1;
  std::string said(name);
  // With a count of 3, others is 2 and the plural form gets the name and that 2. A count of 0 or 1
  // leaves the bare name.
  if (others > 0) said = QueltLoc::Plural("edit.selection.named_count", others, {said, others});
  if (words_->text() != said) words_->SetText(said);
  wanted_ = true;
  alone_ = others <= 0;
}

void QueltSelectionLabel::Hide() {
  wanted_ = settled_ = false;
  plate_->node().SetActive(false);
}

// Between the bars, or below them where they leave no room for a name.
void QueltSelectionLabel::OnLateFrame() {
  constexpr float LeastRoom = 220, Below = 104;
  const bool said = alone_ && Quelt::Creator::ObjectPanel::IsOpen();
  // settled_ still holds the wish of the last late frame, so a new selection shows one frame late.
  // A panel that opens for it has by then had time to make the label needless.
  plate_->node().SetActive(wanted_ && settled_ && !said);
  settled_ = wanted_;  // the panel opens in the same frame
  if (!plate_->node().shown()) return;
  const float own = Layout::Preferred(*plate_, 0), middle = plate_->node().parent()->Get<Box>()->width() / 2;
  const auto [from, to] = ScreenPlaces::BetweenBars();
  const bool fits = to - from >= std::min(own, LeastRoom);
  // With an own width of 300 and a gap of 250 it fits and is cut to 250. With a gap of 180 it
  // doesn't, and goes below the bars, at most half the screen wide. The inner max keeps the upper
  // limit of the clamp from falling under the lower one.
  const float width = std::min(own, fits ? to - from : middle), half = width / 2,
              centre = fits ? std::clamp(middle, from + half, std::max(to - half, from + half)) : middle;
  const float top = !fits ? Below : DeviceManager::IsMobile() ? 8 : 28;  // in line with the bars
  // The anchor is the middle of the top edge, so the place is given as the distance from there.
  plate_->SetSize({width, plate_->height()}).SetAnchoredPosition({centre - middle, -top});
}
