/*
 * Turns the effects and replies stored on a question's choices into gauge previews, score changes
 * and speech. Boot subscribes to the quiz player: picking and answering both sum the effects of
 * the chosen words and show them as a preview, and answering then commits it unless the attempt is
 * a preview. A reply is kept as the last one, announced through Replied and then spoken by the
 * character of the question, if it has a body. Leaving the question clears the preview and the
 * kept reply. It also answers whether running quizzes could give a wished score change.
 */
#include "app/activity/reactions/QuizReactions.h"

#include <set>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/characters/QueltSpeech.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/offer/BuildOffer.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizQuestionView.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/reactions/ReactionCard.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/results/ScoreHud.h"
#include "app/interface/kit/QueltChatWords.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltTheme.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

// How long a reply is spoken: 28 letters take 28 / 14 + 1.5 = 3.5 seconds. Up to 14 letters the
// lower bound of 2.5 holds, and from 91 letters on the upper one of 8.
constexpr float LettersPerSecond = 14, Pause = 1.5f, ShortestShown = 2.5f, LongestShown = 8;
PerRun<QuizReactions::Reply> lastReply;

// A plain string is one id, taken as it is; other shapes go through QuestionTypes::Ids. As a set,
// an id named twice counts once.
std::set<std::string> IdsOf(const Json& answer) {
  if (answer.is_string()) return {answer.get<std::string>()};
  std::set<std::string> ids;
  for (const std::string& id : QuestionTypes::Ids(answer)) ids.insert(id);
  return ids;
}

// Whether answers to one of its questions can change a score by so much.
bool Gives(const QuizDef& quiz, const ScoreWish& wish) {
  return std::ranges::any_of(quiz.items, [&](const QuizItem& item) {
    // Gains and losses are summed apart, which gives the widest range. Effects of +10, +5 and −20
    // reach from −20 to 15, so a wish of 12 passes and one of 16 doesn't. A wish of 0 never
    // passes.
    float most = 0, least = 0;  // of all that one can pick together
    for (const QuizWord& word : QuizReactions::Words(item)) {
      const auto effect = word.effects.find(wish.id);
      if (effect == word.effects.end()) continue;
      (effect->second > 0 ? most : least) += effect->second;
    }
    return wish.n != 0 && wish.n >= least && wish.n <= most;
  });
}

// The deciding device reads the quizzes that were started for somebody, whether its own person plays them or not.
std::optional<bool> GivesInRoom(const RoomPlayer* by, const ScoreWish& wish) {
  if (wish.op != ScoreWish::AddOp || wish.forWho != ScoreRule::ForPlayer) return false;
  // Three outcomes: true as soon as one quiz can give it, false if none can, and empty while a
  // quiz that might is not ready. A later quiz can still turn empty into true, but nothing turns
  // it back into false.
  std::optional<bool> gives = false;
  for (const QuizRunState& run : QuizRuns::All()) {
    if (!run.IsFor(by)) continue;
    const auto quiz = QuizRuns::Ready(run);
    if (!quiz)
      gives.reset();
    else if (*quiz && Gives(**quiz, wish))
      return true;
  }
  return gives;
}

}  // namespace

QuizWords QuizReactions::Words(const QuizItem& item) { return QuestionTypes::Words(item.data, "choices"); }

bool QuizReactions::Has(const QuizItem& item) { return std::ranges::any_of(Words(item), &QuizWord::Reacts); }

// Goes through the scene's scores, not the effects, so the order is that of the setup, and effects
// on a score that was deleted are left out.
std::vector<ScoreDef> QuizReactions::Scores(const QuizItem& item) {
  const QuizWords words = Words(item);
  std::vector<ScoreDef> scores;
  for (const ScoreDef& score : QueltScore::Setup().scores) {
    if (std::ranges::any_of(words, [&](const QuizWord& word) { return word.effects.count(score.id) > 0; }))
      scores.push_back(score);
  }
  return scores;
}

