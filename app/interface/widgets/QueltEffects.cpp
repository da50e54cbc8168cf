/*
 * Plays three short effects on widgets: a swell in size, a flash of colour over a widget and a
 * text that floats up. Each is started by a static call and moved on in OnFrame by real time. The
 * first two stay on their widget, start over when called again and rest with a time below 0; the
 * floating text destroys itself at the end.
 */
#include "app/interface/widgets/QueltEffects.h"

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {

// One slow frame counts as at most 0.05 s, so a hitch does not swallow a whole effect.
float Passed() { return std::min(Clock::RealDelta(), 0.05f); }

}  // namespace

// ---- pop

void QueltPop::On(Node& widget, float strength) {
  if (QueltMotion::Reduced()) return;
  auto& pop = widget.Need<QueltPop>();
  pop.time_ = 0;
  pop.strength_ = strength;
  widget.SetLocalScale(One * ScaleAt(0, strength));
  pop.Wake();
}

float QueltPop::ScaleAt(float seconds, float strength) {
  constexpr float Swell = 0.35f;  // of its time
  const float t = std::clamp(seconds / Seconds, 0.0f, 1.0f);
  // Starts a little small, overshoots, then settles. With strength 0.1 it runs from 0.94 to 1.1 at
  // 35% of the time, and then evenly back to 1.
  if (t < Swell) return 1 - 0.6f * strength + 1.6f * strength * t / Swell;
  return 1 + strength * (1 - t) / (1 - Swell);
}

void QueltPop::OnFrame() {
  if (time_ < 0) return Rest();
  time_ += Passed();
  const bool over = time_ >= Seconds;
  node().SetLocalScale(over ? One : One * ScaleAt(time_, strength_));
  if (over) time_ = -1;
}

void QueltPop::OnDisable() {
  // No frames come while it is off, so a pop cut short would leave the widget at the wrong size.
  if (time_ >= 0) node().SetLocalScale(One);
  time_ = -1;
}

// ---- flash

void QueltFlash::On(Node& widget, const Color& colour, float seconds) {
  auto& flash = widget.Need<QueltFlash>();
  // Made once and used for later flashes. It copies the plate's sprite, so the glow has the same
  // shape.
  if (!flash.glow_) {
    const Image* plate = widget.Get<Image>();
    Box& box = QueltUIFactory::Rect(widget, "Flash");
    box.Fill();
    QueltUIFactory::Size(box).SetIgnored(true);
    flash.glow_ = box.node().Add<Image>([&](Image& made) {
      made.pointerTarget = false;
      if (plate) made.SetSprite(plate->sprite()).SetMode(plate->mode()).SetMultiplier(plate->multiplier());
    });
  }
  flash.glow_->SetColor(colour);
  // Put last among the children, to be drawn over any added since.
  flash.glow_->node().SetIndex(static_cast<int>(widget.children().size()) - 1);
  flash.strength_ = colour.a;
  // The lower limit also keeps OnFrame from dividing by 0.
  flash.length_ = std::max(seconds, 0.05f);
  flash.time_ = 0;
  flash.Wake();
}

void QueltFlash::OnFrame() {
  if (time_ < 0 || !glow_) return Rest();
  time_ += Passed();
  const float t = std::min(time_ / length_, 1.0f);
  glow_->SetColor(glow_->color().WithAlpha(strength_ * (1 - t)));
  if (t >= 1) time_ = -1;
}

// ---- float up

void QueltFloatUp::Show(Node& parent, std::string_view text, const Color& colour, Vector2 position, float size) {
  if (text.empty()) return;
  Label& label = QueltUIFactory::Text(parent, "FloatUp", TextRole::BodyStrong, "", text, Align::MiddleCenter);
  // Switched off, so that the theme does not undo the size and colour set next.
  label.node().Get<QueltThemedText>()->SetEnabled(false);
  label.SetBold(true).SetSize(size).SetWrap(false).SetColor(colour);
  label.pointerTarget = false;
  QueltUIFactory::Size(label).SetIgnored(true);
  label.box().SetAnchors({0.5f, 0.5f}).SetSize({120, size + 6}).SetAnchoredPosition(position);
  label.node().Add<QueltFloatUp>([&](QueltFloatUp& made) {
    made.text_ = label;
    made.from_ = position;
    // With reduced motion the text stays where it is and only fades; otherwise a size of 20 rises
    // by 38.
    made.rise_ = QueltMotion::Reduced() ? 0 : 1.9f * size;
  });
}

void QueltFloatUp::OnFrame() {
  time_ += Passed();
  const float t = std::min(time_ / Seconds, 1.0f);
  // The root makes it quick at first: half the way is done after a quarter of the time. The text
  // stays opaque up to 0.6, is half faded at 0.8 and gone at 1.
  text_->box().SetAnchoredPosition(from_ + Vector2{0, std::sqrt(t) * rise_});
  text_->SetColor(text_->color().WithAlpha(t < 0.6f ? 1 : 1 - (t - 0.6f) / 0.4f));
  if (t >= 1) Destroy(node());
}

}  // namespace Quelt::UI
