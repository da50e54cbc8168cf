/*
 * Puts a count, a red number and a plain dot on a button, making each part when it is first
 * needed. Show keeps the last numbers in a component on the button and touches only what changed,
 * so it can be called again and again with the same values. The count widens the button, while the
 * red number and the dot sit on its upper right corner.
 */
#include "app/interface/widgets/QueltCounts.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/widgets/BarWord.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "engine/interface/canvas/Layout.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

// The sign and its number stand above the word of a button in a bar.
float LineBelow(const QueltButton& button) {
  // 0 unless the button has a label and stands in a bar; otherwise the height to keep free at the
  // bottom.
  const auto* ground = button.node().Get<QueltButtonGround>();
  return button.label && ground && ground->kind == QueltButtonGround::Kind::Bar ? button.label->box().height() : 0;
}

// Said(99, 99) gives "99", Said(120, 99) gives "99+".
std::string Said(int count, int most) { return count > most ? std::to_string(most) + "+" : std::to_string(count); }

}  // namespace

void QueltCounts::Show(QueltButton& button, int count, int waiting) {
  auto* counts = button.node().Get<QueltCounts>();
  if (!counts) {
    // A button that has nothing to show gets no component. Once it has one, zeros must go on, to
    // clear the old numbers.
    if (count <= 0 && waiting <= 0) return;
    counts = &button.node().Add<QueltCounts>();
  }
  // Both numbers start at 0, so a first call with count 0 and waiting 3 leaves the layout alone.
  if (std::exchange(counts->shownCount_, count) != count) {
    Layout::Update();  // a new button has its height only now
    const float below = LineBelow(button);
    if (!counts->count_) {
      Label& label = Factory::Text(button, "Count", TextRole::BodyStrong, "", "", Align::MiddleLeft);
      label.SetWrap(false);
      label.box()
          .SetAnchors({0, 0}, {1, 1})
          .SetOffsetMin({button.node().Get<Box>()->height() - 4, below})
          .SetOffsetMax({});
      counts->count_ = label;
    }
    // The icon keeps its place at the left.
    const float side = button.node().Get<Box>()->height();
    counts->count_->SetText(count > 0 ? Said(count, 99) : "");
    // The button is square without a number: 40 high, it is 40 wide, and with a number 12 wide it
    // becomes 40 + 12 + 8 = 60.
    Factory::Size(button, count > 0 ? side + counts->count_->Preferred().x + 8 : side);
    BarWord::Fit(button.node());  // its word may be wider than both
    for (Box* icon :
         {button.icon ? &button.icon->box() : nullptr, button.iconImage ? &button.iconImage->box() : nullptr}) {
      // A stretched icon would grow with the button, so it is tied to the square at the left; an
      // icon of fixed size is centred in that square. Both ways give the same result when done
      // again.
      if (icon && icon->anchorMin() != icon->anchorMax())
        icon->SetAnchors({0, 0}, {0, 1}).SetOffsetMin({0, below}).SetOffsetMax({side, 0});
      else if (icon)
        icon->SetAnchors({0, 0.5f}).SetAnchoredPosition({side / 2, below / 2});
    }
  }
  // Only a rising number wakes the frame, and it must be compared before the next line overwrites
  // the old one.
  if (waiting > counts->shownWaiting_) FaintFrame::Wake();
  if (std::exchange(counts->shownWaiting_, waiting) == waiting) return;
  if (!counts->waiting_) {
    constexpr float Size = 20;
    Image& dot = Factory::Rect(button, "Waiting").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    const QueltTheme* theme = QueltThemes::Current();
    dot.SetSprite(QueltSprites::Circle(64))
        .SetColor(theme ? theme->Resolve(ColorRole::Danger) : Color{0.9f, 0.3f, 0.3f, 1});
    dot.box().SetAnchors({1, 1}).SetAnchoredPosition({-6, -6}).SetSize({Size, Size});
    Label& label = Factory::Text(dot, "Count", TextRole::Caption, "", "", Align::MiddleCenter);
    label.node().Get<QueltThemedText>()->manageColor = false;
    label.SetWrap(false).SetColor({1, 1, 1, 1});
    Factory::Stretch(label.box());
    counts->waiting_ = label;
  }
  counts->waiting_->SetText(waiting > 0 ? Said(waiting, 9) : "");
  // The label's parent is the red circle, so both go together at 0.
  counts->waiting_->node().parent()->SetActive(waiting > 0);
}

Image& QueltCounts::Dot(QueltButton& button, ColorRole role) {
  Image& dot = Factory::Panel(button, "Dot", role, 0);
  dot.SetSprite(QueltSprites::Circle(8));
  dot.pointerTarget = false;
  dot.box().SetAnchors({1, 1}).SetPivot({1, 1}).SetAnchoredPosition({-7, -7}).SetSize({8, 8});
  // Keeps the dot out of the button's layout, so that it does not move the icon or the word.
  Factory::Size(dot).SetIgnored(true);
  return dot;
}

void QueltCounts::ShowDot(QueltButton& button, bool shown) {
  // Found by its name, so a dot made earlier through Dot is used again and keeps its colour.
  Node* dot = button.node().Child("Dot");
  if (!dot && shown) dot = &Dot(button, ColorRole::TextPrimary).node();
  if (!dot || dot->active() == shown) return;
  dot->SetActive(shown);
  if (shown) FaintFrame::Wake();
}

}  // namespace Quelt::UI
