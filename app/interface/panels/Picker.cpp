/*
 * Shows a searchable list over the canvas, of which one is open at a time, and hands the picked id
 * to the caller. Begin builds the panel, has Filter turn the groups into the flat list `shown_`,
 * then places the panel and highlights where to start. Rows are built from `shown_` in batches by
 * More, so an index may be valid in `shown_` while its node isn't there yet. Pointer and keys both
 * meet in Highlight and Pick, which take such an index, or `Last` for the row below the list.
 */
#include "app/interface/panels/Picker.h"

#include "app/interface/kit/QueltCardBack.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/panels/ListPopup.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/widgets/lists/QueltLazyList.h"
#include "base/Only.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace Quelt::Creator {

namespace {
constexpr float Pad = ListPopup::Pad, Margin = ListPopup::Margin, Gap = ListPopup::Gap, Between = 2;
constexpr float Width = 480, Title = 34, MostHeight = 520, Thumb = 44, RowPad = 8;
constexpr float Beyond = 20;           // the chosen row stands clear of where the list fades
constexpr size_t AtOnce = 24;          // rows that are built together
constexpr double BeforePlaying = 0.2;  // seconds: who only passes by hears nothing
// Set in Begin and emptied in Close; the static functions reach the picker through it.
Only<Picker> open;

// The gap counts towards the distance between rows and is taken off again: where Apart leaves 46
// as it is, a low row is 44 high.
float RowHeight(const Node& on, bool tall) {
  return UI::QueltFingerSize::Apart(on, (tall ? 60 : 44) + Between) - Between;
}
}  // namespace

// Sits on each plate and passes the pointer on to the picker.
class PickerRow final : public Component, public EnterHandler, public ClickHandler {
 public:
  Ref<Picker> picker;
  // A place in `shown_`, titles included, or `Last`. Filter clears rows and `shown_` together, so
  // it can't point into a newer list.
  size_t index = 0;
  void OnPointerEnter(PointerEvent&) override { picker->Highlight(index); }
  void OnPointerClick(PointerEvent&) override { picker->Pick(index); }
};

bool Picker::IsOpen() { return bool(open); }

// CreatorUI::InUse asks this, so a page with such a field isn't built anew while somebody is still
// choosing for it.
bool Picker::ServesFieldIn(const Node& page) {
  const Node *chosenFor = open ? open->field_.Get() : nullptr, *waits = awaiting->Get();
  return (chosenFor && chosenFor->IsBelow(page)) || (waits && waits->IsBelow(page));
}

void Picker::Close() {
  if (!open) return;
  Node& node = open->node();
  // Emptied before the node goes, so that the `mark` called from OnDestroy already finds no picker
  // open.
  open = nullptr;
  DestroyNow(node);
}

void Picker::Open(Box& field, Setup setup) {
  Canvas* canvas = Canvas::Of(field.node());
  if (!canvas) return;
  Begin(field.node(), ListPopup::AreaOf(field, canvas->Root().node().Need<Box>()), std::move(setup));
}

void Picker::OpenAt(Node& on, Vector2 pixel, Setup setup) {
  Canvas* canvas = Canvas::Of(on);
  if (!canvas) return;
  // From pixels to units of the canvas: at a scale of 2, pixel (300, 200) becomes (150, 100). The
  // area there has no size.
  const Vector2 at = pixel / canvas->Root().Scale();
  Begin(on, {at.x, at.y, 0, 0}, std::move(setup));
}

// The order matters: Build makes the list that Filter fills, Place measures what Filter has shown,
// and scrolling to a row needs a finished layout.
void Picker::Begin(Node& on, Rect around, Setup setup) {
  Close();
  Canvas* canvas = Canvas::Of(on);
  if (!canvas) return;
  Node& node = ListPopup::AddLayer(*canvas, "Picker");
  Picker& picker = node.Add<Picker>();
  picker.setup_ = std::move(setup);
  picker.field_ = on;
  open = &picker;
  picker.Build();
  picker.Filter("");
  picker.Place(around);
  Layout::Update();
  // `begin` goes before `chosen`. If the id isn't in the list, Find gives SIZE_MAX and nothing is
  // highlighted.
  const size_t first = picker.Find(picker.setup_->begin.empty() ? picker.setup_->chosen : picker.setup_->begin);
  // The row may lie beyond the first batch. For index 60 in a long list, the built rows grow from
  // 24 to 48 to 72 before it can be shown.
  if (first < picker.shown_.size()) {
    while (picker.built_ <= first) picker.More();
    Layout::Update();
    picker.Highlight(first);
    picker.list_->Show(picker.shown_[first].node->Need<Box>(), Beyond);
  }
}