// Adds up the effects of all chosen words per score: picking one with −20 and one with +5 on the
// same score gives −15. Ids that no word has add nothing.
ByName<float> QuizReactions::Sum(const QuizItem& item, const Json& answer) {
  const std::set<std::string> ids = IdsOf(answer);
  ByName<float> sum;
  for (const QuizWord& word : Words(item)) {
    if (!ids.contains(word.Id())) continue;
    for (const auto& [score, amount] : word.effects) sum[score] += amount;
  }
  return sum;
}

std::string QuizReactions::SayEffects(const QuizWord& word, const Node& at) {
  std::string words;
  for (const ScoreDef& score : QueltScore::Setup().scores) {
    const auto effect = word.effects.find(score.id);
    if (effect == word.effects.end() || effect->second == 0) continue;
    // The colour tells good from bad, not up from down: −5 on a score where low is good compares
    // false with false and gets the success colour.
    const Color colour =
        UI::QueltPaper::At(at, (effect->second > 0) == score.highGood ? ColorRole::Success : ColorRole::Danger);
    words += (words.empty() ? "" : " · ") + ("<color=" + UI::QueltTheme::ToHex(colour) + ">") +
             UI::QueltChatWords::Plain(score.Name()) + " " + ScoreHud::Change(effect->second) + "</color>";
  }
  return words;
}

const QuizReactions::Reply& QuizReactions::LastReply() { return *lastReply; }

// To be called once, since push_back would add GivesInRoom again each time.
void QuizReactions::Boot() {
  QuizPlayer::Picking->Listen(Action<QuizAttempt&, const Json&, const std::string&>(&HearPicking));
  QuizPlayer::Answering->Listen(Action<QuizAttempt&, const Json&>(&HearAnswering));
  QuizPlayer::QuestionLeft->Listen(Action<>(&HearLeft));
  QuizPlayer::Reaction->Listen(Action<QuizAttempt&, Node&>(&ReactionCard::Build));
  QueltScore::Gives->push_back(&GivesInRoom);
  BuildOffer::Effects.Get() = &SayEffects;
}

void QuizReactions::HearPicking(QuizAttempt& attempt, const Json& answer, const std::string& word) {
  const QuizItem* item = attempt.Item();
  if (!item || !Has(*item)) return;
  // The gauges get the sum of the whole answer so far, the reply only belongs to the word just
  // picked. An empty word moves the gauges and says nothing.
  QueltGauges::Preview(Sum(*item, answer));
  if (!word.empty()) Say(*item, word, attempt.language);
}

// In a preview of its author, nothing is given: the gauges only show it.
void QuizReactions::HearAnswering(QuizAttempt& attempt, const Json& answer) {
  const QuizItem* item = attempt.Item();
  if (!item || !Has(*item)) return;
  QueltGauges::Preview(Sum(*item, answer));
  // Only an answer that is a single id is replied to here; one in another shape gets its replies
  // while picking.
  if (answer.is_string()) Say(*item, answer.get<std::string>(), attempt.language);
  // CommitPreview is given only a reason, no amounts, so the Preview above has to come first.
  if (!attempt.preview) QueltGauges::CommitPreview(attempt.def->Name() + " · " + item->Label(*attempt.def));
}

void QuizReactions::HearLeft() {
  QueltGauges::ClearPreview();
  lastReply = Reply{};
}

void QuizReactions::Say(const QuizItem& item, const std::string& id, const std::string& language) {
  const QuizWords all = Words(item);
  const auto word = std::ranges::find_if(all, [&](const QuizWord& one) { return one.Id() == id; });
  const std::string words = word == all.end() ? std::string() : QuestionTypes::Say(word->reply, language);
  if (words.empty()) return;
  // Kept before Replied is raised, and both before the character is looked up: without a body to
  // speak, the words still reach the card, also one built later.
  lastReply = Reply{item.id, words};
  (*Replied)(words);
  QueltCharacter* character = QuizQuestionView::CharacterOf(item);
  if (!character || !character->Body()) return;
  const float seconds =
      std::clamp(static_cast<float>(Text::Length(words)) / LettersPerSecond + Pause, ShortestShown, LongestShown);
  character->SpeakingUntil = Clock::Time() + seconds;
  QueltSpeech::Line line{.text = word->reply, .language = language, .seconds = seconds};
  QueltSpeech::Say(character->Body(), std::move(line)).Forget();
}

}  // namespace Quelt::Creator
