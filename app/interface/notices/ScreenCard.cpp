/*
 * Runs a card with a full body and, once SetShort has been called, a pill with icon, figure and
 * words. Build comes first, since the rest works on the body it makes. Shorten, Fold, Open and
 * clicks change the state from which IsShort follows, and ShowForm then activates one of the two
 * forms. FitWords lays out the pill for the room it is given, and remembers that room for the next
 * change of words.
 */
#include "app/interface/notices/ScreenCard.h"

#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/FaintFrame.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Text.h"
#include "engine/interface/canvas/Quiet.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {

constexpr float PillHeight = 40;
constexpr float Around = 64;     // in a short card: the icon, and the air between all of them
constexpr float MayBeCut = 209;  // in one that is at least as wide, the words are cut where they must
// Counts up over all cards, so the one enabled last has the highest shownAt_.
PerRun<uint32_t> shown{0u};

// What is counted steps back as the bars beside it do: what to do now is louder.
bool IsCount(ScreenPlace place) { return place == ScreenPlace::Scores || place == ScreenPlace::Right; }

Node& Plate(Node& parent, std::string name, float radius, bool isQuiet = false) {
  const ColorRole ground = isQuiet || QueltPaper::IsWindow(parent) ? ColorRole::Background : ColorRole::Surface;
  Image& plate = Factory::Panel(parent, std::move(name), ground, radius);
  if (isQuiet) {
    FaintFrame::Add(plate);
    return plate.node();
  }
  // The edge lies on the plate and must not take a place among the contents of its row or column.
  Factory::Size(Factory::Outline(plate, "Edge", ColorRole::Border, radius)).SetIgnored(true);
  return plate.node();
}

// Measures by writing each word into the label itself, then puts the whole text back. The result
// holds only for the letters the label has at that moment.
float LongestWord(Label& label) {
  const std::string words = label.text();
  float longest = 0;
  for (const std::string& word : Text::Split(words, " "))
    longest = std::max(longest, label.SetText(word).Preferred().x);
  label.SetText(words);
  return longest;
}

// Words for which one line has no room stand on two smaller ones: cut after the first one or two, they tell nothing.
class FoldingWords final : public Component {
 public:
  // The size is remembered after folding, because folding itself changes the role of the letters.
  bool Fit(float longest) {  // whether anything has changed
    Label& label = *node().Get<Label>();
    // Some places have larger letters than others.
    if (std::abs(longest - longest_) < 1 && label.text() == text_ && label.format().size == size_) return false;
    longest_ = longest;
    Fold(label);
    text_ = label.text();
    size_ = label.format().size;
    return true;
  }

 private:
  void Fold(Label& label) {
    // Two lines are about twice as high as one and three about three times, so 2.5 tells them
    // apart.
    constexpr float MoreThanTwo = 2.5f, Step = 6;
    QueltThemedText& look = *node().Get<QueltThemedText>();
    const auto write = [&](TextRole role) {
      look.role = role;
      look.SetColor(ColorRole::TextPrimary);
      return label.Preferred();
    };
    // Measures in the larger role first, so that words folded earlier return to one line when
    // there is room again.
    Vector2 line = write(TextRole::BodyStrong);
    const bool folds = line.x > longest_;
    if (folds) line = write(TextRole::Label);
    // A third line is allowed while measuring: with a limit of two, the height would never show
    // that the width is too small.
    label.SetWrap(folds).SetMaxLines(3);
    // A line of 200 whose longest word is 70 starts at 100, and widens by 6 until two lines hold
    // it.
    float width = folds ? std::max(line.x / 2, LongestWord(label)) : line.x;
    while (folds && width < line.x && label.Preferred(width).y > line.y * MoreThanTwo) width += Step;
    label.SetMaxLines(2);
    node().Need<LayoutSize>().SetPreferredWidth(std::ceil(width));
  }
  float longest_ = 0, size_ = 0;
  std::string text_;
};

