/*
 * Plays a sorting question: the front card of the deck goes into the group that is pressed or
 * dropped on, and placed cards can be taken back; in reveal the given answer is shown with marks
 * instead. Build reads the question and the saved state first, then makes the widgets and ends in
 * Refresh. Place and TakeBack change sorted_, deck_ and undo_ together and finish in Store, which
 * saves, refreshes and reports the change. While playing, the id of a card sits either in sorted_
 * or in deck_, and the other methods count on that.
 */
#include "app/activity/questions/sort/SortBoard.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/questions/sort/QuizCardDrag.h"
#include "app/files/pictures/CreatorPicture.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float Gap = 12;
// Compared in BuildGroups with the length of a name as the learner reads it; a name of exactly 24
// still counts as short.
constexpr size_t LongName = 24;
constexpr std::array<uint32_t, 5> Tones{0x22D3EE, 0xA78BFA, 0xFBBF24, 0xF472B6, 0x60A5FA};

// Anything but a list gives an empty result and entries that are not strings are skipped, so a
// state without the key reads like a new one.
std::vector<std::string> TextsOf(const Json& list) {
  std::vector<std::string> texts;
  if (!list.is_array()) return texts;
  for (const Json& one : list) {
    if (one.is_string()) texts.push_back(one.get<std::string>());
  }
  return texts;
}

}  // namespace

SortBoard& SortBoard::Make(Node& parent, QuizPlayContext& context) {
  SortBoard& board = CreatorUI::Column(parent, "Sort", Gap).node().Add<SortBoard>([&](SortBoard& made) {
    made.context_ = Own(&context);
  });
  // Build needs the outer parent as well, since the footer buttons go there and not into the
  // column.
  board.Build(parent);
  return board;
}

void SortBoard::Build(Node& parent) {
  const QuizItem& item = context_->item;
  groups_ = SortGroups::Groups(item);
  cards_ = SortGroups::Cards(item);
  similar_ = SortGroups::Similar(item);
  // A single group is laid out as a grid even if the question asks for a pyramid.
  pyramid_ = TextOf(item.data, "layout") == SortGroups::LayoutPyramid && groups_.size() >= 2;
  const Json& placed = context_->reveal ? context_->given : PartOf(*context_->state, "sorted");
  for (const QuizWord& card : cards_) {
    const std::string group = TextOf(placed, card.Id());
    // A saved group that no longer exists is ignored, so while playing the card returns to the
    // deck, and in reveal it counts as not placed.
    if (Group(group)) sorted_[card.Id()] = group;
  }
  // ReadDeck relies on sorted_ being filled above. DeckPlace is made before the groups, so the
  // room it keeps for the deck lies above them.
  if (!context_->reveal) {
    ReadDeck();
    deckPlace_ = Factory::Rect(node(), "DeckPlace");
  }
  BuildGroups();
  if (!context_->reveal) {
    BuildDeck();
    back_ = QuestionTypes::FooterAction(*context_, parent, "quiz.play.undo", "undo", {this, [this] {
                                                                                        if (!undo_.empty())
                                                                                          TakeBack(undo_.back());
                                                                                      }});
    back_->node().Need<UI::QueltPressLock>().cooldown = 0;  // several can be taken back in quick succession
    const Ref<SortBoard> board(this);
    confirm_ = QuestionTypes::Confirm(
        parent, *context_, [board] { return board->sorted_; }, [board] { return board && board->deck_.empty(); },
        "quiz.play.check");
  }
  Refresh();
}

// The order in which cards are dealt is decided once.
void SortBoard::ReadDeck() {
  Json& state = *context_->state;
  std::vector<std::string> pile = TextsOf(PartOf(state, "pile"));
  // The shuffled order is saved the first time, so a board built again from the same state deals
  // the cards in the same order.
  if (pile.empty()) {
    for (const QuizWord& card : cards_) pile.push_back(card.Id());
    AnswerParts::By(context_->item, "cards").Shuffle(pile);
    state["pile"] = pile;
  }
  for (const QuizWord& card : cards_) {
    if (!sorted_.contains(card.Id())) deck_.push_back(card.Id());
  }
  // The place in the pile is the key: with the pile b, c, a and b already placed, the deck becomes
  // c, a. An id that the pile lacks gets the pile's size as its key and comes last, and such cards
  // keep the order of the question because the sort is stable.
  std::ranges::stable_sort(deck_, {},
                           [&](const std::string& id) { return std::ranges::find(pile, id) - pile.begin(); });
  // An id without a placed card is left out. TakeBack would return early on it without removing
  // it, and the undo button would be stuck there.
  for (const std::string& id : TextsOf(PartOf(state, "undo"))) {
    if (sorted_.contains(id)) undo_.push_back(id);
  }
}