size_t Picker::Find(std::string_view id) const {
  // Titles have row -1 and must be passed over before RowOf, which would use that as an index.
  const auto found =
      std::ranges::find_if(shown_, [&](const Shown& one) { return one.row >= 0 && RowOf(one).id == id; });
  return found == shown_.end() ? SIZE_MAX : static_cast<size_t>(found - shown_.begin());
}

void Picker::Build() {
  const Action<> close(&Picker::Close);
  Box& panel = ListPopup::AddPanel(node(), close);
  panel_ = panel;
  search_ = ListPopup::AddSearch(panel, setup_->searchKey);
  search_->changed.Listen(this, &Picker::Filter);
  list_ = Factory::ScrollView(panel.node(), "List");
  // Room kept free for the row that AddLast puts there; both must reckon with the same height.
  const float below = setup_->last ? RowHeight(node(), false) + Gap : 0;
  const float search = ListPopup::SearchHeight(node());
  list_->node().Get<Box>()->Fill(Pad, Pad + below, Pad, Pad + search + Gap);
  Factory::Column(list_->content()->node(), Between);
  QueltLazyList::Drive(list_.Get(), {this, &Picker::More});
  empty_ = CreatorUI::Hint(panel.node(), "browse.nothingFound").node();
  empty_->Need<Box>().Fill(2 * Pad, Pad + below, 2 * Pad, 2 * Pad + search + Gap);
  if (setup_->last) AddLast();
  ListPopup::HoldFocus(node(), close, search_);
}

// This row hangs on the panel and not in the list's content, so Filter neither clears it nor
// searches it.
void Picker::AddLast() {
  Box& foot = Factory::Rect(panel_->node(), "Last");
  const float top = Pad + RowHeight(node(), false);
  foot.SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({Pad, Pad}).SetOffsetMax({-Pad, top});
  Factory::Column(foot.node(), 0);
  last_ = Plate(foot.node(), *setup_->last, Last);
}

void Picker::Update(std::vector<Group> groups) {
  if (!open) return;
  // The id is copied, since both the groups and the index are replaced below. Only the id can find
  // the same row again.
  const std::string id =
      open->highlighted_ < open->shown_.size() ? open->RowOf(open->shown_[open->highlighted_]).id : "";
  open->setup_->groups = std::move(groups);
  // Has to change before Filter, which says that nothing was found only when no more is on its
  // way.
  open->setup_->loading = false;
  open->Filter(open->typed_);
  // A row beyond the first batch isn't highlighted again, as it has no plate yet.
  if (const size_t again = id.empty() ? SIZE_MAX : open->Find(id); again < open->built_) open->Highlight(again);
}

void Picker::Filter(const std::string& typed) {
  typed_ = typed;
  CreatorUI::Clear(list_->content()->node());
  shown_.clear();
  built_ = 0;
  highlighted_ = SIZE_MAX;
  const std::string wanted = Text::Folded(Text::Trim(typed));
  // Whoever types "number" wants what has that name, and not what has any number of answers.
  for (const bool byName : {true, false}) {
    // The first pass takes rows found by name, the second those found only by their line or other
    // words. With nothing typed, every name matches and the first pass takes all.
    for (size_t group = 0; group < setup_->groups.size(); ++group) {
      const Group& one = setup_->groups[group];
      bool titled = one.titleKey.empty();
      for (size_t row = 0; row < one.rows.size(); ++row) {
        const Row& it = one.rows[row];
        const bool named = Text::Folded(it.name).find(wanted) != std::string::npos;
        const bool found = named || Text::Folded(it.line + " " + it.find).find(wanted) != std::string::npos;
        if (!found || named != byName) continue;
        // A title goes in just before the first row found, so groups without any stay away. A
        // group with rows in both passes has its title above each part.
        if (!std::exchange(titled, true)) shown_.push_back({.group = group});
        shown_.push_back({.group = group, .row = static_cast<int>(row)});
      }
    }
  }
  More();
  empty_->SetActive(shown_.empty() && !setup_->loading);
  list_->SetPosition({0, 1});
  // Highlights the first match, so that Enter picks it right after typing.
  if (!wanted.empty() && !shown_.empty()) Step(1);
}

