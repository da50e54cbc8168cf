/*
 * Plays a reveal question: the cards lie face down, and a typed guess that names one turns it
 * over. Make sets the context and calls Build, which reads the found ids, lays out the cards and,
 * unless results are being shown, adds the guess row. Each guess runs through Guess to either
 * Found or Miss. Progress lives in the context's state under "found" and "tries", so a board built
 * anew picks up where the last one stood, and Send hands both over as the answer.
 */
#include "app/activity/questions/reveal/RevealBoard.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltEffects.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float CardGap = 10;

}  // namespace

RevealBoard& RevealBoard::Make(Node& parent, QuizPlayContext& context) {
  // The context is set while the component is being added, because Build reads it straight away.
  RevealBoard& board = CreatorUI::Column(parent, "Reveal", CardGap).node().Add<RevealBoard>([&](RevealBoard& made) {
    made.context_ = Own(&context);
  });
  board.Build(parent);
  return board;
}

void RevealBoard::Build(Node& parent) {
  cards_ = RevealCards::Cards(context_->item);
  // While results are shown the ids come from the given answer, otherwise from the running state
  // that Found keeps writing.
  found_ = RevealCards::Found(context_->reveal ? context_->given : *context_->state);
  BuildCards();
  if (context_->reveal) return;
  BuildGuess(parent);
  ShowCount();
}

// The last card may have been found just before the view was built anew: its answer is still to be sent.
void RevealBoard::OnStart() {
  if (!context_->Locked() && !cards_.empty() && AllFound()) Send();
}