// The pointer leads into cards_, which is filled once in Build and not changed afterwards, so it
// stays valid while the board lives.
const QuizWord* SortBoard::Card(std::string_view id) const {
  auto found = std::ranges::find_if(cards_, [&](const QuizWord& card) { return card.Id() == id; });
  return found == cards_.end() ? nullptr : &*found;
}

// An empty id finds nothing even if a group had one, so a card without an entry counts as not
// placed.
const QuizWord* SortBoard::Group(std::string_view id) const {
  auto found = std::ranges::find_if(groups_, [&](const QuizWord& group) { return group.Id() == id; });
  return found == groups_.end() || id.empty() ? nullptr : &*found;
}

std::string SortBoard::Say(const QuizWord& word) const { return QuestionTypes::Say(word.text, context_->language); }

// ---- the deck

void SortBoard::BuildDeck() {
  // The deck is taken out of the layout of the column and hung from its top edge over the full
  // width, which leaves OnLateFrame free to move it. The height of 120 in the offsets is only a
  // start, as the fitter then follows the content.
  Box& card = CreatorUI::Card(node(), "Deck", ColorRole::SurfaceRaised, 14, 12, 4);
  CreatorUI::Loose(card);
  card.SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetOffsetMin({0, -120}).SetOffsetMax({0, 0});
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Factory::Size(card).SetMinHeight(pyramid_ ? 72 : 120);
  card.node().Get<ColumnLayout>()->SetAlign(Align::MiddleCenter);
  // The image takes the pointer, so a drag can begin anywhere on the card.
  card.node().Get<Image>()->pointerTarget = true;
  CreatorUI::Edge(card, UI::QueltPaper::At(node(), ColorRole::Accent).WithAlpha(0.6f));
  Image& picture = Factory::Panel(card, "Picture", ColorRole::Surface, 8);
  Factory::Size(picture, 160, 90, 0, 0);
  picture_ = picture;
  auto words = [&](TextRole role, ColorRole colour) -> ::Label& {
    ::Label& label = CreatorUI::Words(card, "", role, colour);
    label.SetTags(false).SetWrap(true).SetAlign(AlignX::Center, AlignY::Middle);
    Factory::FillWidth(label);
    return label;
  };
  next_ = words(TextRole::Heading, ColorRole::TextPrimary);
  left_ = words(TextRole::BodySmall, ColorRole::TextSecondary);
  auto& drag = card.node().Add<QuizCardDrag>();
  // Both functions look up the front card when they are called, because the deck moves on while
  // this widget stays. With an empty deck both return nothing, and no drag copy is made.
  drag.words = [this] { return deck_.empty() ? std::string() : Say(*Card(deck_[0])); };
  drag.picture = [this] { return deck_.empty() ? std::string() : Card(deck_[0])->picture.value_or(""); };
  deckCard_ = card;
  // Where the deck lies depends on its own height, the size of the column and the scroll position,
  // so a change in one of them wakes OnLateFrame.
  card.resized.Listen(this, &SortBoard::Wake);
  node().Get<Box>()->resized.Listen(this, &SortBoard::Wake);
  if (auto* list = node().Above<ScrollView>()) list->changed.Listen(Action<Vector2>(this, [this](Vector2) { Wake(); }));
}

void SortBoard::OnLateFrame() {
  // One run for each wake is enough, so it goes back to rest at once. In reveal there is no deck
  // and nothing more to do.
  Rest();
  if (!deckCard_) return;
  // The placeholder takes the real height of the deck, so the groups begin below it and move when
  // a longer card comes up.
  Factory::Size(*deckPlace_, -1, deckCard_->height(), 1);
  const Box& column = *node().Get<Box>();
  float down = 0;
  if (auto* list = node().Above<ScrollView>()) {
    // The top of the viewport is brought into the space of the column. With the column's top at 0
    // and the viewport's at -200, the deck moves down 200. The clamp keeps it inside the column:
    // with a height of 900 and a deck of 120 it goes down 780 at most.
    const Vector3 top = node().world().Inverse().Point(list->viewport()->Corners()[1]);
    down = std::clamp(column.rect().top() - top.y, 0.0f, std::max(0.0f, column.height() - deckCard_->height()));
  }
  deckCard_->SetAnchoredPosition({0, -down});
}

