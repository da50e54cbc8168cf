/*
 * Builds one pop-up menu on an overlay canvas of its own and fills it anew at each opening. Open
 * gets the component through Ensure; Fill throws away the old boxes, lays a catcher over the
 * screen and puts the first card on it. Rows tell the menu about hovering and keys, and it opens,
 * trims and repaints cards in answer. cards_ and openers_ must stay in step: openers_[i] is the
 * row in card i that opened card i + 1. Places are counted in canvas units, so screen points are
 * divided by the canvas's scale first.
 */
#include "app/interface/widgets/QueltContextMenu.h"

#include <algorithm>

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltTabKey.h"
#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/Only.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::UI {

namespace {
Only<QueltContextMenu> openMenu;
using Factory = QueltUIFactory;
// Least gap between a card and the edges of the screen, in canvas units.
constexpr float Margin = 8;
}  // namespace

// ---- items

using Item = QueltContextMenu::Item;
Item Item::Keyed(std::string labelKey, std::string icon, Action<> go, bool danger) {
  return {.LabelKey = std::move(labelKey), .Icon = std::move(icon), .Go = std::move(go), .Danger = danger};
}
Item Item::Literal(std::string text, std::string icon, Action<> go, bool danger) {
  return {.Text = std::move(text), .Icon = std::move(icon), .Go = std::move(go), .Danger = danger};
}
Item Item::Sub(std::string labelKey, std::string icon, std::vector<Item> children) {
  return {.LabelKey = std::move(labelKey), .Icon = std::move(icon), .Children = std::move(children)};
}
Item Item::SubLiteral(std::string text, std::string icon, std::vector<Item> children) {
  return {.Text = std::move(text), .Icon = std::move(icon), .Children = std::move(children)};
}
Item Item::Line() { return {.Separator = true}; }
// Like WithHint, this changes a copy, so calls can be chained:
// Item::Keyed(...).Off().WithHint(...).
Item Item::Off(bool off) const {
  Item copy = *this;
  copy.Disabled = off;
  return copy;
}
Item Item::WithHint(std::string hint) const {
  Item copy = *this;
  copy.Hint = std::move(hint);
  return copy;
}

// ---- opening and closing

QueltContextMenu* QueltContextMenu::Ensure() {
  // Made at the first opening, and only once a theme is there; until then null is returned and
  // Open does nothing. The node stays switched off until Fill.
  if (!openMenu.Get() && QueltThemes::Current()) {
    Node& node = MakeOverlay("QueltContextMenu", 30500).node();
    QueltPhoneSize::On(*node.Get<Canvas>(), {0, QueltContextMenu::MaxRows * QueltContextMenu::RowHeight});
    openMenu = node.Add<QueltContextMenu>();
    node.SetActive(false);
    node.Add<QueltHoldsFocus>().escape = Action<>(&QueltContextMenu::Close);
  }
  return openMenu.Get();
}

// An empty list opens nothing, and leaves a menu that is already open as it was.
void QueltContextMenu::Open(Vector2 screenPoint, const std::vector<Item>& items) {
  QueltContextMenu* menu = items.empty() ? nullptr : Ensure();
  if (menu) menu->Fill(screenPoint, items);
}

bool QueltContextMenu::IsOpen() {
  return openMenu.Get() && !openMenu.Get()->cards_.empty() && openMenu.Get()->node().active();
}

// Destroys nothing: the catcher and its cards are only hidden with the node, and the next Fill
// removes them.
void QueltContextMenu::Close() {
  if (!openMenu.Get()) return;
  openMenu.Get()->node().SetActive(false);
  openMenu.Get()->cards_.clear();
  openMenu.Get()->openers_.clear();
}

void QueltContextMenu::Fill(Vector2 point, const std::vector<Item>& items) {
  node().SetActive(true);
  // Place and Clamp read the canvas's scale and the catcher's size, so the canvas is fitted before
  // anything is built or placed.
  node().Get<Canvas>()->Fit();
  // The cards are children of the catcher and go with it; the two lists are then emptied to match.
  if (catcher_) DestroyNow(catcher_->node());
  cards_.clear();
  openers_.clear();
  Box& catcher = Factory::Rect(node(), "Catcher");
  Factory::Stretch(catcher);
  // Invisible, but it fills the screen behind the cards, so a press beside them lands here and
  // closes the menu.
  catcher.node().Add<Image>([](Image& image) { image.SetColor({0, 0, 0, 0}); });
  catcher.node().Add<QueltBackdropDismiss>().dismissed.Listen(Action<>(&QueltContextMenu::Close));
  catcher_ = catcher;
  Place(Card(items, 0), point);
}

