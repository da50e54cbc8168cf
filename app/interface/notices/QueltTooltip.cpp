/*
 * Shows one bubble that explains a control, after a finger has held it or a pointer has rested on
 * it. QueltTooltipTarget finds the words and times the hold of a finger; QueltTooltipWatch does
 * the timing for a hovering pointer. Both hand text and box to the one QueltTooltipLayer, which
 * fades the bubble and picks its side. As they share it, a finger's tip first calls Yield, so that
 * the watch gives up its claim and doesn't hide what it no longer owns.
 */
#include "app/interface/notices/QueltTooltip.h"

#include <algorithm>
#include <cmath>

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltScreen.h"
#include "base/Only.h"
#include "engine/interface/controls/Control.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {

Only<QueltTooltipLayer> layer;
Only<QueltTooltipWatch> watch;

// A text with a gap for an argument can't be shown by itself, so tips found without arguments are
// passed over.
bool NeedsFilling(std::string_view key) { return QueltLoc::Get(key).find("{0}") != std::string::npos; }

// The explanation that belongs to a label's own key.
std::string TipOf(const LocalizedText& label, std::vector<std::string>* tried) {
  if (label.key.empty()) return "";
  // Notes each key once, also where no tip is found, so a caller can see which ones were looked
  // at.
  if (tried && std::find(tried->begin(), tried->end(), label.key) == tried->end()) tried->push_back(label.key);
  std::string tip = label.key + std::string(QueltTooltipTarget::TipSuffix);
  return QueltLoc::Exists(tip) && !NeedsFilling(tip) ? tip : "";
}

}  // namespace

// ---- what explains itself

QueltTooltipTarget* QueltTooltipTarget::Explain(Component* control, std::string_view tooltipKey) {
  if (!control) return nullptr;
  QueltTooltipTarget& target = control->node().Need<QueltTooltipTarget>();
  // What was set before stays: a second call with another key changes nothing.
  if (target.key.empty() && target.text.empty()) target.key = tooltipKey;
  return &target;
}

void QueltTooltipTarget::SetText(std::string_view value) {
  text = value;
  // Say prefers the key, so a key left here would hide the new text.
  key.clear();
}

void QueltTooltipTarget::SetKey(std::string_view value, QueltLoc::Arguments args) {
  key = value;
  arguments = std::move(args);
}

// Gives the key of the longer explanation if there is one, else the key as it came. A key that
// already ends in the suffix isn't given a second one.
std::string QueltTooltipTarget::Explained(std::string_view tooltipKey) {
  std::string tip = std::string(tooltipKey) + std::string(TipSuffix);
  return tooltipKey.empty() || tooltipKey.ends_with(TipSuffix) || !QueltLoc::Exists(tip) ? std::string(tooltipKey)
                                                                                         : tip;
}

std::string QueltTooltipTarget::TipKey() const {
  if (key.empty()) return TipKeyFor(node());
  std::string tip = Explained(key);
  // Falls back to the plain key if the explanation has a gap and there is nothing to fill it with.
  return arguments.empty() && NeedsFilling(tip) ? key : tip;
}

// Words set directly come first, then the key or what TipKeyFor finds. If that finds nothing and
// the control's own label is hidden, the tip says what the label would.
std::string QueltTooltipTarget::Say() const {
  if (key.empty() && !text.empty()) return text;
  const std::string tip = TipKey();
  if (tip.empty() && words && !words->node().active()) return QueltLoc::Get(words->key, words->arguments);
  return QueltLoc::Get(tip, key.empty() ? QueltLoc::Arguments() : arguments);
}

// Searches from near to far and takes the first tip: the node's own label, those below it, then
// its siblings. Empty if none has one.
std::string QueltTooltipTarget::TipKeyFor(const Node& control, std::vector<std::string>* tried) {
  if (auto* own = control.Get<LocalizedText>()) {
    if (std::string tip = TipOf(*own, tried); !tip.empty()) return tip;
  }
  Control* self = control.Get<Control>();
  for (LocalizedText* label : control.AllBelow<LocalizedText>()) {
    // Skips labels of a control nested in this one. A card with a button inside would otherwise be
    // explained by the button's tip. The node's own label has had its turn above.
    if (&label->node() == &control || (self && label->node().Above<Control>() != self)) continue;
    if (std::string tip = TipOf(*label, tried); !tip.empty()) return tip;
  }
  if (!control.parent()) return "";
  for (Node* beside : control.parent()->children()) {
    LocalizedText* label = beside == &control ? nullptr : beside->Get<LocalizedText>();
    if (std::string tip = label ? TipOf(*label, tried) : ""; !tip.empty()) return tip;
  }
  return "";
}

