/*
 * Shows a table question to a learner and keeps which card lies in which cell, or shows a given
 * answer marked right or wrong. Build loads the placed cards, lays out the rows and, unless the
 * answer is being revealed, adds the button that confirms. A press on a cell opens a list through
 * Choose, and its result goes through Put, which updates the cards, the texts, the saved state and
 * the count. The cards held in the board are what the confirm button hands over, so changes have
 * to go through Put to keep the saved state equal to them.
 */
#include "app/activity/questions/table/TableBoard.h"

#include "app/activity/questions/AnswerParts.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/making/panels/CreatorPick.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

TableBoard& TableBoard::Make(Node& parent, QuizPlayContext& context) {
  // The context and the table are set while the component is added, before Build, which needs
  // both.
  TableBoard& board = CreatorUI::Column(parent, "Rows", 10).node().Add<TableBoard>([&](TableBoard& made) {
    made.context_ = Own(&context);
    made.table_.emplace(context.item);
  });
  board.Build(parent);
  return board;
}

// The list opened by Choose belongs to a cell of this board and calls back into it, so it must not
// stay open after the board is gone.
void TableBoard::OnDestroy() { CreatorPick::Close(); }

std::string TableBoard::Say(const QuizWord& word) const { return QuestionTypes::Say(word.text, context_->language); }

void TableBoard::Build(Node& parent) {
  // A revealed board shows the answer that was given, any other the cards saved so far, so a
  // learner who comes back finds them in place.
  const Json& placed = context_->reveal ? context_->given : PartOf(*context_->state, "placed");
  std::vector<std::string> rows = table_->rows;
  for (const std::string& row : rows) {
    for (size_t i = table_->open; i < table_->columns.size(); ++i) {
      const std::string id = MatchTable::Table::CellId(row, table_->columns[i]), card = TextOf(placed, id);
      // Drops cards whose cell no longer exists. Cells outside the open columns aren't read at
      // all, so the number of cards can be compared with the number of open cells.
      if (table_->Cell(card)) placed_[id] = card;
    }
  }
  // Shuffles a copy, so the table keeps its own order. The numbers passed to BuildRow follow the
  // shuffled order, as the learner sees it.
  AnswerParts::By(context_->item, "rows").Shuffle(rows);
  for (size_t i = 0; i < rows.size(); ++i) BuildRow(rows[i], static_cast<int>(i + 1));
  if (context_->reveal) return;
  const Ref<TableBoard> board(this);
  // Three rows and three columns of which the first is fixed make 3 * 2 = 6 cells to fill.
  const size_t all = rows.size() * OpenColumns();
  confirm_ = QuestionTypes::Confirm(
      parent, *context_, [board] { return board->placed_; },
      [board, all] { return board && board->placed_.size() >= all; }, "quiz.play.check");
  // Comes after the confirm button is made, since it also sets whether that is ready.
  Count();
}

void TableBoard::BuildRow(const std::string& row, int number) {
  Box& card = CreatorUI::Card(node(), "Row", ColorRole::SurfaceSunken, 12, 14, 10);
  // If the first column is open, its text is part of what has to be found, so the row gets a
  // number instead of giving it away. A fixed but empty label falls back to the number too.
  std::string title = table_->open ? table_->Label(row, context_->language) : std::string();
  if (title.empty()) title = QueltLoc::GetIn(context_->language, "quiz.table.rowN", {number});
  // Kept for Choose, which names the row where a card is already in use.
  titles_[row] = title;
  Box& head = CreatorUI::Row(card, "Head", 10);
  ::Label& words = CreatorUI::Words(head, title, TextRole::Subheading);
  Factory::Size(words.SetTags(false).SetWrap(true), 0, -1, 1).SetMinWidth(0);
  if (context_->reveal) {
    const bool right = table_->Right(row, placed_);
    CreatorUI::Icon(head, right ? "check_circle_fill" : "cancel", 24, right ? ColorRole::Success : ColorRole::Danger);
  }
  // Four open columns are stacked even on a wide screen. Stacked cells share no line, so they
  // don't need the weights.
  const bool aside = context_->Wide() && OpenColumns() < 4;
  Box& cells = aside ? CreatorUI::Row(card, "Cells", 10, -1, Align::UpperLeft) : CreatorUI::Column(card, "Cells", 8);
  for (size_t i = table_->open; i < table_->columns.size(); ++i)
    BuildCell(cells, row, table_->columns[i], aside ? Weight(table_->columns[i]) : 1);
}

// Columns of longer texts are wider.
float TableBoard::Weight(const QuizWord& column) const {
  size_t length = 0;
  const std::vector<const QuizWord*> cells = table_->In(column);
  for (const QuizWord* cell : cells) length += Text::Length(Say(*cell));
  // Uses the average length per cell: texts of 20 and 40 letters give 30 / 24 = 1.25, and an
  // average of 96 would give 4 but is held at 3. A column without cells must not reach the
  // division.
  return cells.empty() ? 1 : std::clamp(static_cast<float>(length) / static_cast<float>(cells.size()) / 24, 1.0f, 3.0f);
}

