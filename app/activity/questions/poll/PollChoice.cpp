/*
 * Makes opinion questions where one press answers with the id of an option and no option is right.
 * The options are words under "choices", filled by the default, the editor or the cells of a sheet
 * row. On reveal the player reads the votes for each id from "counts" in the state, sums them, and
 * has ShowShare draw each option's part of the total onto its button.
 */
#include "app/activity/questions/poll/PollChoice.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// How many of the room chose this one, as a tint behind it and a figure at its end.
void ShowShare(QueltButton& button, float share, bool mine, const std::string& language) {
  Box& tint = Factory::Rect(button, "Share");
  CreatorUI::Loose(tint);
  // The right anchor is the share itself, so 0.25 covers the left quarter of the button whatever
  // its width.
  tint.SetAnchors({0, 0}, {std::clamp(share, 0.0f, 1.0f), 1}).SetOffsetMin({0, 0}).SetOffsetMax({0, 0});
  tint.node().Add<Image>([&](Image& made) {
    made.pointerTarget = false;
    made.SetSprite(UI::QueltSprites::Rounded(QuizLook::Radius)).SetMode(Image::Mode::Sliced);
    made.SetColor(UI::QueltPaper::At(button.node(), ColorRole::TextSecondary).WithAlpha(mine ? 0.3f : 0.15f));
  });
  // Children are drawn in order, so the first place puts the tint behind the letter and the words.
  tint.node().SetIndex(0);
  const std::string words = QueltLoc::GetIn(language, "quiz.play.share", {Numbers::RoundToInt(share * 100)});
  ::Label& label =
      CreatorUI::Words(button, words, TextRole::BodyStrong, mine ? ColorRole::TextPrimary : ColorRole::TextSecondary);
  label.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle).SetSize(UI::QueltPhoneSize::Letters(18));
  Factory::Size(label, 64, -1, 0);
  // Taken after the figure was added, so that the state icon, if there is one, moves past it to
  // the very end.
  const int last = static_cast<int>(button.node().children().size()) - 1;
  if (Node* icon = button.node().Child("StateIcon")) icon->SetIndex(last);
  // Brings the whole button to full opacity, whatever its group had before, so that the figures
  // stay readable.
  button.node().Need<Group>().SetAlpha(1);
}

}  // namespace

PollChoice::PollChoice()
    : QuestionTypeBase({.id = "poll",
                        .group = "opinion",
                        .icon = "groups",
                        .place = 12,
                        .graded = false,
                        .columns = {"quiz.sheet.options"},
                        .choices = true,
                        .letters = true}) {}

Json PollChoice::CreateDefault(const std::string& language) const {
  Json data = Json::object();
  QuizWords words;
  for (const char* id : {"a", "b"}) words.push_back(QuestionTypes::Word(id, language, ""));
  QuestionTypes::SetWords(data, "choices", words);
  return data;
}

std::vector<std::string_view> PollChoice::Validate(const QuizItem& item) const {
  if (Choices(item).size() < 2) return {"quiz.check.twoAnswers"};
  return {};
}

void PollChoice::BuildEditor(Node& parent, QuizEditContext& context) const {
  CreatorUI::Overline(parent, "quiz.edit.options");
  QuestionTypes::WordRows(parent, context, {.key = "choices", .addKey = "quiz.edit.addOption", .least = 2, .most = 8});
}

void PollChoice::BuildPlayer(Node& parent, QuizPlayContext& context) const {
  const QuizWords words = InOrder(context, Choices(context.item));
  const std::string given = OneId(context.given);
  // Before the reveal this merely binds to something: the total is summed only on reveal, so it
  // stays 0 and counts is not read.
  const Json& counts = context.reveal ? PartOf(*context.state, "counts") : context.given;
  std::vector<std::string> texts;
  float total = 0;
  for (const QuizWord& word : words) {
    texts.push_back(QuestionTypes::Say(word.text, context.language));
    // Negative counts are taken as 0, here and for the share below, so shares stay between 0 and
    // 1. Votes of 3 and 1 give a total of 4 and shares of 0.75 and 0.25.
    if (context.reveal) total += std::max(NumberOf(counts, word.Id()), 0.0f);
  }
  // The slots are made from all texts together, which is why these are gathered in a loop of their
  // own. Slots, letters and texts share the index of words.
  const std::vector<Node*> slots = QuestionTypes::AnswerSlots(parent, context, texts);
  const std::vector<int> letters = QuestionTypes::Letters(words, Choices(context.item));
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string id = words[i].Id();
    // Without the check for empty, a missing answer would match a word that has no id.
    const bool mine = !given.empty() && id == given;
    QueltButton& button = QuestionTypes::AnswerButton(
        *slots[i], letters[i], texts[i], context,
        {.voice = &words[i], .chosen = mine, .press = {&context, [&context, id] { context.Answer(Json(id)); }}});
    // While nobody has voted the total is 0: no figures appear and nothing is divided by zero.
    if (total > 0) ShowShare(button, std::max(NumberOf(counts, id), 0.0f) / total, mine, context.language);
  }
}

std::string PollChoice::Describe(const QuizItem& item, const Json& answer, const std::string& language) const {
  const std::string id = OneId(answer);
  for (const QuizWord& word : Choices(item)) {
    // No answer, or an id that is no longer among the choices, falls through to an empty text.
    if (!id.empty() && word.Id() == id) return QuestionTypes::Say(word.text, language);
  }
  return {};
}

std::vector<QuizBar> PollChoice::Summary(const QuizItem& item, const std::vector<Json>& answers,
                                         const std::string& language) const {
  std::vector<QuizBar> bars = QuestionTypes::CountWords(Choices(item), answers, language, &Ids);
  // Clears any right mark that came with the counted bars, since a poll has no right answer.
  for (QuizBar& bar : bars) bar.right = false;
  return bars;
}

void PollChoice::FromRow(QuizItem& item, const std::vector<std::string>& cells, const std::string& language) const {
  QuizWords words;
  for (const std::string& cell : cells) {
    const std::string text = Text::Trim(cell);
    // Blank cells add no option: "Yes", " " and "No" give two. The id is asked for with the words
    // so far, so each word must be added before the next id is made.
    if (!text.empty()) words.push_back(QuestionTypes::Word(QuestionTypes::NewWordId(words), language, text));
  }
  QuestionTypes::SetWords(item.data, "choices", words);
}

}  // namespace Quelt::Creator
