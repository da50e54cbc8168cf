/*
 * Shows how an attempt at a quiz went, either as a card in a modal or as a floating score while
 * the player closes; Floats tells which of the two the quiz wants. Both ways work from ResultOf,
 * which measures the score against what the attempt could reach, and from the verdict of that
 * result. Draw fills the body from the top, the result first and then the review of the answers,
 * and after that the footer with the next task and the buttons. Between calls only the id of the
 * attempt last greeted is kept, so that drawing the same card again doesn't celebrate twice.
 */
#include "app/activity/quizzes/results/QuizEndCard.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/QuizLook.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizBoard.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizScoreFloat.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/activity/roles/EndMoment.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

PerRun<std::string> greetedAttempt;  // the card is filled anew when the next task comes, or a host accepts an answer

::Label& Wrapped(::Label& label) { return label.SetWrap(true).SetAlign(AlignX::Left, AlignY::Middle); }

// One colour does both jobs: at 20 percent it fills the pill, at full strength it writes the
// words. It is looked up at the parent, so the parent must be in its place before.
void Pill(Node& parent, const std::string& words, ColorRole role) {
  const Color colour = UI::QueltPaper::At(parent, role);
  CreatorUI::Pill(parent, words, colour.WithAlpha(0.2f), colour, TextRole::BodyStrong);
}

// How much of what, and beside it that somebody ended it early: quietly, it spoils nobody's joy.
void DrawCount(Node& card, const QuizAttempt& attempt, const QuizResult& result) {
  // A count needs both a total and a question that was asked. An attempt that was stopped gets the
  // row without one too, because its pill sits there.
  const bool counts = result.total > 0 && result.asked > 0;
  if (counts || attempt.Stopped) {
    Box& row = CreatorUI::Row(card, "Count", 12);
    if (counts)
      Factory::Size(
          Wrapped(CreatorUI::Words(row, QueltLoc::Plural("quiz.end.right", result.right, {result.right, result.asked}),
                                   TextRole::Body, ColorRole::TextSecondary)),
          -1, -1, 0);
    if (attempt.Stopped)
      Pill(row,
           QueltPlayers::HostsHere() ? QueltLoc::Get("quiz.end.endedShort")
                                     : QueltLoc::Get("quiz.end.stopped", {QueltPlayers::HostWord()}),
           ColorRole::TextSecondary);
  }
  if (counts && result.right > 0 && attempt.run && attempt.run->speed) CreatorUI::Hint(card, "quiz.end.speed");
}

// Without a mark nothing is drawn. Only somebody who hasn't passed is also told how much was
// needed.
void DrawStatus(Node& card, const QuizResult& result) {
  const QuizResult::Mark mark = result.Verdict();
  if (mark == QuizResult::Mark::None) return;
  Pill(card, QuizVerdict::Mark(result),
       mark == QuizResult::Mark::Passed    ? ColorRole::Success
       : mark == QuizResult::Mark::Waiting ? ColorRole::Accent
                                           : ColorRole::Danger);
  if (mark != QuizResult::Mark::NotPassed) return;
  // The threshold is kept as a percentage and turned into points of this total: 60 percent of 8
  // points gives 4.8.
  const float needed = result.total * static_cast<float>(result.needed) / 100;
  Wrapped(CreatorUI::Label(card, "quiz.end.needed", TextRole::BodySmall, ColorRole::TextSecondary,
                           {result.needed, QuizVerdict::Points(needed), QuizVerdict::Points(result.total)}));
}

// One sentence that fits it. Nobody is praised for what they know they haven't reached.
std::string Sentence(const QuizAttempt& attempt, const QuizResult& result) {
  constexpr int Half = 50;
  const QuizResult::Mark mark = result.Verdict();
  // Checking asked as well keeps an attempt with 0 right of 0 asked from counting as faultless.
  const bool noFault = result.right == result.asked && result.asked, allRight = noFault && !attempt.Stopped;
  // An attempt that was stopped with a mistake in it, one not passed and one still waiting for a
  // host get the modest sentence; without a mark, less than 50 percent does. If somebody stopped
  // it after 3 right of 3, noFault holds but allRight doesn't, so with a good verdict it says
  // "well".
  const bool begun = (attempt.Stopped && !noFault) || mark == QuizResult::Mark::NotPassed ||
                     mark == QuizResult::Mark::Waiting || (mark == QuizResult::Mark::None && result.percent < Half);
  return QueltLoc::Get(begun ? "quiz.end.begun" : allRight ? "quiz.end.allRight" : "quiz.end.well");
}

