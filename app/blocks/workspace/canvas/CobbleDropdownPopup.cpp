/*
 * Shows a list of options beside a field and reports the index that is picked. Open closes
 * whatever list is showing, makes a new one on its own layer and lets Build add the rows, the
 * search and the hint before PutNear sizes the panel. `open` points to the one list there can be,
 * and the static methods work through it. Filtering only hides rows, so a row's index stays its
 * option's index from Open to Pick.
 */
#include "app/blocks/workspace/canvas/CobbleDropdownPopup.h"

#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/ListPopup.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"

using namespace Quelt::UI;
using Quelt::Creator::ListPopup;
using Factory = QueltUIFactory;
using T = CobbleTheme;

namespace {
constexpr float Between = 1.25f, MostHeight = 357.5f;
constexpr float Pad = ListPopup::Pad, Gap = ListPopup::Gap;
Only<CobbleDropdownPopup> open;

// From the top of one row to the next, the gap included; AddRow takes the gap off again for the
// row itself.
float RowStep(const Node& on) { return QueltFingerSize::Apart(on, 42.9f + Between); }
}  // namespace

bool CobbleDropdownPopup::IsOpenFor(const Object* owner) { return open && owner && open->owner_ == owner; }

void CobbleDropdownPopup::Close() {
  if (!open) return;
  // The node has to be fetched while `open` still points to the popup.
  Node& node = open->node();
  open = nullptr;
  DestroyNow(node);
}

void CobbleDropdownPopup::Open(Box& field, std::vector<std::string> options, int selected, const Color& accent,
                               const Object* owner, Action<int> onPick, std::string_view hint, size_t searchThreshold) {
  // Asked before Close, which would make the answer false. Opening again for the same owner thus
  // only closes the list.
  bool again = IsOpenFor(owner);
  Close();
  Canvas* canvas = Canvas::Of(field.node());
  if (again || (options.empty() && hint.empty()) || !canvas) return;
  Node& node = ListPopup::AddLayer(*canvas, "CobbleDropdownPopup");
  CobbleDropdownPopup& popup = node.Add<CobbleDropdownPopup>();
  popup.options_ = std::move(options);
  // A negative index means that nothing is chosen; otherwise it must be a valid index, as Build
  // looks up its row.
  popup.selected_ = popup.highlighted_ = selected;
  popup.accent_ = T::Mix(accent, {1, 1, 1}, 0.5f);  // the block's own is too dark to be read here
  popup.owner_ = owner;
  popup.onPick_ = std::move(onPick);
  open = &popup;
  // One option alone never gets a search, even with a threshold of 0 or 1.
  popup.Build(field, hint, popup.options_.size() >= std::max<size_t>(searchThreshold, 2));
}

void CobbleDropdownPopup::Build(Box& field, std::string_view hint, bool searches) {
  const Action<> close(&CobbleDropdownPopup::Close);
  Box& panel = ListPopup::AddPanel(node(), close);
  panel_ = panel;
  if (searches) {
    search_ = ListPopup::AddSearch(panel, "list.search");
    search_->changed.Listen(this, &CobbleDropdownPopup::Filter);
  }
  list_ = Factory::ScrollView(panel.node(), "List");
  list_->node().Get<Box>()->Fill(Pad, Pad, Pad, searches ? Pad + ListPopup::SearchHeight(node()) + Gap : Pad);
  Node& content = list_->content()->node();
  Factory::Column(content, Between);
  for (size_t i = 0; i < options_.size(); ++i) AddRow(content, i);
  if (!hint.empty()) {
    hint_ = panel.node().AddChild("Hint").Add<Label>();
    hint_->SetText(hint).SetSize(T::FontField).SetTags(false).SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
    hint_->SetColor(T::P().textSecondary);
    hint_->pointerTarget = false;
  }
  ListPopup::HoldFocus(node(), close, search_);
  PutNear(field, searches);
  // The panel has just got its size. The rows must be laid out before the list can scroll to the
  // chosen one.
  Layout::Update();
  Highlight(selected_);
  if (selected_ >= 0) list_->Show(rows_[static_cast<size_t>(selected_)].node->Need<Box>());
}

