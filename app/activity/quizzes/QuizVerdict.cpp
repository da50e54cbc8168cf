/*
 * Draws what a learner is told after an answer, and puts points, scores and marks into words.
 * Control enters at the public Draw, which reads the attempt's last answer and takes one of three
 * ways: the count of mistakes, another try, or the full result through DrawResult. The first two
 * fill a Banner directly, while DrawResult first sorts out ungraded, pending and unchecked answers
 * and makes a Banner of the rest. Helpers such as Tries and WordFeedback return an empty string if
 * there is nothing to say, and Line then leaves that row out. The attempt and the result are read
 * here, not changed.
 */
#include "app/activity/quizzes/QuizVerdict.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/text/FreeText.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltEffects.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Step = QuizAttempt::Step;
using UI::QueltNumbers;

namespace {

enum class Look { Right, Partly, Wrong, None };
constexpr float LeastShare = 0.001f;  // of an answer, to be right in part

// Why an answer is right or wrong is what one learns from it: on a phone it is as large as the answers.
TextRole Why(TextRole elsewhere) { return UI::QueltPhoneSize::IsPhone() ? TextRole::Subheading : elsewhere; }

// Empty words add no row, so callers can pass optional text without asking first. Tags are off
// because much of this text is written by the quiz's author and should show as typed.
void Line(Node& parent, std::string_view words, TextRole role, ColorRole colour) {
  if (!words.empty()) CreatorUI::Words(parent, words, role, colour).SetTags(false).SetWrap(true);
}

// The themed image is switched off before the colour is set, so that the tint given here is the
// one that counts. Fill and edge are the opacities of the same colour.
Box& Tinted(Node& parent, const char* name, Color colour, float fill, float edge) {
  Box& card = CreatorUI::Card(parent, name, ColorRole::SurfaceSunken, 12, 16, 6);
  if (auto* themed = card.node().Get<UI::QueltThemedImage>()) themed->SetEnabled(false);
  card.node().Get<Image>()->SetColor(colour.WithAlpha(fill));
  CreatorUI::Edge(card, colour.WithAlpha(edge), 1);
  return card;
}

void Head(Node& card, std::string_view icon, std::string_view title, ColorRole role) {
  Box& head = CreatorUI::Row(card, "Head", 10, 30);
  CreatorUI::Icon(head, icon, 26, role);
  ::Label& words = CreatorUI::Words(head, title, TextRole::Subheading, role);
  Factory::Size(words.SetTags(false).SetWrap(true), -1, -1, 1).SetMinWidth(10);
}

// The look starts as Wrong, and the banners for marked mistakes and for another try rely on that:
// they set no look and so get the danger colour and the cancel icon.
struct Banner {
  Look look = Look::Wrong;
  std::string title, line, small, rightWords;
};
void Draw(Node& parent, const Banner& banner) {
  const ColorRole role = banner.look == Look::Right    ? ColorRole::Success
                         : banner.look == Look::Partly ? ColorRole::Warning
                         : banner.look == Look::None   ? ColorRole::TextSecondary  // to have said nothing is no fault
                                                       : ColorRole::Danger;
  // The answers are marked already: only what explains it needs a frame.
  const bool explains = !(banner.line + banner.small + banner.rightWords).empty();
  // A right answer without any comment has three empty strings here and gets a bare column with
  // its heading. One comment, or the right words, is enough to bring the tinted card.
  Box& card = explains ? Tinted(parent, "Result", UI::QueltPaper::At(parent, role), 0.14f, 0.55f)
                       : CreatorUI::Column(parent, "Result", 0);
  Head(card,
       banner.look == Look::Right    ? "check_circle_fill"
       : banner.look == Look::Partly ? "contrast"
       : banner.look == Look::None   ? "schedule"
                                     : "cancel",
       banner.title, role);
  if (!banner.rightWords.empty()) {
    Line(card, QueltLoc::Get("quiz.play.rightAnswer", {banner.rightWords}), TextRole::BodyStrong, ColorRole::Success);
  }
  Line(card, banner.line, Why(TextRole::BodyStrong), ColorRole::TextPrimary);
  Line(card, banner.small, TextRole::BodySmall, ColorRole::TextSecondary);
  UI::QueltPop::On(card.node(), 0.05f);
}

// The accent colour keeps this apart from the verdicts: the answer has been taken, but the card
// calls it neither right nor wrong.
void DrawPending(Node& parent, std::string_view icon, std::string_view title, std::string_view line) {
  Box& card = Tinted(parent, "Feedback", UI::QueltPaper::At(parent, ColorRole::Accent), 0.12f, 0.5f);
  Head(card, icon, title, ColorRole::Accent);
  Line(card, line, Why(TextRole::Body), ColorRole::TextPrimary);
}

// The tip belongs to the question, so it shows after right and wrong answers alike. Without one in
// this language nothing is drawn, not even the card.
void DrawTip(Node& parent, const QuizItem& item, const std::string& language) {
  const std::string tip = QuestionTypes::Say(item.feedback.tip, language);
  if (tip.empty()) return;
  Box& card = CreatorUI::Card(parent, "Tip", ColorRole::SurfaceSunken, 12, 14, 4);
  Box& head = CreatorUI::Row(card, "Head", 8, 24);
  CreatorUI::Icon(head, "lightbulb", 18, ColorRole::Warning);
  CreatorUI::Label(head, "quiz.play.tip", TextRole::BodyStrong, ColorRole::Warning);
  Line(card, tip, TextRole::BodySmall, ColorRole::TextPrimary);
}

// Says how many tries there are, and what another one costs.
std::string Tries(const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& last) {
  std::string words;
  if (const int cost = attempt.def->settings.wrongTryCostPercent; cost > 0)
    words = QueltLoc::Get("quiz.play.tryCost", {cost});
  // With revealAfter at 3 and one try made, 2 are left. At zero or below the count is left out,
  // and the cost of a wrong try may then stand alone.
  const int left = item.options.revealAfter - last.tries;
  if (left > 0) words += (words.empty() ? "" : "  ") + QueltLoc::Plural("quiz.play.triesLeft", left, {left});
  return words;
}

// The author's comments on the picked answers, one a line. An offer shows them with its choices.
std::string WordFeedback(const QuizItem& item, const Json& answer, const std::string& language) {
  if (item.type == "offer") return {};
  // A single choice is kept as a plain string and several as a list; both become a list of ids
  // here.
  const std::vector<std::string> picked =
      answer.is_string() ? std::vector{answer.get<std::string>()} : QuestionTypes::Ids(answer);
  std::vector<std::string> lines;
  // The loop runs over the question's choices, so the comments come in the order of the choices
  // and not in the order they were picked.
  for (const QuizWord& word : QuestionTypes::Words(item.data, "choices")) {
    const std::string line = QuestionTypes::Say(word.feedback, language);
    if (!line.empty() && std::ranges::count(picked, word.Id())) lines.push_back(line);
  }
  return Text::Join(lines, "\n");
}

// Zero points leave the title as it is, so a wrong answer doesn't get a "0" behind it.
std::string WithPoints(std::string title, float points) {
  return points > 0 ? title + "  ·  " + QueltLoc::Get("quiz.play.points", {QuizVerdict::Points(points)}) : title;
}

// Grades the answer again, because the kept fraction can be lower than what was right in it: with
// 0 kept and 0.5 from Grade, the share is 0.5 and the banner says "partly". Right, skipped and
// missing answers keep their fraction, as there is nothing to gain from grading them.
float ShareOf(const IQuestionType& type, const QuizItem& item, const QuizAnswer& last) {
  if (last.right || last.skipped || last.answer.is_null()) return last.fraction;
  return std::max(last.fraction, type.Grade(item, last.answer).fraction);
}

// The order of the cases matters: ungraded questions leave first, then answers that wait for a
// host, then free text that nothing checks. What remains has a verdict and gets a banner.
void DrawResult(Node& parent, const QuizAttempt& attempt, const QuizItem& item, const QuizAnswer& last,
                bool showRight) {
  const QuizDef& quiz = *attempt.def;
  const IQuestionType* type = QuestionTypes::Get(item.type);
  if (!attempt.IsGraded(item)) {
    // A poll gets no thanks here; other ungraded questions do.
    if (quiz.kind != QuizDef::Poll)
      CreatorUI::Label(parent, "quiz.play.thanks", TextRole::BodySmall, ColorRole::TextSecondary);
    return;
  }
  std::string line = WordFeedback(item, last.answer, attempt.language);
  const std::string general =
      QuestionTypes::Say(last.right ? item.feedback.right : item.feedback.wrong, attempt.language);
  // The comments on the picked answers come first, then the general one for right or wrong on a
  // line of its own.
  if (!general.empty()) line += (line.empty() ? "" : "\n") + general;

  // While a host has yet to decide, the comments gathered above stay unseen, since they would tell
  // right from wrong too early. If points are held, the line names them and the title names none;
  // otherwise the title shows the points already given.
  if (last.review == QuizAnswer::Pending) {
    const std::string title = QueltLoc::Get("quiz.play.sent");
    return DrawPending(parent, "hourglass_empty", last.held > 0 ? title : WithPoints(title, last.points),
                       last.held > 0 ? QueltLoc::Get("quiz.play.sentHeld", {QuizVerdict::Points(last.held)})
                                     : QueltLoc::Get("quiz.play.reviewPending"));
  }
  // Unchecked text gets the neutral card with its comment. A skipped one goes on to the banner,
  // which says that it wasn't answered.
  if (item.type == "text" && FreeText::Check(item) == FreeText::None && !last.skipped) {
    DrawPending(parent, "check_circle", WithPoints(QueltLoc::Get("quiz.play.sentDone"), last.points), line);
    return DrawTip(parent, item, attempt.language);
  }
  Banner banner{.line = std::move(line)};
  // Skipped is asked before right, and right before the share, so the share decides just between
  // partly and wrong. With partial scoring on, a share of 0.5 is named as a percentage; without it
  // the title says no number.
  const float share = ShareOf(*type, item, last);
  if (last.skipped) {
    banner.look = Look::None;
    banner.title = QueltLoc::Get("quiz.play.notAnswered");
  } else if (last.right) {
    banner.look = Look::Right;
    banner.title = QueltLoc::Get("quiz.play.right");
  } else if (share > LeastShare) {
    banner.look = Look::Partly;
    banner.title = item.options.partial ? QueltLoc::Get("quiz.play.partlyShare", {QueltNumbers::Percent(share)})
                                        : QueltLoc::Get("quiz.play.partlyOnly");
  } else {
    banner.title = QueltLoc::Get("quiz.play.wrong");
  }
  banner.title = WithPoints(std::move(banner.title), last.points);
  // The right words need three things: a question type that can say them, a caller that allows it,
  // and an answer that wasn't right. A skipped answer can show them too.
  if (const auto* shows = dynamic_cast<const IShowsRight*>(type); shows && showRight && !last.right)
    banner.rightWords = shows->RightWords(item, attempt.language);
  Draw(parent, banner);
  DrawTip(parent, item, attempt.language);
}

}  // namespace