// The total is replaced by what this attempt could reach. The score is the same, but it is set
// again after that, so that what the result derives from it fits the new total; the two steps must
// stay in this order.
QuizResult ResultOf(const QuizAttempt& attempt) {
  QuizResult result = attempt.Result();
  result.total = attempt.Reachable();
  result.SetScore(result.score);
  return result;
}

// Decides on the review in Draw, and tells DrawOthers in DrawResult whether a review will follow
// below. Both must get the same answer, so the condition is kept in one place.
bool ShowsAnswers(const QuizAttempt& attempt) {
  return attempt.def->IsGraded() && attempt.def->settings.endShows == QuizSettings::ScoreAndAnswers &&
         !attempt.answers.empty();
}

void DrawResult(CreatorModal& modal, const QuizAttempt& attempt) {
  const QuizDef& quiz = *attempt.def;
  const QuizResult result = ResultOf(attempt);
  // The score is held back if the quiz isn't graded, if its settings show nothing at the end, or
  // if the run says so. Without a run only the quiz decides.
  const bool shows =
      quiz.IsGraded() && quiz.settings.endShows != QuizSettings::Nothing && (!attempt.run || attempt.run->showScore);
  // Winners are asked for only where a score may be seen. Otherwise the empty list goes to the end
  // moment, and the check for more than one winner at the bottom fails as well.
  const Podium::Winners winners = shows ? QuizBoard::Winners(attempt) : Podium::Winners();
  EndMoment& end = EndMoment::On(modal, EndMoment::Title::Names, winners);
  const bool failed = attempt.Stopped || result.Verdict() == QuizResult::Mark::NotPassed;
  // The exchange stands first so that it runs each time: it stores this id and returns the
  // previous one. A second drawing of the same attempt then finds its own id and neither greets
  // nor counts up again, unless the modal isn't on screen yet.
  const bool comes = std::exchange(*greetedAttempt, attempt.id) != attempt.id || !modal.IsShown();
  if (comes) end.Greet(!failed);
  Box& card = CreatorUI::Column(*modal.body, "Result", 8);
  // Stopped before the first question there is no score to speak of, so one sentence is the whole
  // card. This comes before the check of shows, because it holds for quizzes that show no score
  // too.
  if (attempt.Stopped && result.asked == 0) {
    const bool byHand = attempt.run && QuizHost::HasEnded(attempt.run->run);  // else a script has
    EndMoment::Sentence(card, QueltPlayers::HostsHere()
                                  ? QueltLoc::Get(byHand ? "quiz.end.ended" : "quiz.end.over")
                                  : QueltLoc::Get("quiz.end.stoppedBefore", {QueltPlayers::HostWord()}));
    return;
  }
  if (!shows) {
    EndMoment::Sentence(card, QueltLoc::Get(quiz.IsGraded() ? "quiz.end.done" : "quiz.end.thanks"));
    return;
  }
  const float held = result.Held();
  EndMoment::Sentence(card, Sentence(attempt, result));
  ::Label& figure = EndMoment::Figure(card, QuizVerdict::Score(result));
  if (comes) EndMoment::CountUp(figure);
  DrawCount(card.node(), attempt, result);
  // A verdict on an attempt that was cut short would judge questions nobody got to see, so neither
  // the status nor the waiting points appear then.
  if (!attempt.Stopped) DrawStatus(card.node(), result);
  if (held > 0 && !attempt.Stopped) {
    Wrapped(CreatorUI::Label(card, "quiz.end.waiting", TextRole::BodySmall, ColorRole::Accent,
                             {QuizVerdict::Points(held), QueltPlayers::HostWord()}));
  }
  // A single winner leaves no others to list.
  if (winners.size() > 1) QuizBoard::DrawOthers(*modal.body, attempt, !ShowsAnswers(attempt));
}

// An answer with one element is handed over as that element, not as an array of one; with none or
// several the array stays as it is.
std::string Described(const QuizItem& item, const Json& answer, const std::string& language) {
  return QuestionTypes::Get(item.type)->Describe(item, answer.size() == 1 ? answer[0] : answer, language);
}

