/*
 * Moves the edges of buttons, signs and scroll bars once their layout is known. Enabling a part
 * puts Look on the loop's beforeCanvases, where it waits until the part has a width and then calls
 * the derived class's Settle a single time. Buttons and signs ask Reaches which end of the row
 * they stand at and RoomAt how far they may spread, give up the blank margin there, and let
 * WidenGround draw the ground beyond the new edge. BarInMargin needs RoomAt alone, and RowsInLine
 * changes a column directly, without waiting.
 */
#include "app/interface/widgets/InLine.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Loop.h"

namespace Quelt::UI {

namespace {

// Edges less than half a unit apart count as the same, since layout works in fractions.
constexpr float Near = 0.5f;

// A spring, or a part that the layout ignores, counts as nothing standing there, so room is
// measured past it.
bool TakesPart(const Node& node) {
  const auto* size = node.Get<LayoutSize>();
  return node.active() && node.Get<Box>() && node.name != "Spring" && !(size && size->enabled() && size->ignored());
}

// As its parent sees it.
Rect AreaIn(const Rect& area, const Node& node) {
  // The area is relative to the node's own origin: an x of -20, at position 50 and scale 2,
  // becomes 10. Rotation is left out.
  const Vector3 at = node.localPosition(), scale = node.localScale();
  return {at.x + area.x * scale.x, at.y + area.y * scale.y, area.width * scale.x, area.height * scale.y};
}

// An image with an alpha of 0.03 or less counts as none, so a ground that was made clear does not
// pass for the edge of a card.
bool IsGround(const Node& node) {
  const auto* image = node.Get<Image>();
  return image && image->enabled() && image->color().a > 0.03f;
}

// Tabs: the one that is lit shows what the others are.
bool IsBesideChosen(const Node& node) {
  // The node itself is among these children, so this holds for the lit tab too.
  return std::ranges::any_of(node.parent()->children(), [](const Node* other) {
    const auto* button = other->active() ? other->Get<QueltButton>() : nullptr;
    return button && button->label && button->selected();
  });
}

}  // namespace

void InLine::OnEnable() {
  // Settling changes sizes and adds a ground, so a part that is switched off and on again
  // afterwards is left as it is.
  if (!settled_) Loop::Now().beforeCanvases.Listen(this, &InLine::Look);
}

void InLine::OnDisable() { Loop::Now().beforeCanvases.Stop(this); }

void InLine::Look() {
  // Settle measures positions, so the layout is brought up to date first. A part that still has no
  // width goes on listening and is looked at again next time.
  Layout::Update();
  const Box* box = node().Get<Box>();
  if (!box || box->width() < 1) return;
  settled_ = true;
  Loop::Now().beforeCanvases.Stop(this);
  Settle();
}

// Climbs from parent to parent, carrying the node's area into the coordinates of each, and keeps
// the smallest gap to what stands level with it. It stops at the first visible ground, whose edge
// counts too, or at the canvas. If nothing is near, the answer is 40.
float InLine::RoomAt(Side side) const {
  float room = 40;
  Rect own = node().Get<Box>()->rect();
  for (const Node* at = &node(); const Node* around = at->parent(); at = around) {
    const Box* box = around->Get<Box>();
    if (!box) break;
    own = AreaIn(own, *at);
    for (const Node* beside : around->children()) {
      if (beside == at || !TakesPart(*beside) || beside->Get<Scrollbar>()) continue;
      const Rect area = AreaIn(beside->Get<Box>()->rect(), *beside);
      if (area.width < 1 || area.y >= own.top() || area.top() <= own.y) continue;
      const float gap = side == Left ? own.x - area.right() : area.x - own.right();
      // What stands on the other side has a gap well below zero and is passed over. A gap of -0.3
      // still counts as touching, so the result can be slightly negative.
      if (gap >= -Near) room = std::min(room, gap);
    }
    if (IsGround(*around))
      return std::min(room, side == Left ? own.x - box->rect().x : box->rect().right() - own.right());
    if (around->Get<Canvas>()) break;
  }
  return room;
}

bool InLine::Reaches(Side side) const {
  const Node& row = *node().parent();
  const Rect own = AreaIn(node().Get<Box>()->rect(), node()), all = row.Get<Box>()->rect();
  const Padding& margin = row.Get<LineLayout>()->padding();
  // The parent must have a LineLayout, whose margin is taken off first: in a row that starts at 0
  // with a margin of 16, an x of 16.4 reaches the left edge and 17 does not.
  return std::abs(side == Left ? own.x - all.x - margin.left : all.right() - own.right() - margin.right) < Near;
}

void InLine::WidenGround(Side side, float out) const {
  QueltButton& button = *node().Get<QueltButton>();
  Image& ground = QueltUIFactory::Panel(node(), "Ground", ColorRole::None, 0);
  ground.node().SetIndex(0);
  ground.node().Get<QueltThemedImage>()->SetEnabled(false);
  // Otherwise the button's own layout would give the ground a place among its contents.
  QueltUIFactory::Size(ground).SetIgnored(true);
  if (button.background) {
    ground.SetSprite(button.background->sprite());
    button.background->SetColor({0, 0, 0, 0});
  }
  for (Box* part : {&ground.box(), button.outline ? &button.outline->box() : nullptr}) {
    // A negative inset pushes a side outwards: -8 on the left begins 8 before the button, while
    // the other sides stay on its edges.
    if (part) part->Fill(side == Left ? -out : 0, 0, side == Left ? 0 : -out, 0);
  }
  // The button must hold the new ground before Restyle, which would otherwise work on the old one
  // that was just made clear.
  button.background = ground;
  button.Restyle();
}

// ---- buttons

bool WordsInLine::IsOneOfSeveral() const {
  if (!node().parent()->Get<RowLayout>()) return false;
  const auto bare = [](const Node* other) {
    const auto* button = other->active() ? other->Get<QueltButton>() : nullptr;
    return button && button->label && (button->variant == ButtonVariant::Ghost || button->selected());
  };
  // A ghost button counts itself, so one more is enough. Links are not counted unless they are
  // selected.
  return std::ranges::count_if(node().parent()->children(), bare) > 1;
}

void WordsInLine::Settle() {
  constexpr float Least = 12, LeastRoom = 8, Air = 2;
  QueltButton& button = *node().Get<QueltButton>();
  // There nothing points, and it would be taken for a sentence.
  if (DeviceManager::IsMobile() && button.variant == ButtonVariant::Ghost) {
    // Beside a lit tab, or with a ground of another kind, the button is left alone. Otherwise it
    // keeps its ground, and nothing is moved.
    const auto* ground = node().Get<QueltButtonGround>();
    if (IsBesideChosen(node()) || (ground && ground->kind != QueltButtonGround::Kind::Grave)) return;
    button.keepsGround = true;
    return button.Restyle();
  }
  auto* inside = node().Get<RowLayout>();
  const auto* fitter = node().Get<ContentFitter>();
  const bool bare = button.variant == ButtonVariant::Ghost || button.variant == ButtonVariant::Link;
  const Node* row = node().parent();
  if (!bare || button.selected() || !inside || !fitter || (fitter->width() != ContentFitter::Preferred && !fillsRow) ||
      !row || !row->Get<LineLayout>() || IsOneOfSeveral())
    return;
  Padding padding = inside->padding();
  if (padding.left != padding.right || padding.left <= Least) return;  // somebody has seen to it
  const bool left = Reaches(Left);
  if (!fillsRow && left == Reaches(Right)) return;  // it has the row to itself, or stands in its middle
  const float room = RoomAt(left ? Left : Right);
  if (room < LeastRoom) return;
  // With a padding of 16 and a room of 10, the words move by the full 16 to the edge of the row,
  // but the ground reaches only 8 beyond it, which leaves 2 free.
  const float out = std::min(padding.left, room - Air);
  if (auto* size = node().Get<LayoutSize>(); size && size->width().min > padding.left)
    size->SetMinWidth(size->width().min - padding.left);  // or the words would stay in the middle of their old place
  (left ? padding.left : padding.right) = 0;
  inside->SetPadding(padding);

  WidenGround(left ? Left : Right, out);
}

bool SignInLine::IsBare() const {
  const QueltButton& button = *node().Get<QueltButton>();
  const bool bare = button.variant == ButtonVariant::Ghost || button.variant == ButtonVariant::Icon;
  return bare && !button.label && button.icon && !button.selected();
}

// Walks outwards from this sign to the outermost one. The result is null if a spring or anything
// but a bare sign comes in between, or if the run stops short of the row's edge. The spring is
// looked for before TakesPart, which would skip it.
const SignInLine* SignInLine::Last(Side side) const {
  const auto& row = node().parent()->children();
  const SignInLine* last = this;
  const int step = side == Left ? -1 : 1;
  for (int at = node().index() + step; at >= 0 && at < static_cast<int>(row.size()); at += step) {
    const Node& beside = *row[static_cast<size_t>(at)];
    if (beside.active() && beside.name == "Spring") return nullptr;
    if (!TakesPart(beside)) continue;
    last = beside.Get<SignInLine>();
    if (!last || !last->IsBare()) return nullptr;
  }
  return last->Reaches(side) ? last : nullptr;
}

void SignInLine::Settle() {
  constexpr float Drawn = 0.7f, Least = 8;  // of a sign's size, on the whole
  QueltButton& button = *node().Get<QueltButton>();
  const Node* row = node().parent();
  if (!IsBare() || !row || !row->Get<RowLayout>()) return;
  const bool spread = std::ranges::any_of(row->children(), [](const Node* part) {
    const auto* size = part->active() ? part->Get<LayoutSize>() : nullptr;
    return size && !size->ignored() && size->width().flexible > 0;
  });
  const SignInLine* last = Last(Left);
  const bool left = last;
  if (!spread || left == (Last(Right) != nullptr)) return;  // a bar of signs ends where their grounds do
  if (!left) last = Last(Right);
  const bool forFingers = Canvas::Of(node())->finger() > 0;
  // For fingers no width changes, so each sign goes on and moves its own drawing.
  if (last != this && !forFingers) return;  // they follow by themselves
  const float width = node().Get<Box>()->width();
  // A sign of size 20 in a button 40 wide counts as drawn 14 wide, which leaves 13 blank on either
  // side.
  const float out = std::round((width - Drawn * button.icon->format().size) / 2);
  const float room = last->RoomAt(left ? Left : Right);
  if (out < 1 || room < Least) return;
  // The room was measured from the outermost sign, so its ground alone is cut short.
  const float ground = last == this ? std::min(out, room - 1) : out;
  if (forFingers) {  // they need all of its width, which may change
    const float edge = left ? 0 : 1, middle = (width / 2 - out) * (left ? 1.0f : -1.0f);
    WidenGround(left ? Left : Right, ground);
    // Anchored to one edge, a part keeps its distance from it when the width changes. With the
    // numbers above, the middle lies 7 from the edge, and a ground 2 * (7 + 13) = 40 wide reaches
    // 13 beyond it.
    const auto place = [&](Box& part, float wide) {
      part.SetAnchors({edge, 0}, {edge, 1}).SetPivot({0.5f, 0.5f}).SetSizeDelta({wide, 0});
      part.SetAnchoredPosition({middle, 0});
    };
    place(button.background->box(), 2 * (width / 2 - out + ground));
    place(button.icon->box(), width);
    if (button.iconImage) button.iconImage->box().SetAnchors({edge, 0.5f}).SetAnchoredPosition({middle, 0});
    return;
  }
  // The button shrinks from 40 to 27, while the sign's box, stretched out by 13, stays 40 wide
  // with its middle 7 from the edge.
  QueltUIFactory::Size(node(), width - out);
  WidenGround(left ? Left : Right, ground);
  button.icon->box().Fill(left ? -out : 0, 0, left ? 0 : -out, 0);
  // One side of the box has moved and the other has not, so its middle shifts by half as much.
  if (button.iconImage) button.iconImage->box().SetAnchoredPosition({(left ? -out : out) / 2, 0});
}

// ---- lists

void RowsInLine(Node& column, float inset) {
  // The whole column starts `inset` further left, and headings get that much back. With 10, a row
  // begins at -10 and its sign at 0, level with the heading's words.
  auto& layout = *column.Get<ColumnLayout>();
  Padding padding = layout.padding();
  padding.left = -inset;
  layout.SetPadding(padding);
  for (Node* part : column.children()) {
    if (auto* heading = part->Get<Label>()) heading->SetMargins({inset, 0, 0, 0});
  }
}

void BarInMargin::Settle() {
  constexpr float Least = 13, Air = 1, Most = 18;
  auto* list = node().Get<ScrollView>();
  auto* clip = node().Get<ClipBox>();
  Scrollbar* bar = list ? list->verticalBar() : nullptr;
  const float room = RoomAt(Right);
  if (!bar || !clip || room < Least) return;
  const float out = std::min(Most, room - Air);
  // Negative padding opens the clip, or the bar would be cut off in the margin. The right side
  // gets 12 to 18, the left 2 to 18.
  clip->SetPadding({-std::clamp(RoomAt(Left) - Air, 2.0f, Most), 0, -out, 0});
  for (Node* part : {&bar->node(), node().Child("MoreBelow")}) {
    if (!part) continue;
    Box& box = *part->Get<Box>();
    box.SetAnchoredPosition({out, box.anchoredPosition().y});
  }
  // No gap is kept for the bar and the viewport runs to the right edge, so the content has the
  // full width.
  list->SetVerticalBar(bar, ScrollView::Bars::WhenNeeded, 0);
  list->viewport()->SetOffsetMax({0, list->viewport()->offsetMax().y});
}

}  // namespace Quelt::UI
