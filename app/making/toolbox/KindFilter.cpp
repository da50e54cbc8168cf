/*
 * Builds a search field with a row of chips below it, and holds what people have narrowed the list
 * to: the typed words in words_ and one kind, or none for all, in only_. Typing, choosing a chip
 * and clearing each change that state first and then raise Changed, so listeners find the new
 * values. Paint derives the look of the chips from only_ and the current theme.
 */
#include "app/making/toolbox/KindFilter.h"

#include "app/interface/kit/QueltLitGround.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/SideScroll.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButton.h"
#include "base/Text.h"
#include "engine/interface/canvas/WrapLayout.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltObjectKinds, UI::QueltThemes;

namespace {

constexpr float Height = 34, ChipSize = 28, WordMargin = 9, Between = 5;
constexpr char32_t Layers = 0xE53B;

}  // namespace

KindFilter& KindFilter::Build(Node& column, Node* search) {
  KindFilter& made = column.Add<KindFilter>();
  made.field_ = CreatorUI::SearchBox(search ? *search : column, {&made, &KindFilter::Typed});
  Box& chips = made.BuildRow(column);
  made.AddChip(chips, {});
  for (Kind kind : QueltObjectKinds::All) made.AddChip(chips, kind);
  QueltThemes::Changed().Listen(&made, &KindFilter::Paint);
  // Has to come after the chips are added, as they have no colours of their own until Paint has
  // run.
  made.Paint();
  return made;
}

// Phones have no height for a second line.
Box& KindFilter::BuildRow(Node& column) {
  if (UI::QueltPhoneSize::IsPhone()) {
    SideScroll& row = SideScroll::Build(column, "Kinds", Height, Between);
    row_ = *row.node().Get<Box>();
    kinds_ = row.content();
    return *kinds_;
  }
  Box& lines = Factory::Rect(column, "Kinds");
  lines.node().Add<WrapLayout>([](WrapLayout& made) { made.SetSpacing({Between, Between}); });
  Factory::FillWidth(lines);
  return lines;
}

// Fingers need higher chips.
void KindFilter::OnLateFrame() {
  // The scrolling row does not grow with its content by itself, so its least height follows what
  // the chips want.
  if (row_) Factory::Size(*row_).SetMinHeight(Layout::Preferred(*kinds_, 1));
}

void KindFilter::AddChip(Node& row, std::optional<Kind> kind) {
  const std::string key(kind ? QueltObjectKinds::Key(*kind) : "toolbox.all");
  Image& plate = Factory::Panel(row, key, ColorRole::SurfaceSunken, 10);
  // The theme must not colour the plate, nor the word below, or it would compete with the colours
  // that Paint sets.
  plate.node().Get<UI::QueltThemedImage>()->SetEnabled(false);
  // The chip for all always has its word. On phones the kinds show only their sign, on a plate of
  // 28 by 28, and the tooltip names them.
  const bool says = !kind || !UI::QueltPhoneSize::IsPhone();  // on phones, the row has room for two words
  Factory::Row(plate, 3, says ? Padding{.left = WordMargin, .right = WordMargin} : Padding{}, Align::MiddleCenter);
  Factory::Size(plate, says ? -1 : ChipSize, ChipSize);
  const float sign = DeviceManager::IsMobile() && kind ? 21 : 15;
  Label& mark = Factory::Icon(plate, "Mark", Layers, sign);
  if (kind) mark.SetText(QueltObjectKinds::Glyph(*kind));
  Factory::Size(mark, sign + 3, sign + 3);
  Chip chip{kind, plate, mark};
  if (says) {
    Label& word = Factory::Text(plate, "Word", TextRole::Caption, key, "", Align::MiddleCenter);
    word.SetWrap(false);
    word.node().Get<UI::QueltThemedText>()->manageColor = false;
    chip.word = word;
  }
  UI::QueltTooltipTarget::Explain(&plate, key);
  plate.node()
      .Add<::Button>([&](::Button& made) {
        made.target = plate;
        made.tinted = false;
      })
      .clicked.Listen(Action<>(this, [this, kind] { Choose(kind); }));
  chips_.push_back(std::move(chip));
}

void KindFilter::Paint() {
  const UI::QueltTheme* theme = QueltThemes::Current();
  if (!theme) return;
  for (const Chip& chip : chips_) {  // the look of all filters
    // Both sides may be empty, so the chip for all is lit just when no kind is chosen.
    const auto look = UI::QueltButtonPalette::Resolve(*theme, UI::ButtonVariant::Icon, true, false, chip.kind == only_);
    chip.plate->SetColor(look.fill);
    UI::QueltLitGround::Set(chip.plate->node(), chip.kind == only_);
    for (const auto* words : {&chip.mark, &chip.word}) {
      if (*words) (*words)->SetColor(look.content);
    }
  }
}

// Hides the chips of kinds that are not present. If the chosen one is among them, the choice falls
// back to all, since people could no longer see or undo it.
void KindFilter::Offer(const std::vector<Kind>& present) {
  for (const Chip& chip : chips_) {
    const bool there = !chip.kind || std::ranges::find(present, *chip.kind) != present.end();
    chip.plate->node().SetActive(there);
    if (!there && chip.kind == only_) Choose({});
  }
}

void KindFilter::Choose(std::optional<Kind> kind) {
  // Choosing the lit kind again returns to all. Changed is raised even where the choice stays the
  // same, as when all is pressed twice.
  only_ = kind == only_ ? std::nullopt : kind;
  Paint();
  Changed();
}

// Folded in the same way as words_, so that the two can be compared directly.
std::string KindFilter::WordsOf(Kind kind) { return Text::Folded(UI::QueltLoc::Get(QueltObjectKinds::Key(kind))); }

void KindFilter::Typed(const std::string& words) {
  words_ = Text::Folded(Text::Trim(words));
  Changed();
}

void KindFilter::Clear() {
  // Both are checked because blanks alone leave words_ empty while the field still holds them. The
  // chosen kind stays as it is.
  if (words_.empty() && field_->text().empty()) return;
  field_->SetQuietly("");
  Typed("");
}

}  // namespace Quelt::Creator