// Returns the right answer in words, or an empty string where there is none to tell; DrawAnswer
// then leaves the line out.
std::string RightWords(const QuizItem& item, const std::string& language) {
  // A type that knows how to tell its right answer goes first. The rest are described from their
  // choices below.
  if (const auto* shows = dynamic_cast<const IShowsRight*>(QuestionTypes::Get(item.type)))
    return shows->RightWords(item, language);
  if (item.type == "offer") return {};  // many are good enough
  Json right = Json::array();
  // Builds the answer somebody would have given by picking each right choice, as an array of ids,
  // so that the type can describe it like a real answer.
  for (const QuizWord& word : QuestionTypes::Words(item.data, "choices")) {
    if (word.right) right.push_back(word.Id());
  }
  return right.empty() ? std::string() : Described(item, right, language);
}

// Needs an item whose type is known, since the type is used without a check; DrawReview lets only
// graded types through.
void DrawAnswer(Node& list, const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& answer) {
  // Points still held for a host outrank right and wrong in the icon, the colours and the number,
  // because nothing is settled until the host has decided.
  const bool held = answer.held > 0;
  Box& row = CreatorUI::Row(list, "Answer", 8, -1);
  row.node().Need<LayoutSize>().SetMinHeight(50);
  CreatorUI::Icon(row,
                  held                              ? "hourglass_empty"
                  : answer.right && !answer.skipped ? "check_circle"
                                                    : "close",
                  20,
                  held                              ? ColorRole::Accent
                  : answer.right && !answer.skipped ? ColorRole::Success
                                                    : ColorRole::Danger);
  Box& words = CreatorUI::Column(row, "Words", 2, {0, 0, 6, 6});
  Factory::Size(words, -1, -1, 1).SetMinWidth(10);
  // Empty text adds no label, so it leaves no gap in the column. Tags are off because the words
  // may be what somebody typed.
  const auto line = [&](const std::string& text, TextRole role, ColorRole colour) {
    if (!text.empty()) CreatorUI::Words(words, text, role, colour).SetTags(false).SetWrap(true);
  };
  line(QuestionTypes::Say(item.text, attempt.language), TextRole::BodyStrong, ColorRole::TextPrimary);
  // Describe never gets a null answer here: a skipped question and one without an answer both read
  // as not answered.
  line(answer.skipped || answer.answer.is_null()
           ? QueltLoc::Get("quiz.play.notAnswered")
           : QuestionTypes::Get(item.type)->Describe(item, answer.answer, attempt.language),
       TextRole::BodySmall, ColorRole::TextSecondary);
  // The right answer is told only for a wrong answer, if the question allows it, and not while
  // points are held, since the host may still accept what was given.
  const std::string right = answer.right || !item.options.showRight || held ? "" : RightWords(item, attempt.language);
  if (!right.empty()) line(QueltLoc::Get("quiz.end.rightWas", {right}), TextRole::BodySmall, ColorRole::Success);
  // A question worth nothing gets no number. For the others it is the held points while a host has
  // to read the answer, else those that were earned.
  if (item.points <= 0) return;
  ::Label& points = CreatorUI::Words(row, QuizVerdict::Points(held ? answer.held : answer.points), TextRole::BodyStrong,
                                     held ? ColorRole::Accent : ColorRole::TextSecondary);
  Factory::Size(points.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle), 50, 24, 0);
}

void DrawReview(Node& body, const QuizAttempt& attempt) {
  constexpr float Highest = 320, RowHeight = 56;
  CreatorUI::List list = CreatorUI::Scroll(body, "Review");
  list.content.node().Get<ColumnLayout>()->SetSpacing(6).SetPadding({});
  for (const QuizAnswer& answer : attempt.answers) {
    // The quiz may lack a question with this id, and ungraded ones have nothing to review. AsSeen
    // passes the question on as this attempt had it.
    const QuizItem* item = attempt.def->Item(answer.q);
    if (item && QuestionTypes::IsGraded(item->type))
      DrawAnswer(list.content.node(), attempt, attempt.AsSeen(*item), answer);
  }
  // The list grows with the answers up to a limit and scrolls from there: 3 answers ask for 3 * 56
  // + 10 = 178, while 6 would ask for 346 and get 320.
  Factory::Size(list.view, -1, std::min(Highest, static_cast<float>(attempt.answers.size()) * RowHeight + 10), 1);
}