void QueltTooltipTarget::OnPointerDown(PointerEvent& event) {
  // A target without words starts no hold, so a long press there remains an ordinary one.
  if (event.id < 0 || Say().empty()) return;
  waiting_ = true;
  finger_ = event;
  countdown_ = holdDelay;
  Wake();
}

// Whoever has read what it does for a while only wanted to know that.
void QueltTooltipTarget::OnPointerUp(PointerEvent& event) {
  constexpr float Reads = 0.8f;  // seconds
  if (event.id < 0) return;
  // countdown_ runs on below 0 while the tip is in sight, so -0.8 means that it has been up for
  // 0.8 seconds. Letting go after 0.5 seconds still clicks, after 1 second it doesn't.
  if (visible_ && countdown_ < -Reads) event.clickable = nullptr;
  Release();
}

void QueltTooltipTarget::Release() {
  waiting_ = false;
  // Hides the bubble just if this target has shown it, as it may be explaining something else by
  // now.
  if (std::exchange(visible_, false)) QueltTooltipLayer::Hide();
}

void QueltTooltipTarget::OnFrame() {
  if (finger_ && finger_->dragging) Release();  // it does something else by now
  if (!waiting_ && !visible_) return Rest();
  countdown_ -= Clock::RealDelta();
  if (!waiting_ || countdown_ > 0) return;
  waiting_ = false;
  visible_ = true;
  // Before Show, so that the watch forgets its own tip and won't close this one when its target
  // changes.
  QueltTooltipWatch::Yield();
  QueltTooltipLayer::Show(Say(), node().Need<Box>());
}

// ---- the bubble

QueltTooltipLayer& QueltTooltipLayer::Ensure() {
  if (layer.Get()) return *layer.Get();
  Node& root = MakeOverlay("QueltTooltip", 30500).node();
  QueltTooltipLayer& made = root.Add<QueltTooltipLayer>();
  QueltTheme* theme = QueltThemes::Current();
  float radius = theme ? theme->metrics.radiusSmall : 6;
  Image& back = QueltUIFactory::Panel(root, "Bubble", ColorRole::SurfaceSunken, radius);
  back.box().SetPivot({0.5f, 0});
  QueltUIFactory::Row(back.node(), 0, {12, 12, 7, 8}, Align::MiddleCenter);
  back.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  // Left out of the layout, or the outline would take a place in the row beside the text.
  QueltUIFactory::Size(QueltUIFactory::Outline(back.node(), "Edge", ColorRole::Border, radius).node()).SetIgnored(true);
  Label& label = QueltUIFactory::Text(back.node(), "Label", TextRole::Caption, "", "", Align::MiddleCenter);
  label.node().Get<QueltThemedText>()->SetColor(ColorRole::TextPrimary);
  label.SetWrap(false).SetTags(false);
  if (theme && theme->typography.medium) label.SetFont(*theme->typography.medium);
  made.group_ = back.node().Add<Group>([](Group& group) {
    group.SetAlpha(0);
    // The bubble must not catch the pointer: it would take the hover from what it explains, and
    // CoversControl would hit the bubble itself.
    group.SetBlocksHits(false);
  });
  made.bubble_ = back.box();
  made.label_ = label;
  layer = made;
  return made;
}

void QueltTooltipLayer::Show(std::string_view text, Box& anchor) {
  // Empty text leaves a bubble that is already there as it is.
  if (text.empty()) return;
  QueltTooltipLayer& now = Ensure();
  now.label_->SetText(text);
  now.anchor_ = anchor;
  // The side is chosen once for each showing. After that the bubble follows its anchor without
  // jumping from side to side.
  now.side_.reset();
  now.showing_ = true;
  now.Wake();
}

void QueltTooltipLayer::Hide() {
  if (layer.Get()) layer.Get()->showing_ = false;
}