void Picker::More() {
  // With 60 entries, the calls build up to 24, 48 and 60; then `hasMore` turns false.
  const size_t end = std::min(shown_.size(), built_ + AtOnce);
  for (; built_ < end; ++built_) Add(shown_[built_]);
  auto* lazy = list_->node().Get<QueltLazyList>();
  if (!lazy) return;
  lazy->hasMore = built_ < shown_.size();
}

void Picker::Add(Shown& shown) {
  Node& list = list_->content()->node();
  if (shown.row < 0) {
    Label& title = CreatorUI::Overline(list, setup_->groups[shown.group].titleKey);
    title.SetAlign(AlignX::Left, AlignY::Bottom).SetMargins({.left = RowPad});
    Factory::Size(title.node(), -1, Title, 1);
    shown.node = title.node();
    return;
  }
  // The index is reckoned from the address, so `shown` must be an element of `shown_` and not a
  // copy.
  Image& plate = Plate(list, RowOf(shown), static_cast<size_t>(&shown - shown_.data()));
  shown.node = plate.node();
  shown.plate = plate;
}

Image& Picker::Plate(Node& parent, const Row& row, size_t index) {
  const bool chosen = row.id == setup_->chosen, tall = row.picture || !row.line.empty();
  Image& plate = Factory::Panel(parent, "Row", ColorRole::Transparent, 8);
  // Highlight colours this plate directly, so its themed image must not do so as well.
  plate.node().Get<QueltThemedImage>()->SetEnabled(false);
  Factory::Size(plate.node(), -1, RowHeight(node(), tall), 1);
  Factory::Row(plate.node(), 12, {RowPad, 10, 0, 0});
  if (row.picture) {
    Image& frame = Factory::Panel(plate.node(), "Picture", ColorRole::SurfaceSunken, 8);
    Factory::Size(frame.node(), Thumb, Thumb);
    frame.pointerTarget = false;
    LitStage::Paint(frame, 8);
    Image& picture = Factory::Rect(frame, "Art").node().Add<Image>();
    // Stays invisible until Fetch has a sprite; without one, only the frame is seen.
    picture.SetColor({1, 1, 1, 0});
    picture.pointerTarget = false;
    Factory::Stretch(picture.box());
    Run(Fetch(row.picture, picture));
  } else if (!row.icon.empty()) {
    Image& icon =
        CreatorUI::Icon(plate.node(), row.icon, 22, chosen ? ColorRole::TextPrimary : ColorRole::TextSecondary);
    icon.pointerTarget = false;
  }
  Box& words = CreatorUI::Column(plate.node(), "Words", 2);
  Factory::FillWidth(words.node());
  Label& name = CreatorUI::Words(words.node(), row.name, TextRole::Body);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  name.pointerTarget = false;
  if (!row.line.empty()) {
    Label& line = CreatorUI::Words(words.node(), row.line, TextRole::Caption, ColorRole::TextSecondary);
    line.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    line.pointerTarget = false;
  }
  if (chosen) CreatorUI::Icon(plate.node(), "check", 20, ColorRole::Accent).pointerTarget = false;
  plate.node().Add<PickerRow>([&](PickerRow& it) {
    it.picker = this;
    it.index = index;
  });
  plate.SetColor(CreatorUI::C(ColorRole::AccentSoft).WithAlpha(0));
  return plate;
}

// The function comes by value, to live as long as the wait does. The image may be gone by then, as
// typing clears the rows, so it is checked afterwards.
Routine Picker::Fetch(std::function<Task<Own<Sprite>>()> picture, Ref<Image> into) {
  const Own<Sprite> sprite = co_await picture();
  if (!sprite || !into) co_return;
  into->SetSprite(sprite).SetKeepsAspect(true);
  into->SetColor({1, 1, 1, 1});
}