// ---- building

Box& QueltContextMenu::Card(const std::vector<Item>& items, int depth) {
  Box& card = Factory::Rect(catcher_->node(), "Card" + std::to_string(depth));
  // A pivot for measuring only; Place or Beside sets the real one once the size is known.
  card.SetAnchors({0, 0}).SetPivot({0, 1});
  Node& root = card.node();
  AddCardBack(root, ColorRole::SurfaceRaised, QueltThemes::Current()->metrics.radiusMedium, QueltLift::Menu);
  Factory::Column(root, 0, {6, 6, 6, 6});
  root.Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  Factory::Size(root).SetMinWidth(MenuWidth);

  // Lines do not count towards the limit: 11 rows and 3 lines stay a plain column, while 12 rows
  // get a scroller.
  auto rows = std::count_if(items.begin(), items.end(), [](const Item& item) { return !item.Separator; });
  Node& list = rows > MaxRows ? Scroller(root) : root;
  for (const Item& item : items) item.Separator ? Rule(list) : Row(list, item, depth);
  cards_.push_back(card);
  QueltMotion::FadeIn(&root.Need<Group>(), QueltMotion::Fast());
  // Laid out at once, because the width is checked on the next line and the callers place the card
  // by its size.
  Layout::Rebuild(root);
  if (card.width() > MaxWidth) {
    // The fitter has to let go of the width, or it would stretch the card to its longest word
    // again. The second rebuild lays the rows out within 340, where long words end in an ellipsis.
    root.Get<ContentFitter>()->SetWidth(ContentFitter::Free);
    card.SetSize(0, MaxWidth);
    Layout::Rebuild(root);
  }
  return card;
}

// Returns the node that rows are to be added to. The view is 11 * 36 = 396 high, and its content
// grows downwards from the top edge.
Node& QueltContextMenu::Scroller(Node& card) {
  Box& view = Factory::Rect(card, "View");
  Factory::Size(view.node(), -1, MaxRows * RowHeight, 1);
  view.node().Add<ClipBox>();
  Factory::DragCatcher(view.node());
  Box& content = Factory::Rect(view.node(), "Content");
  content.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetSizeDelta({0, 0}).SetAnchoredPosition({0, 0});
  Factory::Column(content.node(), 0);
  content.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  // The content takes its width from the view, so the view must report what the content wants, or
  // long words would not widen the card.
  view.node().Add<QueltContentWidth>([&](QueltContentWidth& width) { width.content = content; });
  view.node().Add<ScrollView>([&](ScrollView& list) {
    list.sensitivity = 36;
    list.SetContent(&content);
  });
  return content.node();
}

void QueltContextMenu::Rule(Node& list) {
  Box& rule = Factory::Rect(list, "Rule");
  Factory::Size(rule.node(), -1, 9, 1);
  Box& line = Factory::Rect(rule.node(), "Line");
  line.SetAnchors({0, 0.5f}, {1, 0.5f}).SetOffsetMin({8, -0.5f}).SetOffsetMax({-8, 0.5f});
  line.node()
      .Add<Image>([](Image& image) { image.pointerTarget = false; })
      .SetColor(QueltThemes::Current()->palette.border);
}