void QueltTooltipLayer::OnLateFrame() {
  // Must come before Place, which dereferences the anchor. The bubble then fades where it last
  // stood.
  if (!anchor_ || !anchor_->node().shown()) showing_ = false;  // what it explained is gone
  float step = Clock::RealDelta() / 0.09f;
  // Comes in 0.09 seconds and goes 1.6 times as fast, in about 0.056. At 0 the layer rests until
  // the next Show wakes it.
  fade_ = Clamp01(fade_ + (showing_ ? step : -1.6f * step));
  group_->SetAlpha(fade_);
  if (showing_)
    Place();
  else if (fade_ == 0)
    Rest();
}

void QueltTooltipLayer::Place() {
  auto corners = QueltScreen::ScreenCorners(*anchor_);
  Canvas& canvas = *node().Get<Canvas>();
  const float scale = canvas.Scale();
  // The text may have just changed, and everything below depends on the size it gives the bubble.
  Layout::Rebuild(bubble_->node());
  const Vector2 size = bubble_->size(), half = node().Get<Box>()->size() / 2;
  // From pixels to the canvas, counted from its middle.
  auto turn = [&](Vector3 pixel) { return Vector2{pixel.x, pixel.y} / scale - half; };
  constexpr float Edge = 8, Gap = 10;
  const Vector2 low = turn(corners[0]), high = turn(corners[2]), middle = (low + high) / 2;
  // How far the bubble's middle may stand from the canvas's. Not below 0, since clamp needs its
  // lower limit to be no greater than its upper one; a bubble that is too large is centred.
  const float wide = std::max(half.x - size.x / 2 - Edge, 0.0f), tall = std::max(half.y - size.y / 2 - Edge, 0.0f);
  // The middle of the bubble on that side, and whether there is room for it.
  auto at = [&](Side side) {
    const Vector2 wanted = side == Above    ? Vector2{middle.x, high.y + Gap + size.y / 2}
                           : side == Below  ? Vector2{middle.x, low.y - Gap - size.y / 2}
                           : side == Within ? Vector2{middle.x, high.y - Gap - size.y / 2}
                           : side == Right  ? Vector2{high.x + Gap + size.x / 2, middle.y}
                                            : Vector2{low.x - Gap - size.x / 2, middle.y};
    const Vector2 place{std::clamp(wanted.x, -wide, wide), std::clamp(wanted.y, -tall, tall)};
    const bool upright = side == Above || side == Below;
    // Fits if it needn't be pushed back towards the anchor; being pushed along the anchor's edge
    // is fine. With tall = 247, an anchor whose top is at 240 and a bubble 30 high, Above wants
    // 240 + 10 + 15 = 265 and doesn't fit.
    return std::pair{place, upright ? place.y == wanted.y : place.x == wanted.x};
  };
  // Around a large card, it would cover the title above it.
  constexpr float Large = 5;
  if (!side_ && high.y - low.y > Large * size.y && high.x - low.x > size.x) side_ = Within;
  if (!side_) {
    const Node* group = anchor_->node().parent();
    std::array<Side, 4> sides{Above, Below, Right, Left};
    // In a column the neighbours are above and below, so the sides are tried first.
    if (group && group->Get<ColumnLayout>()) sides = {Right, Left, Above, Below};
    // Among tiles, it covers the picture of its own one rather than the name of another.
    constexpr float Tile = 2.5f;
    const bool tile = high.y - low.y > Tile * size.y && high.x - low.x > size.x;
    // The first round wants a side that fits and covers no other control. The second takes Within
    // for a tile, else the first side that fits. If none does, side_ stays empty, Above is used as
    // far as the canvas allows, and the next frame tries again.
    for (const bool free : {true, false}) {
      if (!free && !side_ && tile) side_ = Within;
      for (Side side : sides) {
        const auto [place, fits] = at(side);
        if (side_ || !fits || (free && CoversControl((place + half) * scale, size * scale))) continue;
        side_ = side;
      }
    }
  }
  const Vector2 place = at(side_.value_or(Above)).first;
  // The pivot is at the bottom of the bubble, while place is its middle.
  bubble_->SetAnchoredPosition({place.x, place.y - size.y / 2});
}