void TableBoard::BuildCell(Node& line, const std::string& row, const QuizWord& column, float share) {
  const std::string id = MatchTable::Table::CellId(row, column);
  Box& cell = CreatorUI::Column(line, "Cell", 4);
  Factory::Size(cell, 0, -1, share).SetMinWidth(0);
  CreatorUI::Words(cell, Say(column), TextRole::BodySmall, ColorRole::TextSecondary).SetTags(false).SetWrap(true);
  QueltButton& slot = Factory::Button(cell, "Slot_" + id, "", ButtonVariant::Secondary, ControlSize::Large);
  Factory::FillWidth(slot);
  slot.hoverScale = 0;
  slot.node().Need<LayoutSize>().SetMinHeight(QuizLook::RowHeight()).SetPreferredHeight(-1);
  slot.node().Get<RowLayout>()->SetPadding({14, 12, 8, 8}).SetAlign(Align::MiddleLeft);
  slot.label->SetTags(false).SetAlign(AlignX::Left, AlignY::Middle);
  QuizLook::Words(*slot.label, 17);
  if (auto* themed = slot.label->node().Get<UI::QueltThemedText>()) themed->keepAuthoredSize = true;
  Factory::Size(*slot.label, -1, -1, 1).SetMinWidth(10).SetPreferredWidth(10);
  // Has to be stored before ShowText, which finds the button by this id.
  slots_[id] = slot;
  ShowText(id);
  if (!context_->reveal) {
    CreatorUI::Icon(slot, "expand_more", 22);
    QuestionTypes::LetAnswer(slot, *context_,
                             {.press = {this, [this, id, column] { Choose(id, column); }}, .lights = false});
    UI::QueltButtonGround::Set(slot, UI::QueltButtonGround::Kind::Field);
    return;
  }
  // Judged by text within the column, so a card from another row with the same words is marked
  // right.
  const bool right = table_->Fits(TextOf(placed_, id), id);
  QuizLook::Set(slot, right ? QuizLook::Right : QuizLook::Wrong);
  QuestionTypes::Still(slot, true, false);
  const QuizWord* word = table_->Cell(id);
  // The right text is added below wrong cells alone, and if the context allows showing it.
  if (right || !context_->showRight || !word) return;
  CreatorUI::Words(cell, QueltLoc::GetIn(context_->language, "quiz.play.rightAnswer", {Say(*word)}),
                   TextRole::BodySmall, ColorRole::Success)
      .SetTags(false)
      .SetWrap(true);
}

void TableBoard::ShowText(const std::string& id) {
  const QuizWord* card = table_->Cell(TextOf(placed_, id));
  std::string words = card ? Say(*card) : QueltLoc::GetIn(context_->language, "quiz.table.choose");
  if (!card)
    words =
        "<color=" + UI::QueltTheme::ToHex(UI::QueltPaper::At(node(), ColorRole::TextMuted)) + ">" + words + "</color>";
  // Tags are on just for the hint, which needs its colour tag. A card's text is shown literally,
  // so "<b>" in a quiz text stays visible.
  slots_[id]->label->SetTags(!card).SetItalic(!card).SetText(words);
}

// Offers each text once. If several cells have it, a free one of them is taken.
void TableBoard::Choose(const std::string& id, const QuizWord& column) {
  std::vector<const QuizWord*> cells = table_->In(column);
  AnswerParts::By(context_->item, column.Id()).Shuffle(cells);
  const std::string current = TextOf(placed_, id);
  std::map<std::string, std::string> usedBy;  // the cell that holds each card
  // Turns the map round, from card to cell. Nothing is lost as long as a card lies in one cell at
  // a time, which Put sees to.
  for (const auto& [cell, card] : placed_.items()) usedBy[card.get<std::string>()] = cell;
  CreatorPick::Options options;
  for (const QuizWord* cell : cells) {
    const std::string card = cell->Id(), words = Say(*cell);
    // A card can be taken here if it is free or already in this cell. The others are still
    // offered, with a note that says which row has them.
    CreatorPick::Option option{.id = card, .words = words, .here = card == current || !usedBy.contains(card)};
    if (!option.here) {
      const std::string& user = usedBy[card];
      option.note = QueltLoc::GetIn(context_->language, "quiz.table.usedIn", {titles_[user.substr(0, user.find(':'))]});
    }
    auto same =
        std::ranges::find_if(options, [&](const auto& one) { return Text::EqualIgnoringCase(one.words, words); });
    if (same == options.end())
      options.push_back(std::move(option));
    else if (card == current || (option.here && !same->here))
      *same = std::move(option);
  }
  CreatorPick::Plain plain{.otherKey = "quiz.table.usedHeader", .clearKey = "quiz.table.clear"};
  if (!current.empty()) plain.cleared = {this, [this, id] { Put(id, ""); }};
  CreatorPick::ShowPlain(*slots_[id]->node().Get<Box>(), std::move(options), current, std::move(plain),
                         {this, [this, id](const std::string& card) { Put(id, card); }});
}

void TableBoard::Put(const std::string& id, const std::string& card) {
  // Collects the cells first and erases later, as erasing during the loop would upset the
  // iteration. Moving a card from "r1:c2" to "r3:c2" changes both: the first becomes empty and the
  // second holds the card.
  std::vector<std::string> changed{id};
  for (const auto& [cell, held] : placed_.items()) {
    if (cell != id && held == card) changed.push_back(cell);  // the card moves
  }
  for (const std::string& cell : changed) placed_.erase(cell);
  if (!card.empty()) placed_[id] = card;
  // Runs after the cards are updated, because ShowText reads them. A cell that lost its card shows
  // the hint again.
  for (const std::string& cell : changed) ShowText(cell);
  (*context_->state)["placed"] = placed_;
  Count();
  context_->Changed();
}

void TableBoard::Count() {
  const size_t all = table_->rows.size() * OpenColumns();
  context_->Hint(QueltLoc::GetIn(context_->language, "quiz.table.filled",
                                 {static_cast<int>(placed_.size()), static_cast<int>(all)}));
  QuestionTypes::Ready(confirm_.Get(), placed_.size() >= all);
}

}  // namespace Quelt::Creator