// Beside the buttons: it often comes a moment later, and nothing may move under a finger then.
void DrawNextTask(Node& footer, const std::string& list, const std::string& task) {
  Box& next = CreatorUI::Row(footer, "NextTask", 10, -1);
  // The small preferred width with a share of the free space lets this row take what the buttons
  // leave. A long task is then cut with an ellipsis and doesn't push them aside.
  Factory::Size(next, -1, -1, 1).SetMinWidth(10).SetPreferredWidth(10);
  CreatorUI::Icon(next, "flag", 22, ColorRole::Accent);
  Box& words = CreatorUI::Column(next, "Words", 0);
  Factory::Size(words, -1, -1, 1).SetMinWidth(10);
  const auto line = [&](const std::string& text, TextRole role, ColorRole colour) {
    CreatorUI::Words(words, text, role, colour).SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  };
  // The name of the list follows a dot, and without a name the dot goes too.
  line(Text::Upper(QueltLoc::Get("quiz.end.nextTask") + (list.empty() ? "" : "  ·  " + list)), TextRole::Overline,
       ColorRole::Accent);
  line(task, TextRole::BodyStrong, ColorRole::TextPrimary);
}

}  // namespace

// A preview and a live attempt get the card even if the quiz is set to the floating score.
bool QuizEndCard::Floats(const QuizAttempt& attempt) {
  return attempt.def->settings.endShows == QuizSettings::FloatingScore && !attempt.preview && !attempt.Live();
}

// Closes the player in any case, but shows a score only for a graded quiz, and not if it was
// stopped before a question was asked.
void QuizEndCard::FloatAndClose(const QuizAttempt& attempt) {
  const QuizResult result = ResultOf(attempt);
  if (attempt.def->IsGraded() && (!attempt.Stopped || result.asked > 0)) {
    using Tone = QuizScoreFloat::Tone;
    const QuizResult::Mark mark = result.Verdict();
    // The order matters: held points come first, because the score may still rise. An attempt
    // without a mark or one that was stopped stays plain, and only then does passed or not decide.
    const Tone tone = result.Held() > 0 && !attempt.Stopped               ? Tone::Waiting
                      : mark == QuizResult::Mark::None || attempt.Stopped ? Tone::Plain
                      : mark == QuizResult::Mark::Passed                  ? Tone::Passed
                                                                          : Tone::Short;
    QuizScoreFloat::Show(QuizVerdict::Score(result), tone,
                         result.total > 0 ? QueltLoc::Get("quiz.end.floatUnit") : std::string());
  }
  QuizPlayer::Close();
}

void QuizEndCard::Draw(CreatorModal& modal, const QuizAttempt& attempt, const std::string& list,
                       const std::string& task) {
  const QuizDef& quiz = *attempt.def;
  // The result must be drawn before the review, as both append to the same body.
  Node& body = modal.body->node();
  DrawResult(modal, attempt);
  if (ShowsAnswers(attempt)) DrawReview(body, attempt);
  const bool goesOn = !attempt.preview && attempt.run;  // the activity does, also before it has said with what
  Node& footer = modal.footer->node();
  // Without a next task a spring takes its place in the footer; the buttons are added after either
  // of them.
  if (task.empty()) {
    CreatorUI::Spring(footer);
  } else {
    DrawNextTask(footer, list, task);
  }
  const bool open = attempt.preview || !attempt.run || QueltQuizzes::IsOpen(attempt.run->run);
  // 0 attempts means no limit. With a limit of 3, the second attempt may be followed by another (3
  // > 2), the third may not (3 > 3).
  const bool again = !attempt.Live() && (quiz.settings.attempts == 0 || quiz.settings.attempts > attempt.attempt);
  // A preview can be repeated without regard to limits. Otherwise there must be an attempt left,
  // the run must still be open, and nobody may have stopped this one.
  if (attempt.preview || (again && open && !attempt.Stopped)) {
    CreatorUI::Button(footer, "quiz.end.tryAgain", ButtonVariant::Secondary, "replay",
                      Action<>(&QueltQuizzes::TryAgain))
        .node()
        .name = "TryAgain";
  }
  const Action<> close(&QuizPlayer::Close);
  // Both buttons close the player and get the same name below; only their looks and words tell
  // whether something follows.
  QueltButton& next =
      goesOn ? CreatorUI::Button(footer, "quiz.end.continue", ButtonVariant::Primary, "arrow_forward", close)
             : CloseButton(footer, close);
  next.node().name = "Next";
}

}  // namespace Quelt::Creator