// Results keep two decimals, rankings all: without them first, the same 18.749 points were 18.8 here and 18.7 there.
std::string QuizVerdict::Points(double points) { return QueltNumbers::Say(Numbers::Round(points, 2), "0.#"); }

// A quiz without points has a total of 0, so it is told as right answers out of those asked, such
// as 3 of 5, instead of "0 / 0".
std::string QuizVerdict::Score(const QuizResult& result) {
  if (result.total <= 0) return QueltLoc::Plural("quiz.end.right", result.right, {result.right, result.asked});
  return Points(static_cast<float>(result.score)) + " / " + Points(result.total);
}

// An empty string means that there is no mark to show; Standing relies on it to leave out the
// separator.
std::string QuizVerdict::Mark(const QuizResult& result) {
  switch (result.Verdict()) {
    case QuizResult::Mark::Passed: return QueltLoc::Get("quiz.end.passed");
    case QuizResult::Mark::Waiting: return QueltLoc::Get("quiz.end.waitingPill");
    case QuizResult::Mark::NotPassed: return QueltLoc::Get("quiz.end.notPassed");
    case QuizResult::Mark::None: break;
  }
  return {};
}

std::string QuizVerdict::Standing(const QuizResult& result) {
  const std::string mark = Mark(result);
  return Score(result) + (mark.empty() ? "" : "  ·  " + mark);
}