void KeepWidth(Node& figure) {  // the words are cut
  Factory::Size(figure, std::ceil(figure.Get<Label>()->Preferred().x));
}

}  // namespace

void ScreenCard::Build() {
  Factory::Column(node(), 0).SetExpand(false, false);
  // Must come before Plate, which asks QueltPaper about this node when it picks the ground.
  node().Add<QueltPaper>().window = true;  // all of them are the activity's
  const bool score = place_ == ScreenPlace::Scores;
  Node& body = Plate(node(), "Body", score ? PillHeight / 2 : 16, IsCount(place_));
  body_ = body;
  if (score) {
    Factory::Row(body, 8, {14, 14, 0, 0});
    Factory::Size(body, -1, PillHeight);
  } else {
    Factory::Column(body, 8, {17, 17, 14, 14}).SetExpand(false, false);
  }
}

// The first call builds the pill, later ones only refill it. An empty figure or empty words hide
// their part.
ScreenCard& ScreenCard::SetShort(std::string_view icon, std::string_view figure, std::string_view words) {
  if (!summary_) {
    Node& row = Plate(node(), "Short", PillHeight / 2, IsCount(place_));
    summary_ = row;
    Factory::Row(row, 8, {14, 16, 0, 0});
    Factory::Size(row, -1, PillHeight);
    QueltIconSprites::Make(row, "Icon", icon, 18, QueltPaper::At(row, ColorRole::Accent));
    Factory::Size(*row.Child("Icon"), 18, 18);
    Label& count = Factory::Text(row, "Figure", TextRole::BodyStrong, "", "", Align::MiddleLeft);
    count.SetWrap(false).SetTags(false);
    count.node().Get<QueltThemedText>()->SetColor(ColorRole::TextSecondary);
    Factory::Text(row, "Words", TextRole::BodyStrong, "", "", Align::MiddleLeft)
        .SetWrap(false)
        .SetTags(false)
        .SetOverflow(Overflow::Ellipsis)
        .node()
        .Add<FoldingWords>();
    // Without this, the new pill and the body would both show.
    ShowForm();
  }
  QueltIconSprites::Set(summary_->Child("Icon")->Get<Image>(), icon);
  for (const auto& [name, text] : {std::pair("Figure", figure), std::pair("Words", words)}) {
    Node& part = *summary_->Child(name);
    part.SetActive(!text.empty());
    part.Get<Label>()->SetText(text);
  }
  // The figure gets its width first, because FitWords takes it from the room for the words.
  KeepWidth(*summary_->Child("Figure"));
  FitWords(room_);
  return *this;
}

ScreenCard& ScreenCard::FillWidth() {
  if (auto* column = body_->Get<ColumnLayout>()) column->SetExpand(true, false);
  Factory::FillWidth(*body_);
  return *this;
}

// The parent must have a Box: when that is offstage, the card counts as unseen too.
bool ScreenCard::IsSeen() const {
  const Canvas* canvas = Canvas::Of(node());
  return !away_ && node().shown() && !node().parent()->Get<Box>()->offstage() && canvas && canvas->enabled() &&
         !Quiet::Hides(*canvas);
}

void ScreenCard::OnEnable() {
  shownAt_ = ++*shown;
  QueltMotion::FadeIn(&node().Need<Group>());
}

void ScreenCard::OnPointerClick(PointerEvent&) {
  // A click on the pill opens the card and insists on it; the next one closes it and drops that. A
  // card neither shortened nor folded ignores clicks.
  if (summary_ && (short_ || folded_)) SetOpen(IsShort(), IsShort());
}

// Opening this way keeps an earlier insistence but doesn't begin one; closing ends it.
void ScreenCard::Open(bool open) { SetOpen(open, open && insists_); }

void ScreenCard::SetOpen(bool open, bool insists) {
  const bool wasShort = IsShort();
  opened_ = open;
  insists_ = insists;
  if (IsShort() != wasShort) ChangeForm();
}