void QueltContextMenu::Row(Node& list, const Item& item, int depth) {
  const QueltTheme::Palette& palette = QueltThemes::Current()->palette;
  Image& plate = Factory::Panel(list, item.LabelKey.empty() ? "Row" : item.LabelKey, ColorRole::None,
                                QueltThemes::Current()->metrics.radiusSmall);
  plate.SetColor({0, 0, 0, 0});
  Node& row = plate.node();
  Factory::Size(row, -1, RowHeight, 1);
  Box& inner = Factory::Rect(row, "Inner");
  Factory::Stretch(inner);
  Factory::Row(inner.node(), 10, {10, 10, 0, 0});
  // The inner box is stretched over the plate and takes its size from it; this passes the width of
  // the words up to the card.
  row.Add<QueltContentWidth>([&](QueltContentWidth& width) { width.content = inner; });

  // Disabled goes before danger: a row that is both is muted, not red.
  Color words = item.Disabled ? palette.textMuted : item.Danger ? palette.danger : palette.textPrimary;
  Color marks = item.Disabled ? palette.textMuted : item.Danger ? palette.danger : palette.textSecondary;
  // An empty box of the icon's size keeps the words of all rows in one line.
  if (item.Icon.empty())
    Factory::Size(Factory::Rect(inner.node(), "Mark").node(), 18, 18);
  else
    QueltIconSprites::Make(inner.node(), "Mark", item.Icon, 18, marks);
  auto text = [&](std::string name, TextRole role, const Color& color, std::string_view key, std::string_view literal,
                  Align align) -> Label& {
    Label& label = Factory::Text(inner.node(), std::move(name), role, key, literal, align);
    // Otherwise the theme would set its own colour over the one chosen for a disabled or dangerous
    // row.
    label.node().Get<QueltThemedText>()->manageColor = false;
    label.SetTags(!key.empty()).SetWrap(false).SetColor(color);  // names that people gave are shown as they stand
    return label;
  };
  Label& word = text("Word", TextRole::BodySmall, words, item.LabelKey, item.Text, Align::MiddleLeft);
  word.SetOverflow(Overflow::Ellipsis);
  Factory::Size(word.node(), -1, -1, 1);
  if (!item.Hint.empty()) {
    Label& hint = text("Hint", TextRole::Caption, palette.textMuted, "", item.Hint, Align::MiddleRight)
                      .SetOverflow(Overflow::Ellipsis);
    // At most half of MaxWidth: a hint that wants 250 gets 170 and ends in an ellipsis.
    Factory::Size(hint, std::min(hint.Preferred().x, MaxWidth / 2));  // a long word makes room for it
  }
  if (item.HasChildren()) QueltIconSprites::Make(inner.node(), "More", "chevron_right", 16, marks);

  QueltMenuRow& look = row.Add<QueltMenuRow>([&](QueltMenuRow& made) {
    made.plate = plate;
    made.over = item.Danger ? palette.danger.WithAlpha(0.16f) : palette.accentSoft;
    made.menu = this;
    made.depth = depth;
    made.disabled = item.Disabled;
  });
  // A disabled row has neither button nor sub-menu, so FocusIn passes it over. It still has its
  // QueltMenuRow, so the pointer coming over it closes deeper cards.
  if (item.Disabled) return;
  Button& button = row.Add<Button>([&](Button& made) {
    made.target = plate;
    made.tinted = false;
  });
  if (item.HasChildren()) {
    // The children are copied, since the list given to Open may be gone by the time the row is
    // used.
    look.opens = {this, [this, box = Ref<Box>(plate.box()), children = item.Children, depth] {
                    OpenChild(*box, children, depth + 1);
                  }};
    // A finger's tap arrives here, as OnPointerEnter opens nothing for touch.
    button.clicked.Listen(look.opens);
  } else {
    button.clicked.Listen(this, [go = item.Go] {
      // Closing comes first: after go() it would also shut a menu that the action had just opened.
      Close();
      go();
    });
  }
}

// ---- places, counted from the catcher's lower left corner

void QueltContextMenu::Place(Box& card, Vector2 point) {
  float scale = node().Get<Canvas>()->Scale();
  Vector2 at = point / scale, room = catcher_->size();
  // The card hangs to the right of and below the point, and turns over where there is no room. At
  // x = 900 in a room 1000 wide, a card of 188 would reach 1088, past 992, so its pivot becomes 1
  // and it covers 712 to 900.
  card.SetPivot({at.x + card.width() > room.x - Margin ? 1.0f : 0.0f, at.y - card.height() < Margin ? 0.0f : 1.0f});
  card.SetAnchoredPosition(at);
  Clamp(card);
}

void QueltContextMenu::Clamp(Box& card) {
  Vector2 at = card.anchoredPosition(), room = catcher_->size();
  for (int axis : {0, 1}) {
    // The pivot tells how much of the card lies before its position. With pivot 1 at x = 150 and a
    // width of 188, low is -38, so the card moves by 46 and starts at 8. The low edge is looked at
    // first, so a card too big for the room runs over the high edge.
    float low = at[axis] - card.size()[axis] * card.pivot()[axis], high = low + card.size()[axis];
    if (low < Margin)
      at[axis] += Margin - low;
    else if (high > room[axis] - Margin)
      at[axis] -= high - (room[axis] - Margin);
  }
  card.SetAnchoredPosition(at);
}