void Picker::Place(Rect around) {
  Box& root = *node().Get<Box>();
  const Rect all = root.rect();
  float rows = 0;
  for (const Shown& one : shown_) {
    // More wouldn't change the height, which is capped below.
    if (rows > MostHeight) break;
    rows += Between + (one.row < 0 ? Title : RowHeight(node(), RowOf(one).picture || !RowOf(one).line.empty()));
  }
  const float width = std::min(Width, all.width - 2 * Margin);
  // The card needs its whole width beside the panel, margins included; otherwise it is left out.
  const bool beside = setup_->beside && all.width >= width + Gap + BesideWidth + 2 * Margin;
  const float wholeWidth = width + (beside ? Gap + BesideWidth : 0);
  const float low = RowHeight(node(), false), search = ListPopup::SearchHeight(node());
  // With low rows of 44, two rows need 92 and get 132, while twenty are held to 520 and scroll.
  // Search and last row come on top.
  const float height = std::clamp(rows, 3 * low, MostHeight) + 2 * Pad + search + Gap + (setup_->last ? low + Gap : 0);
  ListPopup::Place(*panel_, around, {width, height}, wholeWidth);
  if (!beside) return;
  Box& card = Factory::Rect(panel_->node(), "Beside");
  // Its upper left corner hangs at the panel's upper right one, a gap away.
  card.SetAnchors({1, 1}).SetPivot({0, 1}).SetAnchoredPosition({Gap, 0}).SetSize({BesideWidth, BesideWidth * 1.4f});
  LitStage::Paint(AddCardBack(card.node(), ColorRole::SurfaceRaised, 12, QueltLift::Menu), 12);
  setup_->beside(card.node());
}

void Picker::Highlight(size_t index) {
  const auto paint = [&](size_t at, float share) {
    // Titles, rows not yet built and SIZE_MAX have no plate, so nothing is painted for them.
    Image* plate = at == Last ? last_.Get() : at < built_ ? shown_[at].plate.Get() : nullptr;
    const Color soft = CreatorUI::C(ColorRole::AccentSoft);
    if (plate) plate->SetColor(soft.WithAlpha(share * soft.a));
  };
  paint(highlighted_, 0);
  highlighted_ = index;
  restsSince_ = Clock::RealTime();
  paint(highlighted_, 1);
}

void Picker::Step(int direction) {
  const auto count = static_cast<int>(shown_.size());
  // The last row counts as place `count`. With nothing highlighted, one starts just outside: going
  // down from -1 reaches 0, going up from `count + 1` reaches the last row.
  int at = highlighted_ < shown_.size() ? static_cast<int>(highlighted_)
           : highlighted_ == Last       ? count
           : direction > 0              ? -1
           : last_                      ? count + 1
                                        : count;
  do {
    at += direction;
  } while (at >= 0 && at < count && shown_[static_cast<size_t>(at)].row < 0);
  if (at >= count && last_) return Highlight(Last);
  // At either end the highlight stays where it is; it doesn't go round.
  if (at < 0 || at >= count) return;
  while (built_ <= static_cast<size_t>(at)) More();
  Highlight(static_cast<size_t>(at));
  Layout::Update();
  list_->Show(shown_[highlighted_].node->Need<Box>());
}

void Picker::Pick(size_t index) {
  const bool last = index == Last && setup_->last;
  if (!last && (index >= shown_.size() || shown_[index].row < 0)) return;
  // Id and action are copied because Close destroys this picker and its setup. Closing first also
  // lets `pick` open another one.
  const std::string id = last ? setup_->last->id : RowOf(shown_[index]).id;
  const Action<const std::string&> pick = setup_->pick;
  Close();
  pick(id);
}

void Picker::OnFrame() {
  if (Keyboard::Struck(Key::Down)) return Step(1);
  if (Keyboard::Struck(Key::Up)) return Step(-1);
  if (Keyboard::WentDown(Key::Enter) || Keyboard::WentDown(Key::PadEnter)) return Pick(highlighted_);
  // The last row is never marked, since its index lies beyond `shown_`.
  if (highlighted_ >= shown_.size() || Clock::RealTime() - restsSince_ < BeforePlaying) return;
  const std::string& id = RowOf(shown_[highlighted_]).id;
  if (id == playing_) return;
  playing_ = id;
  setup_->mark(id);
}

void Picker::OnDestroy() {
  // Ends what was marked, if anything was. On a pick this comes before `pick` itself, as Close
  // runs first.
  if (!std::exchange(playing_, "").empty()) setup_->mark("");
}

}  // namespace Quelt::Creator