// ---- the groups

void SortBoard::BuildGroups() {
  constexpr float Least = 215;  // narrower, words of a name would break
  // Counts the groups of least width that fit side by side. The Gap added to the width makes up
  // for the last group, which has none after it: a width of 700 gives 712 / 227, so 3. The result
  // is at least 1, because the loop below divides by inRow.
  const size_t count = groups_.size(),
               fit = static_cast<size_t>(std::max((context_->width + Gap) / (Least + Gap), 1.0f));
  const bool longNames =
      std::ranges::any_of(groups_, [&](const QuizWord& group) { return Text::Length(Say(group)) > LongName; });
  // A pyramid has one group in each row, and so do long names where the screen is not wide.
  // Otherwise up to three groups share one row and more go in twos, so five make rows of 2, 2 and
  // 1 if two fit.
  const size_t wanted = pyramid_ || (!context_->Wide() && longNames) ? 1 : count > 3 ? 2 : std::max<size_t>(count, 1);
  const size_t inRow = std::min(wanted, fit);
  Box* row = nullptr;
  for (size_t i = 0; i < count; ++i) {
    if (i % inRow == 0) {
      row = &CreatorUI::Row(node(), "Groups", Gap, -1, pyramid_ ? Align::UpperCenter : Align::UpperLeft);
      row->node().Get<RowLayout>()->SetExpand(false, true);
    }
    // A pyramid runs from the last group at the top to the first at the bottom, growing from 55
    // percent to the full width. Three groups with a widest of 560 become 308, 434 and 560. The
    // inner max avoids a division by zero for a single group.
    const float widest = std::min(context_->width, context_->Wide() ? 940.0f : 560.0f);
    const float step = static_cast<float>(i) / static_cast<float>(std::max<size_t>(count - 1, 1));
    BuildGroup(*row, pyramid_ ? count - 1 - i : i, pyramid_ ? widest * (0.55f + 0.45f * step) : 0);
  }
  // Chips of a resumed or revealed board follow the order of the question, while those placed
  // afterwards are added at the end of their list.
  for (const QuizWord& card : cards_) {
    if (const QuizWord* group = Group(TextOf(sorted_, card.Id()))) AddChip(card, *group);
  }
  if (!context_->reveal || !context_->showRight) return;
  for (const QuizWord& card : cards_) {
    if (sorted_.contains(card.Id())) continue;  // whose time ran out still sees where the rest belongs
    if (const QuizWord* home = Group(card.group.value_or(""))) AddChip(card, *home);
  }
}

void SortBoard::BuildGroup(Node& row, size_t index, float width) {
  const std::string id = groups_[index].Id();
  Box& card = CreatorUI::Card(row, "Group", ColorRole::Transparent, 12, 0, 8);  // its head is a plate already
  // In the grid the width is 0 and the group grows to fill its row; in a pyramid it keeps the
  // width worked out for its level and does not grow.
  Factory::Size(card, width, -1, pyramid_ ? 0 : 1).SetMinWidth(0);
  card.node().Get<Image>()->pointerTarget = true;
  QueltButton& head =
      QuestionTypes::AnswerButton(card, static_cast<int>(index), "", *context_,
                                  {.badge = QuestionTypes::Letter(index),  // groups have colours of their own
                                   .press = {this, [this, id] {
                                               // A head is pressed once for each card, so its look
                                               // is set back to rest before the card goes in.
                                               QuizLook::Set(*heads_[id], QuizLook::Rest);
                                               Place(id);
                                             }}});
  head.label->SetTags(true).SetBold(true).SetSize(UI::QueltPhoneSize::Letters(17));
  heads_[id] = head;
  if (context_->reveal) {
    head.node().Need<::Group>().SetAlpha(1);
  } else {
    AddTone(head, index);
    // A drop does the same as a press on the head. It needs no card id, as the deck's front card
    // is the one that Place takes.
    QuizDropZone::On(card, {this, [this, id] { Place(id); }});
  }
  if (!pyramid_) {
    lists_[id] = CreatorUI::Column(card, "Cards", 6).node();
    return;
  }
  const int columns = width >= 760 ? 3 : 2;
  // The cells share what is left after 20 and the gaps of 6. A group 560 wide has 2 columns of
  // (560 - 20 - 6) / 2 = 267; one 940 wide has 3 of 302, rounded down so that the row does not
  // overflow.
  const float cell = std::floor((width - 20 - 6 * static_cast<float>(columns - 1)) / static_cast<float>(columns));
  Box& grid = CreatorUI::Grid(card, "Cards", {cell, context_->reveal ? 58.0f : 36.0f}, 6);
  grid.node().Get<GridLayout>()->SetColumns(columns);
  grid.node().Get<QueltGridFit>()->rows = QueltGridFit::Rows::Full;
  lists_[id] = grid.node();
}

