/*
 * Draws a share between 0 and 1 as a rounded fill on a faint track. Values set at once and values
 * on the way of a tween both pass through Show, which remembers the last share and lays out the
 * fill only when it differs. A second strip behind the fill is made when first asked for, as a
 * mark or for callers that move it themselves.
 */
#include "app/interface/kit/ProgressBar.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltThemed.h"
#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

ProgressBar& ProgressBar::Add(Node& parent, std::string name, float share, ColorRole role) {
  constexpr float Strength = 0.28f;
  Image& track = QueltUIFactory::Panel(parent, std::move(name), ColorRole::TextMuted, Thick / 2);
  track.pointerTarget = false;
  auto& ground = *track.node().Get<QueltThemedImage>();
  ground.opacity = Strength;
  ground.Apply();
  QueltUIFactory::Size(track, -1, Thick, 1);
  Image& fill = QueltUIFactory::Panel(track, "Fill", role, Thick / 2);
  fill.pointerTarget = false;
  // The fill has to be known before Set draws it. As the remembered share starts at -1, even a
  // first share of 0 is drawn and hides the fill.
  return track.node().Add<ProgressBar>([&](ProgressBar& made) { made.fill_ = fill; }).Set(share);
}

ProgressBar& ProgressBar::Set(float share) {
  // A glide still under way would overwrite the new share with its next step.
  if (*gliding_) (*gliding_)->Stop();
  Show(Clamp01(share));
  return *this;
}

void ProgressBar::GlideTo(float share) {
  if (QueltMotion::Reduced()) return (void)Set(share);
  if (*gliding_) (*gliding_)->Stop();
  const auto show = [this](float now) { Show(now); };
  *gliding_ = Tween::Change(*this, share_, Clamp01(share), QueltMotion::Slow(), show).InRealTime();
}

// Both ends stay round: the least that is shown is a dot.
void ProgressBar::Show(float share) {
  if (std::exchange(share_, share) == share) return;
  Cover(*fill_, share);
}

void ProgressBar::Cover(Image& part, float share) const {
  // The offset shrinks as the share grows. On a track 200 wide, a share of 0.25 ends at 50 + 4.5,
  // a share near 0 is about 6 wide, and a share of 1 ends exactly at 200.
  part.box().SetAnchors({0, 0}, {share, 1}).SetOffsetMin({}).SetOffsetMax({Thick * (1 - share), 0});
  part.node().SetActive(share > 0);
}

// A dot would look like the knob of a slider.
ProgressBar& ProgressBar::MarkNext(float share) {
  constexpr float Thin = 2;
  Box& line = Behind();
  const float at = Clamp01(share);
  // Shifts the line by its place, so that it stays within the track: at 0 it covers 0 to 2, in the
  // middle 1 to either side, at 1 the last 2.
  line.SetAnchors({at, 0}, {at, 1}).SetOffsetMin({-Thin * at, 0}).SetOffsetMax({Thin * (1 - at), 0});
  return *this;
}

Box& ProgressBar::Band() {
  // No share is ever -1 after clamping, so the next Set lays out the fill again, even with the
  // value it had before.
  share_ = -1;
  fill_->node().SetActive(true);
  return fill_->box();
}

ProgressBar& ProgressBar::SetRole(ColorRole role) {
  auto& themed = *fill_->node().Get<QueltThemedImage>();
  if (themed.role != role) themed.SetRole(role);
  return *this;
}

ProgressBar& ProgressBar::SetColor(Color color) {
  SetRole(ColorRole::None);
  fill_->SetColor(color);
  return *this;
}

Box& ProgressBar::Behind() {
  if (!behind_) {
    behind_ = QueltUIFactory::Panel(node(), "Behind", fill_->node().Get<QueltThemedImage>()->role, Thick / 2);
    behind_->pointerTarget = false;
    // First among the children, so it lies under the fill.
    behind_->node().SetIndex(0);
  }
  return behind_->box();
}

}  // namespace Quelt::UI