void RevealBoard::BuildCards() {
  const std::string& language = context_->language;
  const size_t count = cards_.size();
  // Six cards on a wide screen get 3 columns. With a width of 620 and two gaps of 10, each is (620
  // - 20) / 3 = 200 wide.
  const int columns = count < 5 || !context_->Wide() ? 2 : count < 7 ? 3 : 4;
  const float width = (context_->width - CardGap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
  size_t longest = 0;
  for (const RevealCards::Card& card : cards_) longest = std::max(longest, Text::Length(card.Content(language)));
  // Estimates the lines of the longest content so that one height fits the whole grid. For 100
  // characters on a card 200 wide: 100 * 8.5 / 172 rounds up to 5 lines, giving 5 * 22 + 52 = 162,
  // within the bounds of 120 and 260.
  const float lines = std::ceil(static_cast<float>(longest) * 8.5f / std::max(width - 28, 120.0f));
  Box& grid = CreatorUI::Grid(node(), "Cards", {width, std::clamp(lines * 22 + 52, 120.0f, 260.0f)}, CardGap);
  grid.node().Get<GridLayout>()->SetColumns(columns);
  grid.node().Get<QueltGridFit>()->rows = QueltGridFit::Rows::Full;
  for (size_t i = 0; i < count; ++i) {
    const RevealCards::Card& card = cards_[i];
    RevealFace& face =
        RevealFace::Make(grid, static_cast<int>(i), card.Id(), card.Title(language), card.Content(language));
    // Faces are kept in the order of cards_, as Found and Miss use the index of a card to reach
    // its face.
    faces_.push_back(face);
    if (IsFound(card))
      face.Show(true, context_->reveal ? QuizLook::Right : QuizLook::Rest, false);
    else
      face.Show(context_->reveal && context_->showRight,
                context_->reveal && context_->showRight ? QuizLook::Missed : QuizLook::Rest, false);
  }
}

void RevealBoard::BuildGuess(Node& parent) {
  constexpr float High = 58;
  Box& row = CreatorUI::Row(node(), "Guess", CardGap, High);
  row_ = row;
  TextField& field = CreatorUI::Field(row, "quiz.reveal.guess", "", {}, -1, false, High);
  field.node().name = "GuessField";
  Factory::Size(CreatorUI::FieldBoxOf(field), -1, -1, 1).SetMinWidth(0);
  field_ = field;
  field.submitted.Listen({this, [this](const std::string&) { Guess(); }});
  QueltButton& guess = CreatorUI::Button(row, "quiz.reveal.try", ButtonVariant::Primary, "flip",
                                         {this, &RevealBoard::Guess}, ControlSize::Large);
  Factory::Size(guess, -1, High);
  guess.node().Need<UI::QueltPressLock>().cooldown = 0;  // the next guess may come at once
  message_ = CreatorUI::Words(node(), "", TextRole::BodySmall, ColorRole::TextSecondary).SetTags(false).SetWrap(true);
  QuestionTypes::FooterAction(*context_, parent, "quiz.reveal.done", "flag", {this, &RevealBoard::Send}).restsUntil =
      context_->opens;
}

bool RevealBoard::IsFound(const RevealCards::Card& card) const {
  return std::ranges::find(found_, card.Id()) != found_.end();
}

// Also true for an empty list, which is why OnStart tests for cards first.
bool RevealBoard::AllFound() const {
  return std::ranges::all_of(cards_, [&](const RevealCards::Card& card) { return IsFound(card); });
}

void RevealBoard::ShowCount() {
  // Counts cards rather than the length of found_, so an id that belongs to no card does not raise
  // the number.
  const auto found = std::ranges::count_if(cards_, [&](const RevealCards::Card& card) { return IsFound(card); });
  context_->Hint(QueltLoc::GetIn(context_->language, "quiz.reveal.count",
                                 {static_cast<int>(found), static_cast<int>(cards_.size())}));
}

void RevealBoard::Guess() {
  const std::string guess = Text::Trim(field_->text());
  if (guess.empty() || AllFound()) return;
  Json& state = *context_->state;
  // Every guess that gets this far counts as a try, also one that names a card already found.
  // Blank input has returned before.
  state["tries"] = IntOf(state, "tries") + 1;
  field_->SetText("");
  // Found cards are passed over, so if two cards share a name, a second guess with it turns the
  // second one.
  auto hit = std::ranges::find_if(cards_,
                                  [&](const RevealCards::Card& card) { return !IsFound(card) && card.NamedBy(guess); });
  if (hit == cards_.end())
    Miss(guess);
  else
    Found(*hit);
  Wake();
}

// Typing goes on. The field ends it only after it has handed in its text.
void RevealBoard::OnLateFrame() {
  Rest();
  if (field_ && DeviceManager::IsDesktop() && !AllFound()) field_->StartTyping();
}

void RevealBoard::Found(const RevealCards::Card& card) {
  found_.push_back(card.Id());
  (*context_->state)["found"] = found_;
  // The index is worked out from the address, so the argument must be an element of cards_ itself,
  // not a copy.
  RevealFace& face = *faces_[static_cast<size_t>(&card - cards_.data())];
  // With the last card the field closes at once, but the answer waits for the turn to end.
  // AfterTurn is set before Show starts that turn.
  if (AllFound()) {
    field_->SetInteractable(false);
    face.AfterTurn = {this, &RevealBoard::Send};
  }
  face.Show(true, QuizLook::Right, true);
  message_->SetText("");
  ShowCount();
  context_->Changed();
}

void RevealBoard::Miss(const std::string& guess) {
  RevealFace::Shake(row_.Get());
  // Guess has already ruled out the cards still hidden, so a match here is a card found earlier.
  // It gets a reminder and a pop instead of a warning.
  auto known = std::ranges::find_if(cards_, [&](const RevealCards::Card& card) { return card.NamedBy(guess); });
  const bool again = known != cards_.end();
  CreatorUI::Tone(*message_, again ? ColorRole::TextSecondary : ColorRole::Warning);
  message_->SetText(QueltLoc::GetIn(context_->language, again ? "quiz.reveal.already" : "quiz.reveal.miss",
                                    {again ? known->Title(context_->language) : guess}));
  if (again) {
    UI::QueltPop::On(faces_[static_cast<size_t>(known - cards_.begin())]->node(), 0.06f);
    return;
  }
  for (size_t i = 0; i < cards_.size(); ++i) {
    if (!IsFound(cards_[i]))
      UI::QueltFlash::On(faces_[i]->node(), UI::QueltPaper::At(node(), ColorRole::Warning).WithAlpha(0.22f), 0.5f);
  }
}

// The footer button also leads here, so the answer may hold just some of the cards.
void RevealBoard::Send() { context_->Answer({{"found", found_}, {"tries", IntOf(*context_->state, "tries")}}); }

}  // namespace Quelt::Creator