// Draws nothing before the first answer. Marking goes before the attempt's step, so the count of
// mistakes shows whatever step the attempt is at.
void QuizVerdict::Draw(Node& parent, const QuizAttempt& attempt, const QuizItem& item, bool marking, bool showRight) {
  const QuizAnswer* last = attempt.LastAnswer();
  if (!last) return;
  if (marking) {
    const int mistakes = QuestionTypes::Get(item.type)->Grade(item, last->answer).mistakes;
    // The namespace is named because a plain Draw would find this class's own method and not the
    // one that takes a Banner.
    return Creator::Draw(parent, {.title = QueltLoc::Plural("quiz.play.marked", mistakes, {mistakes}),
                                  .line = QueltLoc::Get("quiz.play.marked.line"),
                                  .small = Tries(attempt, item, *last)});
  }
  if (attempt.Now() == Step::TryAgain) {
    // The comments on a wrong pick can give the answer away, so they show before the next try just
    // where the question asks for it.
    const std::string why =
        item.options.explainTries ? WordFeedback(item, last->answer, attempt.language) : std::string();
    return Creator::Draw(
        parent, {.title = QueltLoc::Get("quiz.play.tryAgain"), .line = why, .small = Tries(attempt, item, *last)});
  }
  // In a live run nobody learns what is right before the others have answered.
  const bool open = attempt.Live() && attempt.run->phase == QuizRunState::Question;
  if (attempt.ShowsFeedback() && !open) DrawResult(parent, attempt, item, *last, showRight);
}

}  // namespace Quelt::Creator