// While there are cards to place, each group shows in its own colour that it takes them.
void SortBoard::AddTone(QueltButton& head, size_t index) {
  // The colours repeat after five groups, so the sixth has that of the first. Legible adapts each
  // one to the head it is shown on.
  const Color tone = UI::QueltPaper::Legible(head.node(), Color::Hex(Tones[index % Tones.size()]));
  auto layer = [&](const char* name, const Own<Sprite>& sprite, float strength) {
    Box& box = Factory::Rect(head, name);
    box.Fill();
    CreatorUI::Loose(box);
    // The layers cover the whole head, so they let the pointer through to the button. Each is kept
    // in tones_, by which Refresh hides them once the deck is empty.
    Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    image.SetSprite(sprite).SetMode(Image::Mode::Sliced).SetColor(tone.WithAlpha(strength));
    tones_.push_back(box.node());
    return &box.node();
  };
  layer("PlaceGlow", UI::QueltSprites::Rounded(12), 0.16f)->SetIndex(0);
  layer("PlaceRing", UI::QueltSprites::RoundedOutline(12, 2), 1);
  Image& here = CreatorUI::Icon(head, "add_circle", 22);
  here.node().name = "PlaceHere";
  // The theme would otherwise be free to replace the tone that is set next.
  if (auto* themed = here.node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  here.SetColor(tone);
  tones_.push_back(here.node());
}

// While playing, a press on the chip takes the card back. In reveal the chip carries a mark
// instead and, if it is wrong and the right answers may be shown, the name of the group where it
// belongs.
void SortBoard::AddChip(const QuizWord& card, const QuizWord& group) {
  const std::string id = card.Id(), words = Say(card);
  // TakeBack finds the chip by this name within the group's list, so both must build it in the
  // same way.
  QueltButton& chip = Factory::Button(*lists_[group.Id()], "Card_" + id, "", ButtonVariant::Ghost);
  Factory::FillWidth(chip);
  chip.node().Need<LayoutSize>().SetMinHeight(42).SetPreferredHeight(-1);
  chip.hoverScale = 0;
  chip.label->SetTags(false).SetText(words).SetAlign(AlignX::Left, AlignY::Middle);
  if (const std::string picture = card.picture.value_or(""); !picture.empty()) {
    Image& frame = Factory::Panel(chip, "Picture", ColorRole::Surface, 4);
    Factory::Size(frame, 42, 28, 0, 0);
    CreatorPicture::Show(frame, picture, {.longest = 160});
    // Taking over the label's index puts the picture before the words.
    frame.node().SetIndex(chip.label->node().index());
  }
  QuizLook::Words(*chip.label, pyramid_ ? 14 : 16);
  if (auto* themed = chip.label->node().Get<UI::QueltThemedText>()) themed->keepAuthoredSize = true;
  if (pyramid_) chip.label->SetOverflow(Overflow::Ellipsis);
  // The label asks for little width and grows into what is left, so long words do not push the
  // icon out of the chip.
  Factory::Size(*chip.label, -1, -1, 1).SetMinWidth(10).SetPreferredWidth(10);
  if (!context_->reveal) {
    CreatorUI::Icon(chip, "undo", 30, ColorRole::TextSecondary).node().name = "Back";
    UI::QueltTooltipTarget::Explain(&chip, "quiz.sort.takeBack.tip");
    chip.clicked.Listen(Action<>(this, [this, id] { TakeBack(id); }));
    return;
  }
  const std::string should = card.group.value_or("");
  // A card that sorted_ lacks was put here by BuildGroups, in its own group, and would pass as
  // right. That is why missed is tested before right below.
  const bool right = SortGroups::Right(should, group.Id(), similar_), missed = !sorted_.contains(id);
  QuizLook::Set(chip, missed ? QuizLook::Missed : right ? QuizLook::Right : QuizLook::Wrong);
  QuestionTypes::Still(chip, true, false);
  const QuizWord* home = Group(should);
  if (right || !context_->showRight || !home) return;
  AnswerParts::SetNote(*chip.label, words, QueltLoc::GetIn(context_->language, "quiz.sort.belongs", {Say(*home)}),
                       QuizLook::Tone(node(), QuizLook::Right));
}

// ---- what the learner does

void SortBoard::Place(const std::string& group) {
  // The drop zones stay in place when the deck is empty, so a drop can still arrive and must do
  // nothing.
  if (context_->reveal || deck_.empty()) return;
  const std::string id = deck_[0];
  deck_.erase(deck_.begin());
  sorted_[id] = group;
  undo_.push_back(id);
  AddChip(*Card(id), *Group(group));
  Store();
}

// Works for each placed card, not just the last: a chip passes its own id, the undo button the end
// of undo_. With undo_ a, b, c and the deck d, taking back b leaves a, c and the deck b, d, so b
// is the next to be placed.
void SortBoard::TakeBack(std::string id) {
  const std::string group = TextOf(sorted_, id);
  // A second call for the same card ends here, so its id cannot enter the deck twice.
  if (group.empty()) return;
  if (Node* chip = lists_[group]->Child("Card_" + id)) {
    chip->SetActive(false);
    Destroy(*chip);
  }
  sorted_.erase(id);
  std::erase(undo_, id);
  deck_.insert(deck_.begin(), id);
  Store();
}

// The deck is not saved, as ReadDeck works it out from the pile and the sorted cards. A card that
// was taken back is thus at the front only on this board; on one built later it has its place in
// the pile again.
void SortBoard::Store() {
  (*context_->state)["sorted"] = sorted_;
  (*context_->state)["undo"] = undo_;
  Refresh();
  context_->Changed();
}

// Brings the deck, the heads and the buttons in line with the lists. Chips are not touched here:
// AddChip and TakeBack see to them.
void SortBoard::Refresh() {
  const std::string& language = context_->language;
  const auto left = static_cast<int>(deck_.size());
  if (deckCard_) {
    const QuizWord* next = deck_.empty() ? nullptr : Card(deck_[0]);
    next_->SetText(next ? Say(*next) : QueltLoc::GetIn(language, "quiz.sort.allSorted"))
        .SetSize(next ? 23 : UI::QueltPhoneSize::Letters(18));
    left_->SetText(next ? QueltLoc::GetIn(language, "quiz.play.cardsLeft", {left}) + "  ·  " +
                              QueltLoc::GetIn(language, "quiz.sort.where")
                        : std::string());
    const std::string picture = next ? next->picture.value_or("") : "";
    picture_->node().SetActive(!picture.empty());
    CreatorUI::Clear(picture_->node());  // that of the card before
    if (!picture.empty()) CreatorPicture::Show(*picture_, picture, {.inset = 2});
  }
  const std::string muted = UI::QueltTheme::ToHex(UI::QueltPaper::At(node(), ColorRole::TextMuted));
  ByName<int> counts;
  for (const auto& [card, group] : sorted_.items()) ++counts[group.get<std::string>()];
  for (const QuizWord& group : groups_) {
    QueltButton& head = *heads_[group.Id()];
    // The head's label reads tags for the sake of the coloured count, so the name itself goes
    // through Plain first.
    std::string words = UI::QueltChatWords::Plain(Say(group));
    // A group without cards reads as 0 and shows no number.
    if (const int count = counts[group.Id()]) words += "  <color=" + muted + ">" + std::to_string(count) + "</color>";
    head.label->SetText(words);
    if (!context_->reveal) head.SetInteractable(left > 0);
  }
  for (const Ref<Node>& tone : tones_) tone->SetActive(left > 0);
  context_->Hint(QueltLoc::GetIn(language, "quiz.sort.sorted",
                                 {static_cast<int>(sorted_.size()), static_cast<int>(cards_.size())}));
  QuestionTypes::Ready(confirm_.Get(), deck_.empty());
  QuestionTypes::Ready(back_.Get(), !undo_.empty());
}

}  // namespace Quelt::Creator