// False puts the card away at once; true only notes the wish, and the card stays away until
// GiveWay(false).
void ScreenCard::Want(bool wanted) {
  wanted_ = wanted;
  if (!wanted) GiveWay(true);
}

// GiveWay sets both flags alike, so this is true only when something else took the card out of the
// layout.
bool ScreenCard::HasLeft() const {
  const auto* size = node().Get<LayoutSize>();
  return !away_ && size && size->ignored();
}

void ScreenCard::GiveWay(bool away) {
  if (std::exchange(away_, away) == away) return;
  node().Get<Box>()->SetOffstage(away);
  node().Need<LayoutSize>().SetIgnored(away);
}

// Doesn't go through ChangeForm, so here the card neither fades in nor is sorted again.
void ScreenCard::Shorten(bool shorter) {
  if (std::exchange(short_, shorter) != shorter) ShowForm();
}

void ScreenCard::Fold(bool folded) {
  const bool wasShort = IsShort();
  folded_ = folded;
  insists_ = false;
  // Folding or unfolding closes what was opened, except on a card that is also shortened.
  opened_ = opened_ && short_;
  if (IsShort() != wasShort) ChangeForm();
}

// What the short form has beside its words and figure.
float ScreenCard::Fixed() const {
  constexpr float Gap = 8;
  const Node* open = summary_->Child("Open");
  // With an "Open" part 20 wide, this gives 64 + 20 + 8 = 92.
  return Around + (open ? Layout::Preferred(*open->Get<Box>(), 0) + Gap : 0);
}

// Of the short form: its figure, or its words if it has none.
float ScreenCard::LeastWidth() const {
  if (!summary_) return 0;
  const Node &words = *summary_->Child("Words"), &figure = *summary_->Child("Figure");
  return Fixed() + Layout::Preferred(*(figure.active() ? figure : words).Get<Box>(), 0);
}

void ScreenCard::FitWords(float room) {
  room_ = room;
  if (!summary_) return;
  Node &words = *summary_->Child("Words"), &figure = *summary_->Child("Figure");
  const float others = Fixed() + (figure.active() ? Layout::Preferred(*figure.Get<Box>(), 0) : 0);
  if (words.Get<FoldingWords>()->Fit(room - others)) KeepWidth(figure);
  // In a room of 200 with a figure of 30, the others take 94; words of 120 would make 214, so the
  // figure stands alone. From 209 on, the words stay and are cut instead.
  figureAlone_ = figure.active() && room < MayBeCut && others + Layout::Preferred(*words.Get<Box>(), 0) > room;
  words.SetActive(!figureAlone_ && !words.Get<Label>()->text().empty());
  // Two lines of the letters of a phone are higher than the pill.
  constexpr float Above = 2;
  const Label& label = *words.Get<Label>();
  // Asks for the height at the width the words really get, so both lines count: 44 high, they make
  // a pill of 48.
  const float lines = words.active() ? label.Preferred(Layout::Preferred(label.box(), 0)).y : 0;
  Factory::Size(*summary_, -1, std::max(PillHeight, std::ceil(lines) + 2 * Above));
  // With a pointer, it reaches beyond its place rather than cut them.
  const bool grows = words.active() && !DeviceManager::IsMobile();
  // Zero lets the pill shrink to its place, where the words end in an ellipsis.
  const float width = grows ? others + Layout::Preferred(*words.Get<Box>(), 0) : 0;
  summary_->Get<LayoutSize>()->SetMinWidth(width);
}

void ScreenCard::ShowForm() {
  if (!summary_) return;
  summary_->SetActive(IsShort());
  body_->SetActive(!IsShort());
}

// Its place may be another one in this form.
void ScreenCard::ChangeForm() {
  ShowForm();
  QueltMotion::FadeIn(&node().Need<Group>());
  // A card that stands below no ScreenPlaces changes its form without being sorted.
  if (auto* places = node().Above<ScreenPlaces>()) places->Sort(*this);
}

}  // namespace Quelt::UI
