/*
 * Moves a dividing line to the middle between the visible edges of its neighbours in a row, not
 * between their boxes. While enabled it hears of each layout, but measures again only when the
 * count of arranged layouts has changed or a short time has passed. Each look finds the nearest
 * part on either side, measures what is seen of it, and shifts the line by the rounded difference.
 * It also takes the line offstage before a filled button.
 */
#include "app/interface/kit/LineBetween.h"

#include "app/interface/kit/QueltPaper.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"

namespace Quelt::UI {

namespace {

// Starts the wrong way round, so that the first Add sets both ends. As long as from is greater
// than to, nothing has been seen.
struct Span {
  float from = std::numeric_limits<float>::max(), to = std::numeric_limits<float>::lowest();
  void Add(float left, float right) {
    from = std::min(from, left);
    to = std::max(to, right);
  }
};

Span WordsOf(const Label& label) {
  const Rect area = label.box().rect();
  // Text wider than its box is cut to the width of the box, so the spare room is never below zero.
  // In a box 100 wide, centred text that takes 60 leaves 40 and starts 20 in.
  const float taken = std::min(label.Preferred(area.width).x, area.width), spare = area.width - taken;
  const AlignX align = label.format().alignX;
  const float left = area.x + (align == AlignX::Left ? 0 : align == AlignX::Center ? spare / 2 : spare);
  return {left + label.margins().left, left + taken - label.margins().right};
}

bool IsSeen(const Graphic& graphic) { return graphic.enabled() && graphic.color().a * graphic.tint().a > 0.03f; }

// In units of its own box.
Span SeenOf(const Node& part, bool grounds) {
  const Rect area = part.Get<Box>()->rect();
  const Span all{area.x, area.right()};
  const bool isControl = part.Get<Control>() != nullptr;
  if (const auto* label = part.Get<Label>()) return label->text().empty() ? Span() : WordsOf(*label);
  if (const auto* graphic = part.Get<Graphic>(); graphic && IsSeen(*graphic)) return all;
  // The search stops here at a control whose ground counts, or at a part that doesn't line up
  // others. A graphic that can't be seen now adds nothing, while a part without a graphic counts
  // with its whole box.
  if ((isControl && grounds) || (!isControl && !part.Get<LineLayout>())) return part.Get<Graphic>() ? Span() : all;
  Span seen;
  for (const Node* inner : part.children()) {
    if (!inner->active() || !inner->Get<Box>()) continue;
    const Span one = SeenOf(*inner, grounds);
    // Turns the child's span into units of this box. A span from -20 to 20 in a child at 30 with
    // scale 0.5 becomes 20 to 40.
    const float at = inner->localPosition().x, scale = inner->localScale().x;
    if (one.from <= one.to) seen.Add(at + one.from * scale, at + one.to * scale);
  }
  return seen.from <= seen.to ? seen : all;
}

// Walks from the line in steps of -1 or 1 past whatever takes no room in the row: inactive parts,
// those without a box and those that the layout ignores. The line must have a parent, which Look
// checks first.
const Node* Beside(const Node& line, int step) {
  const auto& row = line.parent()->children();
  for (int at = line.index() + step; at >= 0 && at < static_cast<int>(row.size()); at += step) {
    const Node* part = row[static_cast<size_t>(at)];
    const auto* size = part->Get<LayoutSize>();
    if (part->active() && part->Get<Box>() && !(size && size->ignored())) return part;
  }
  return nullptr;
}

bool IsFilled(const Node& part) {
  const auto* ground = part.Get<Control>() ? part.Get<Graphic>() : nullptr;
  const QueltTheme* theme = QueltPaper::ThemeAt(part);
  return ground && theme && ground->color() == theme->Resolve(ColorRole::Accent);
}

}  // namespace

void LineBetween::OnEnable() { Loop::Now().layout.Listen(this, &LineBetween::Look); }
void LineBetween::OnDisable() { Loop::Now().layout.Stop(this); }

void LineBetween::Look() {
  constexpr double Every = 0.25;  // seconds: colours change without a new layout
  if (arranged_ == Layout::Arranged() && Clock::RealTime() < nextLook_) return;
  arranged_ = Layout::Arranged();
  nextLook_ = Clock::RealTime() + Every;
  const auto* size = node().Get<LayoutSize>();
  // Outside a row, or when the row ignores the line, the place of the line is left alone.
  if (node().parent() && node().parent()->Get<RowLayout>() && !(size && size->ignored())) Place(*node().Get<Box>());
}

void LineBetween::Place(Box& line) {
  constexpr float Widest = 40;  // of a margin: what is wider is free room
  const Node *before = Beside(node(), -1), *after = Beside(node(), 1);
  if (!before || !after) return;
  // Set at each look, so the line comes back when the button after it loses its accent colour.
  line.SetOffstage(IsFilled(*after));
  const auto edge = [&](const Node& part, bool right) {
    const Rect area = part.Get<Box>()->rect();
    const Span seen = SeenOf(part, countsGrounds);
    const float ground = right ? area.right() : area.x, words = right ? seen.to : seen.from;
    // Words that end 12 before the box give the edge, but with 60 between them the edge of the box
    // is taken. An empty span lies so far out that it also ends up at the box.
    return part.localPosition().x + (std::abs(ground - words) > Widest ? ground : words) * part.localScale().x;
  };
  const float middle = (edge(*before, true) + edge(*after, false)) / 2;
  // With edges at 80 and 110 the middle is 95. A line centred at 92.4 moves by 3 to 95.4, and the
  // next look rounds -0.4 to nothing, so the line comes to rest.
  const float by = std::round(middle - node().localPosition().x - line.rect().center().x);
  if (by != 0) line.SetAnchoredPosition(line.anchoredPosition() + Vector2{by, 0});
}

}  // namespace Quelt::UI