// Whether somebody couldn't see another control for it, or what its own row is about. What holds the explained one is
// below it wherever it stands.
bool QueltTooltipLayer::CoversControl(Vector2 middle, Vector2 size) const {
  const Node* row = anchor_->node().parent();
  for (const Label* words : row && row->Get<RowLayout>() ? row->AllBelow<Label>(false) : std::vector<Label*>()) {
    // What lies inside the explained control may be covered.
    if (words->node().IsBelow(anchor_->node())) continue;
    const auto corners = QueltScreen::ScreenCorners(words->box());
    const Vector2 apart{std::abs((corners[0].x + corners[2].x) / 2 - middle.x),
                        std::abs((corners[0].y + corners[2].y) / 2 - middle.y)};
    // Two boxes overlap if their middles are closer than half the sum of their sizes, in both
    // directions.
    if (2 * apart.x < size.x + corners[2].x - corners[0].x && 2 * apart.y < size.y + corners[2].y - corners[0].y)
      return true;
  }
  constexpr int Steps = 6;
  // Probes seven points along the lower edge and seven along the upper one, from corner to corner,
  // rather than the whole area.
  for (int i = 0; i <= Steps; ++i) {
    for (float height : {-0.5f, 0.5f}) {
      const float along = static_cast<float>(i) / Steps - 0.5f;
      const Hit hit = Hits::First(middle + Vector2{along * size.x, height * size.y});
      const Control* control = hit ? hit.node->Above<Control>() : nullptr;
      if (control && !anchor_->node().IsBelow(control->node())) return true;
    }
  }
  return false;
}

// ---- the watch

void QueltTooltipWatch::Install() { watch = Scenes::Kept().Add("QueltTooltipWatch").Add<QueltTooltipWatch>(); }

// Clearing resting_ as well makes the watch wait its full time again before it shows a tip of its
// own.
void QueltTooltipWatch::Yield() {
  if (!watch.Get()) return;
  watch.Get()->resting_ = nullptr;
  watch.Get()->showing_ = false;
}

QueltTooltipTarget* QueltTooltipWatch::Under() {
  Vector2 at = QueltScreen::PointerPosition();
  if (!EventSystem::Current() || !QueltScreen::HasHoverPointer() || at.x < 0 || at.y < 0 ||
      at.x > static_cast<float>(QueltScreen::Width()) || at.y > static_cast<float>(QueltScreen::Height())) {
    return nullptr;
  }
  const Hit hit = Hits::First(at);
  // Climbs to the nearest target that is enabled, so an icon or label inside a button leads to the
  // button's tip.
  for (Node* node = hit.node.Get(); node; node = node->parent()) {
    auto* target = node->Get<QueltTooltipTarget>();
    if (target && target->ActiveAndEnabled()) return target;
  }
  return nullptr;
}

void QueltTooltipWatch::OnFrame() {
  QueltTooltipTarget* target = Under();
  const Vector2 at = QueltScreen::PointerPosition();
  if (!(resting_ == target)) {
    resting_ = Ref<QueltTooltipTarget>(target);
    waited_ = 0;
    // A press stays in force if the target changed under a pointer that hasn't moved. Otherwise a
    // tip would pop up over a page that the click has just opened.
    pressed_ = pressed_ && at == pressedAt_;  // the press filled the page anew
    if (std::exchange(showing_, false)) QueltTooltipLayer::Hide();
  }
  // A press closes the tip, so that it doesn't cover what opens.
  if (QueltScreen::PointerPressedThisFrame()) {
    pressed_ = true;
    pressedAt_ = at;
    if (std::exchange(showing_, false)) QueltTooltipLayer::Hide();
  }
  // The time is added last, so it counts just while a target is there and neither a tip nor a
  // press stands in the way. After a press on a target, no tip comes until the pointer has gone to
  // something else.
  if (!target || showing_ || pressed_ || (waited_ += Clock::RealDelta()) < Dwell) return;
  std::string text = target->Say();
  // showing_ stays false, so the target is asked again in the next frame and its tip appears once
  // it has words.
  if (text.empty()) return;
  QueltTooltipLayer::Show(text, target->node().Need<Box>());
  showing_ = true;
}

}  // namespace Quelt::UI