void CobbleDropdownPopup::AddRow(Node& list, size_t index) {
  Image& plate = Factory::Panel(list, "Item", ColorRole::Transparent, 7.5f);
  plate.node().Get<QueltThemedImage>()->SetEnabled(false);
  Factory::Size(plate.node(), -1, RowStep(node()) - Between, 1);
  bool chosen = static_cast<int>(index) == selected_;
  if (chosen) {
    Image& check = QueltIconSprites::Make(plate.node(), "Check", "check", 17.5f, accent_);
    check.box().SetAnchors({0, 0.5f}).SetPivot({0, 0.5f}).SetAnchoredPosition({7.5f, 0});
  }
  Label& label = plate.node().AddChild("Label").Add<Label>();
  label.SetText(options_[index]).SetSize(T::FontField).SetBold(chosen).SetTags(false).SetWrap(false);
  label.SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  label.SetColor(chosen ? accent_ : T::TextPrimary());
  label.pointerTarget = false;
  // The check ends at 7.5 + 17.5 = 25, which leaves 7.5 before the text. Rows without a check keep
  // the same margin, so the texts line up.
  label.box().Fill(32.5f, 0, 10, 0);
  plate.node().Add<DropdownRow>([&](DropdownRow& row) {
    row.popup = this;
    row.index = static_cast<int>(index);
  });
  rows_.push_back({plate.node(), plate, label});
}

void CobbleDropdownPopup::PutNear(Box& field, bool searches) {
  float widest = 0;
  for (const Row& row : rows_) widest = std::max(widest, row.label->Preferred().x);
  const Rect around = ListPopup::AreaOf(field, node().Need<Box>());
  const float least = hint_ ? 360.0f : 225.0f;
  // The 32.5 and 10 are the label's margins from AddRow. The list is at least as wide as its
  // field.
  float width = std::clamp(widest + 32.5f + 10 + 2 * Pad + 14, std::max(around.width, least), 525.0f);
  // Beyond this height the rows scroll. Hidden rows aren't considered, as this runs once, before
  // anything is typed.
  float rows = std::min(static_cast<float>(rows_.size()) * RowStep(node()), MostHeight);
  float height = rows + 2 * Pad + (searches ? ListPopup::SearchHeight(node()) + Gap : 0);
  if (hint_) {
    // The text has 2 * Pad on either side, hence the 4. `high` is the text and one Pad; the
    // offsets below run from 1.5 * Pad to high + Pad / 2, which leaves exactly the text's height.
    const float high = hint_->Preferred(width - 4 * Pad).y + Pad;
    hint_->box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0});
    hint_->box().SetOffsetMin({2 * Pad, 1.5f * Pad}).SetOffsetMax({-2 * Pad, high + Pad / 2});
    // The list's lower edge rises by what the panel grows, so the rows keep their room.
    list_->node().Get<Box>()->SetOffsetMin({Pad, Pad + high});
    height += high;
  }
  ListPopup::Place(*panel_, around, {width, height}, width);
}

void CobbleDropdownPopup::Pick(int index) {
  // Copied first, because Close destroys this popup and its members with it. The callback runs
  // last and may open another list.
  Action<int> pick = *onPick_;
  Close();
  pick(index);
}

void CobbleDropdownPopup::Highlight(int index) {
  // An index of -1 leaves no row highlighted.
  highlighted_ = index;
  for (size_t i = 0; i < rows_.size(); ++i)
    rows_[i].plate->SetColor(static_cast<int>(i) == index ? accent_.WithAlpha(0.14f) : accent_.WithAlpha(0));
}

void CobbleDropdownPopup::Filter(const std::string& typed) {
  int first = -1;
  std::string wanted = Text::Folded(typed);
  for (size_t i = 0; i < rows_.size(); ++i) {
    bool shown = wanted.empty() || Text::Folded(options_[i]).find(wanted) != std::string::npos;
    rows_[i].node->SetActive(shown);
    if (shown && first < 0) first = static_cast<int>(i);
  }
  // Enter then picks the first match. With no match this is -1, and Enter does nothing.
  Highlight(first);
  list_->SetPosition({0, 1});
}

void CobbleDropdownPopup::Step(int direction) {
  auto count = static_cast<int>(rows_.size());
  // With nothing highlighted, down starts from -1 and reaches row 0, while up starts from 0 and
  // wraps to the last row.
  int start = std::max(highlighted_, direction > 0 && highlighted_ < 0 ? -1 : 0);
  for (int i = 1; i <= count; ++i) {
    // The second modulo keeps the index from going negative: of 5 rows, one up from 0 gives (-1 +
    // 5) % 5 = 4. Without rows the loop doesn't run, so nothing is divided by 0.
    int at = ((start + direction * i) % count + count) % count;
    const Row& row = rows_[static_cast<size_t>(at)];
    if (!row.node->active()) continue;
    Highlight(at);
    return list_->Show(row.node->Need<Box>());
  }
}

void CobbleDropdownPopup::OnFrame() {
  if (Keyboard::Struck(Key::Down)) return Step(1);
  if (Keyboard::Struck(Key::Up)) return Step(-1);
  // Has to stay the last step, since Pick destroys this popup.
  if ((Keyboard::WentDown(Key::Enter) || Keyboard::WentDown(Key::PadEnter)) && highlighted_ >= 0) Pick(highlighted_);
}