void QueltContextMenu::Beside(Box& card, Box& row) {
  auto corners = row.Corners();
  float scale = node().Get<Canvas>()->Scale(), left = corners[1].x / scale, right = corners[2].x / scale;
  bool fits = right + 4 + card.width() <= catcher_->width() - Margin;
  // To the right of the row if it fits, else to its left, 4 away. The 6 upwards is the card's own
  // padding, which brings its first row level with the opener.
  card.SetPivot({fits ? 0.0f : 1.0f, 1}).SetAnchoredPosition({fits ? right + 4 : left - 4, corners[1].y / scale + 6});
  Clamp(card);
}

// ---- sub-menus

void QueltContextMenu::OpenChild(Box& row, const std::vector<Item>& children, int depth) {
  auto deep = static_cast<size_t>(depth);
  // Coming back to a row whose sub-menu is already open leaves it alone, rather than building it
  // again.
  if (cards_.size() > deep && openers_.size() >= deep && openers_[deep - 1] == &row) return;
  // Leaves at most depth cards and depth - 1 openers, so the new card gets index depth and its
  // opener index depth - 1.
  Trim(depth);
  Box& card = Card(children, depth);
  openers_.push_back(row);
  Beside(card, row);
  Repaint();
}

void QueltContextMenu::FocusIn(int depth) {
  auto* first = cards_.size() > static_cast<size_t>(depth) ? cards_.back()->node().Below<Button>() : nullptr;
  if (first) QueltTabKey::Focus(*first);
}

void QueltContextMenu::Trim(int depth) {
  // The first card stays, even for a depth of 0. With three cards open, Trim(2) removes the last
  // one and keeps one opener.
  auto keep = static_cast<size_t>(std::max(depth, 1));
  while (cards_.size() > keep) {
    if (cards_.back()) {
      // Hidden first, so that it is out of sight whenever Destroy takes effect. OnKeys gets here
      // from a row inside the very card that goes.
      cards_.back()->node().SetActive(false);
      Destroy(cards_.back()->node());
    }
    cards_.pop_back();
  }
  if (openers_.size() > static_cast<size_t>(std::max(depth - 1, 0)))
    openers_.resize(static_cast<size_t>(std::max(depth - 1, 0)));
  Repaint();
}

void QueltContextMenu::Repaint() {
  for (const auto& card : cards_) {
    if (!card) continue;
    for (QueltMenuRow* row : card->node().AllBelow<QueltMenuRow>()) row->Paint();
  }
}

void QueltMenuRow::Paint() {
  // A row stays lit while the sub-menu it opened is there, even with the pointer elsewhere.
  bool opener = menu && std::any_of(menu->openers_.begin(), menu->openers_.end(),
                                    [&](const auto& row) { return row == node().Get<Box>(); });
  if (plate) plate->SetColor(!disabled && (hovered_ || opener) ? over : rest);
}

void QueltMenuRow::OnPointerEnter(PointerEvent& event) {
  hovered_ = true;
  Paint();
  if (event.kind == PointerEvent::Touch) return;  // a finger may scroll: its tap decides
  if (opens)
    opens();
  else if (menu)
    menu->Trim(depth + 1);
}

void QueltMenuRow::OnPointerExit(PointerEvent&) {
  hovered_ = false;
  Paint();
}

void QueltMenuRow::OnKeys(bool& taken) {
  bool in = opens && (Keyboard::Struck(Key::Right) || Keyboard::WentDown(Key::Enter) || Keyboard::WentDown(Key::Space));
  bool out = !in && depth > 0 && Keyboard::Struck(Key::Left);
  if (!in && !out) return;
  // Taken, so that the same press does not also click the row's button or move the focus.
  for (Key key : {Key::Left, Key::Right, Key::Enter, Key::Space}) Keyboard::Take(key);
  taken = true;
  if (in) {
    opens();
    return menu->FocusIn(depth + 1);
  }
  // The focus goes back before trimming, because Trim(depth) drops this very entry of openers_.
  QueltTabKey::Focus(menu->openers_[static_cast<size_t>(depth - 1)]->node());
  menu->Trim(depth);
}

Sizes QueltContentWidth::Wants(int axis) {
  // Speaks for the width alone; the row's or view's height comes from its Size.
  if (axis != 0 || !content) return {};
  Sizes wants = Layout::Wants(*content, 0);
  return {wants.min, wants.preferred, -1};
}

}  // namespace Quelt::UI
