/*
 * Shows what people did in one quiz in a window that looks for news by itself, and writes the same
 * data to a CSV file. Opening a quiz resets the state and starts a load, which fetches pages of
 * events, puts them into history_, redraws, and then brings the other versions of the quiz that
 * the answers refer to. Drawing fetches nothing: it builds the window from quiz_, history_ with
 * its filter, picked_ and problem_. The controls change the filter or picked_ and ask for a
 * redraw. Whatever waits for the server checks afterwards that its quiz is still the open one.
 */
#include "app/activity/quizzes/results/QuizResults.h"

#include <ranges>
#include <set>

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/files/CsvWriter.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/people/players/PlayerFace.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "rooms/web/UrlPart.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;
using Attempt = QuizHistory::Attempt;
using Happened = QuizHistory::Event;

namespace {

// The detail has the higher order, as it opens from the results window while that one is still
// shown.
constexpr int ResultsOrder = 29005, DetailOrder = 29007;
constexpr size_t MostBars = 8, MostVersions = 12;
constexpr float Face = 30;                                                  // beside a name
// Weights, not pixels: they add up to 7.3, so the person gets about 1.9 / 7.3 = 26 % of the width
// that is left to share.
constexpr std::array<float, 6> Widths{1.9f, 1.5f, 1.5f, 0.7f, 0.7f, 1.0f};  // of the columns of people

// Each character that is neither letter nor digit becomes one underscore, so "Unit 1/2" gives
// "Unit_1_2". Nothing is dropped, so the result is empty just where the name is.
std::string FileNameOf(const std::string& name) {
  std::string safe;
  for (const char32_t character : Text::Characters(name))
    Text::Add(safe, Text::IsLetter(character) || Text::IsDigit(character) ? character : U'_');
  return safe.empty() ? "quiz" : safe;
}

::Label& Short(::Label& label) { return label.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis); }

}  // namespace

// ---- loading

Task<> QuizResults::Read(std::string quiz) { Open(co_await QuizLibrary::Resolve(std::move(quiz))); }

// Without a quiz, the window stays as it was. One instance is made at the first call and serves
// all later quizzes, so Begin has to reset whatever belonged to the one before.
void QuizResults::Open(QuizAttempt::Quiz quiz) {
  if (!quiz) return;
  if (!instance_) instance_ = Scenes::Kept().Add("QueltQuizResults").Add<QuizResults>();
  instance_->Begin(std::move(quiz));
}

// The new history_ also drops the filter and the versions, which mean nothing in another quiz.
// problem_ is not reset here because Load(false) does that before it draws.
void QuizResults::Begin(QuizAttempt::Quiz quiz) {
  quiz_ = std::move(quiz);
  history_ = {};
  picked_.clear();
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltQuizResults", "quiz.results.title", 1040, 740, true, ResultsOrder);
    // Closing only hides the window, so the modal and this listener are made once and used again
    // for the next quiz.
    modal_->Closing.Listen(this, [this] { modal_->Show(false); });
  }
  modal_->Kicker(quiz_->Name());
  modal_->Show(true);
  // OnFrame puts the component to rest once the window is hidden. Without waking it here, a window
  // opened again would no longer refresh by itself.
  Wake();
  Load(false).Forget();
}

// Reads page after page until the server names no further one, the limit is reached or a request
// fails. It is static and touches no state of the window, so the export can use it with a limit of
// its own.
Task<QuizResults::Fetched> QuizResults::Fetch(std::string quiz, int pages) {
  Fetched fetched;
  std::set<std::string> known;  // new ones come in front, and push others to the next page
  std::string after;
  for (int page = 1; page <= pages; ++page) {
    const std::string route = "Results/events?sys=quiz&ref=" + quiz + "&limit=" + std::to_string(PageSize) +
                              (after.empty() ? "" : "&after=" + UrlPart(after));
    const QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Get(route);
    if (!reply.ok) {
      Log::Warning("[Quiz] results could not be read: " + std::to_string(reply.status) + " " + reply.reason);
      // What was read before the failure stays in fetched.events beside the problem, and the
      // caller decides: the window shows the problem instead of figures, and the export writes no
      // file.
      fetched.problem = reply.status == 403 ? "quiz.results.forbidden" : "quiz.results.failed";
      break;
    }
    std::vector<Happened> events = QuizHistory::Read(reply.data);
    after = TextOf(reply.body, "after");
    for (Happened& event : events) {
      // insert reports false for an id seen on an earlier page, so an event that was pushed along
      // is counted once. The id is read before the event is moved away.
      if (known.insert(TextOf(event.all, "eid")).second) fetched.events.push_back(std::move(event));
    }
    // Asking again with an empty mark would begin at the first page once more.
    if (after.empty()) break;
  }
  co_return fetched;
}

// A loud load empties the window and says that it is loading. A quiet one, from OnFrame, leaves
// everything in place and changes it only if it brings something different.
Task<> QuizResults::Load(bool quietly) {
  // quiz_ may be replaced during the wait, so the quiz that this load is for is held here and
  // compared afterwards.
  const QuizAttempt::Quiz asked = quiz_;
  loading_ = true;
  if (!quietly) {
    problem_.clear();
    history_.events.clear();
    Draw();
  }
  // Counted from the start of the request, not its end. A load begun at second 100 sets the next
  // look to 115; if its reply takes until 118, the next one starts with the following frame.
  nextLook_ = Clock::RealTime() + RefreshEvery;
  Fetched fetched = co_await Fetch(asked->id, MostPages);
  // If another quiz was opened meanwhile, loading_ is left alone too: it then belongs to the load
  // that Begin started for that quiz.
  if (Ended() || quiz_ != asked) co_return;
  loading_ = false;
  // A failed look in the background does not replace figures that are already shown. nextLook_ has
  // moved on, so it is tried again later.
  if (quietly && !fetched.problem.empty()) co_return;
  // Compared by id and in order, so a single new event in front is enough to differ. With equal
  // lists there is no redraw, and whoever reads the window is not disturbed.
  const auto same = [](const Happened& a, const Happened& b) { return PartOf(a.all, "eid") == PartOf(b.all, "eid"); };
  if (quietly && std::ranges::equal(fetched.events, history_.events, same)) co_return;
  problem_ = fetched.problem;
  history_.events = std::move(fetched.events);
  // Figures appear before the other versions arrive, since each of those may need a request of its
  // own. BringVersions redraws when it has brought any.
  Redraw();
  co_await BringVersions();
}

// Answers are read with the questions as they were asked.
Task<> QuizResults::BringVersions() {
  const QuizAttempt::Quiz asked = quiz_;
  // Sorted from the highest down, so that the limit leaves out the oldest. If versions 1 to 15 are
  // missing and none is held yet, 15 down to 4 are brought and 1 to 3 are not.
  std::set<int, std::greater<>> missing;
  for (const Happened& event : history_.events) {
    const int version = IntOf(event.all, "ver");
    if (version > 0 && !history_.versions.contains(version)) missing.insert(version);
  }
  bool news = false;
  for (const int version : missing) {
    // Counts what earlier loads brought as well, because history_.versions lasts until Begin.
    if (history_.versions.size() >= MostVersions) break;
    // The version that is open needs no request.
    QuizAttempt::Quiz quiz = version == asked->version
                                 ? asked
                                 : co_await QuizLibrary::Library().Resolve(asked->id + "@" + std::to_string(version));
    if (Ended() || quiz_ != asked) co_return;
    news = news || quiz != asked;
    // Whatever came back is stored under its number, so the next load does not ask for that
    // version again.
    history_.versions[version] = std::move(quiz);
  }
  if (news) Redraw();
}

// Runs only while the window is shown; Begin wakes it again. loading_ keeps a second look from
// starting while a slow one is still under way.
void QuizResults::OnFrame() {
  if (!modal_ || !modal_->IsShown()) return Rest();
  if (!loading_ && Clock::RealTime() >= nextLook_) Load(true).Forget();
}

// ---- the window

// Not while somebody has a list open.
void QuizResults::Redraw() { modal_->Refill({this, &QuizResults::Draw}); }

// Builds body and footer anew each time, so nothing may hold on to a control from an earlier
// drawing. The attempts are worked out once and handed to all parts, which therefore agree with
// each other. Loading comes before a problem, and a problem before an empty list, so one state is
// shown at a time.
void QuizResults::Draw() {
  Node &body = modal_->body->node(), &footer = modal_->footer->node();
  CreatorUI::Clear(body);
  CreatorUI::Clear(footer);
  const Attempts attempts = history_.Attempts();
  const QuizHistory::Filter& filter = history_.filter;
  const bool filtered = filter.scene || !filter.session.empty() || filter.days;
  // A filter that leaves few attempts or none must not take its own lists away, or nobody could
  // undo it. With a problem the row is needed for its refresh button.
  if (CreatorUI::IsLong(attempts.size()) || filtered || !problem_.empty()) DrawFilters(body);
  const auto say = [&](const char* icon, const std::string& key) {
    CreatorUI::EmptyState(body, icon, key, key + ".line", 420);
    DrawFooter(false);
  };
  if (loading_) return say("refresh", "quiz.results.loading");
  if (!problem_.empty()) return say("warning", problem_);
  // Tells a quiz without any events from one where the current choice of filters leaves nothing.
  if (attempts.empty()) return say("timeline", history_.events.empty() ? "quiz.results.none" : "quiz.results.noneHere");
  DrawTiles(body, attempts);
  Box& columns = CreatorUI::Row(body, "Columns", 16, -1, Align::UpperLeft);
  Box& left = CreatorUI::Column(columns, "ByQuestion", 6, {0, 10, 0, 0});  // the bar of its list keeps off the card
  Factory::Size(left, 10, -1, 1.2f).SetMinWidth(10);
  Box& card = CreatorUI::Card(columns, "Picked", ColorRole::SurfaceSunken, 14, 16, 10);
  Factory::Size(card, 10, -1, 1).SetMinWidth(10);
  // This has to come before DrawPicked, because it chooses a question in picked_ when there is
  // none yet.
  DrawQuestions(left.node(), attempts);
  DrawPicked(card.node());
  DrawPeople(body, attempts);
  DrawFooter(true);
}

// There is no export where the window shows no figures. The close button hides the window, as it
// is kept for the next time.
void QuizResults::DrawFooter(bool canExport) {
  Node& footer = modal_->footer->node();
  if (canExport) {
    CreatorUI::Button(footer, "quiz.results.export", ButtonVariant::Secondary, "download", {this, &QuizResults::Export},
                      ControlSize::Medium, "quiz.results.export.tip");
  }
  CreatorUI::Spring(footer);
  CloseButton(footer, {this, [this] { modal_->Show(false); }});
}

void QuizResults::DrawFilters(Node& body) {
  Box& row = CreatorUI::Row(body, "Filters", 10, 40);
  QuizHistory::Filter& filter = history_.filter;
  // Runs the setter first and then redraws, so that the new drawing already sees the changed
  // filter.
  const auto choose = [&](std::vector<std::string> names, size_t chosen, float width, std::function<void(size_t)> set) {
    CreatorUI::Dropdown(row, names, static_cast<int>(chosen),
                        {this,
                         [this, set = std::move(set)](int index) {
                           set(static_cast<size_t>(index));
                           Redraw();
                         }},
                        UI::QueltPhoneSize::IsPhone() ? 1.2f * width : width);
  };
  const std::vector<int64_t> scenes = history_.Scenes();
  std::vector<std::string> names{QueltLoc::Get("quiz.results.allScenes")};
  for (const int64_t scene : scenes) names.push_back(SceneOf(scene));
  const auto scene = std::ranges::find(scenes, filter.scene);
  // Entry 0 is "all", so places are shifted by one. With scenes {7, 9} and a filter of 9, entry 2
  // is chosen, and choosing entry 2 again gives scenes[1] = 9. A scene that is no longer listed
  // shows as entry 0.
  choose(names, scene == scenes.end() ? 0 : static_cast<size_t>(scene - scenes.begin()) + 1, 200,
         [=, this](size_t index) {
           // The setter has its own copy of the scenes, so a later load cannot shift the places.
           // The filter is changed through history_, since the capture by value would only copy
           // the local one.
           history_.filter.scene = index ? scenes[index - 1] : 0;
           // The session chosen before may belong to another scene, and the two together would
           // then match nothing.
           history_.filter.session.clear();
         });
  const auto sessions = history_.Sessions();
  names = {QueltLoc::Get("quiz.results.allSessions")};
  size_t chosen = 0;
  for (const auto& [id, begun] : sessions) {
    names.push_back(QueltLoc::Get("quiz.results.session", {UI::QueltDates::DayTime(begun)}));
    if (id == filter.session) chosen = names.size() - 1;
  }
  choose(names, chosen, 240,
         [=, this](size_t index) { history_.filter.session = index ? sessions[index - 1].first : std::string(); });
  // These words have to stand in the order of QuizHistory::Periods, as the place in one list is
  // used as the place in the other.
  names.clear();
  for (const char* period : {"all", "today", "week", "month"})
    names.push_back(QueltLoc::Get("quiz.results.period." + std::string(period)));
  const auto period = std::ranges::find(QuizHistory::Periods, filter.days) - QuizHistory::Periods.begin();
  choose(names, static_cast<size_t>(period), 180,
         [this](size_t index) { history_.filter.days = QuizHistory::Periods[index]; });
  CreatorUI::Spring(row);
  CreatorUI::IconButton(row, "Refresh", "refresh", "quiz.results.refresh.tip", {this, &QuizResults::Refresh},
                        ControlSize::Small, ButtonVariant::Secondary);
}

// Unfinished attempts count only in the first tile. Averages and the pass rate are taken over
// finished ones, so that somebody who left early does not pull them down.
void QuizResults::DrawTiles(Node& body, const Attempts& attempts) {
  Box& row = CreatorUI::Row(body, "Tiles", 10);
  row.node().Get<RowLayout>()->SetExpand(true, true);
  int finished = 0, judged = 0, passed = 0;
  double score = 0, reachable = 0, ms = 0;
  for (const Attempt& attempt : attempts) {
    if (!attempt.finish) continue;
    ++finished;
    score += attempt.Score();
    // An attempt can have its own reachable total; where it has none, that of the open quiz is
    // used.
    reachable += attempt.Reachable().value_or(quiz_->TotalPoints());
    ms += static_cast<double>(attempt.Ms());
    const QuizResult::Mark mark = attempt.Mark();
    // Attempts that still wait for a host are neither passed nor failed and stay out of the rate.
    // With 6 passed, 2 not passed and 2 waiting it is 6 / 8 = 75 %, not 60 %.
    judged += mark == QuizResult::Mark::Passed || mark == QuizResult::Mark::NotPassed;
    passed += mark == QuizResult::Mark::Passed;
  }
  CreatorUI::StatTile(row, std::to_string(attempts.size()), "quiz.results.tile.attempts",
                      QueltLoc::Get("quiz.results.tile.finished", {finished}));
  if (quiz_->HasPoints()) {
    // The dash for no finished attempts also avoids a division by zero; the other tiles do the
    // same.
    const std::string average = finished ? QuizVerdict::Points(static_cast<float>(score / finished)) + " / " +
                                               QuizVerdict::Points(static_cast<float>(reachable / finished))
                                         : "-";
    CreatorUI::StatTile(row, average, "quiz.results.tile.average");
    if (quiz_->settings.passMark > 0) {
      CreatorUI::StatTile(
          row, judged ? QueltNumbers::Percent(static_cast<float>(passed) / static_cast<float>(judged)) : "-",
          "quiz.results.tile.passed", QueltLoc::Get("quiz.results.tile.passMark", {quiz_->settings.passMark}));
    }
  }
  CreatorUI::StatTile(row, finished ? QuizHistory::Duration(static_cast<int64_t>(ms / finished)) : "-",
                      "quiz.results.tile.time");
}

// ---- questions

void QuizResults::DrawQuestions(Node& column, const Attempts& attempts) {
  CreatorUI::Overline(column, "quiz.results.byQuestion");
  struct Row {
    const QuizItem* item;
    int answers = 0, right = 0;
    bool graded = false, given = false;  // where all passed it over or ran out of time, nobody knows how hard it is
    // -1 says that there is no share to show. given is set only after answers was raised, so the
    // division never meets zero; 3 right out of 4 give 0.75.
    float Share() const { return graded && given ? static_cast<float>(right) / static_cast<float>(answers) : -1; }
  };
  std::vector<Row> rows;
  for (const QuizItem* item : quiz_->Questions()) {
    Row row{.item = item, .graded = quiz_->IsGraded() && QuestionTypes::IsGraded(item->type)};
    for (const Attempt& attempt : attempts) {
      const auto answer =
          std::ranges::find_if(attempt.answers, [&](const Happened* one) { return history_.IsOf(*one, *item); });
      if (answer == attempt.answers.end()) continue;
      const Json& data = (*answer)->data();
      ++row.answers;
      row.given = row.given || !PartOf(data, "answer").is_null();
      // An answer without a verdict counts as right. One that became right at the second try has
      // tries = 2 and does not, since the share is about first tries; without the number, one try
      // is assumed.
      row.right += history_.Right(attempt, **answer).value_or(true) && IntOf(data, "tries", 1) < 2;  // at the first try
    }
    rows.push_back(row);
  }
  // Points into rows, which is complete by now; adding a row after this could move them. Among
  // equal shares the first question stays the hardest.
  const Row* hardest = nullptr;
  for (const Row& row : rows) {
    if (row.Share() >= 0 && (!hardest || row.Share() < hardest->Share())) hardest = &row;
  }
  // Only when the picked question is not in the quiz, so a choice outlasts each refresh. The
  // hardest comes first, then the first question that was really answered, then the first of all.
  if (!quiz_->Item(picked_)) {
    const auto answered = std::ranges::find_if(rows, &Row::given);
    picked_ = hardest                  ? hardest->item->id
              : answered != rows.end() ? answered->item->id
              : rows.empty()           ? std::string()
                                       : rows[0].item->id;
  }
  CreatorUI::List list = CreatorUI::Scroll(column, "Questions");
  list.content.node().Get<ColumnLayout>()->SetSpacing(4);
  // A row takes 48 and its gap 4. Three rows give 3 * 52 + 8 = 164; six would give 320 and are
  // held at 300, and the rest scrolls.
  Factory::Size(list.view, -1, std::min(static_cast<float>(rows.size()) * 52 + 8, 300.0f), 1);
  for (size_t i = 0; i < rows.size(); ++i) {
    const Row& row = rows[i];
    const bool chosen = row.item->id == picked_;
    const float share = row.Share();
    // The button keeps the id and not the row, because rows is gone when this drawing ends.
    QueltButton& button = CreatorUI::Button(list.content, "", ButtonVariant::Secondary, "",
                                            {this,
                                             [this, id = row.item->id] {
                                               picked_ = id;
                                               Redraw();
                                             }},
                                            ControlSize::Medium, share >= 0 ? "quiz.results.share.tip" : "");
    button.SetSelected(chosen);
    UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Row);
    Node& node = button.node();
    node.name = "Q_" + row.item->id;
    Factory::FillWidth(button);
    node.Need<LayoutSize>().SetMinHeight(48);
    const std::string text = QuestionTypes::Say(row.item->text, QueltLoc::Language());
    // Short turns tags off and sets a single line; only the wrapping is then allowed again, up to
    // two lines.
    Short(*button.label)
        .SetWrap(true)
        .SetMaxLines(2)
        .SetAlign(AlignX::Left, AlignY::Middle)
        .SetText(std::to_string(i + 1) + ".  " + (text.empty() ? QueltLoc::Get("quiz.question.empty") : text));
    Factory::Size(*button.label, -1, -1, 1).SetMinWidth(10);
    // Where even the lowest share is 1, everyone was right at the first try and no question
    // deserves the warning.
    if (&row == hardest && share < 1) {
      const Color warning = CreatorUI::C(ColorRole::Warning);
      CreatorUI::Pill(node, QueltLoc::Get("quiz.results.hardest"), warning.WithAlpha(0.2f), warning);
    }
    // Three cases: nobody gave an answer, the question has no grading and shows a count, or it
    // shows its share. A share of 0.4 reads as 40 % and, being below half, in the colour of
    // danger.
    const std::string words = !row.given  ? QueltLoc::Get("quiz.results.noAnswers")
                              : share < 0 ? QueltLoc::Plural("quiz.results.answers", row.answers, {row.answers})
                                          : QueltNumbers::Percent(share);
    ::Label& value = CreatorUI::Words(node, words, TextRole::BodyStrong,
                                      share >= 0 && share < 0.5f ? ColorRole::Danger : ColorRole::TextSecondary);
    value.SetWrap(false).SetAlign(AlignX::Right, AlignY::Middle);
    Factory::Size(value, std::max(110.0f, std::ceil(value.Preferred().x)), 22, 0);
  }
}

void QuizResults::DrawPicked(Node& card) {
  const QuizItem* item = quiz_->Item(picked_);
  const IQuestionType* type = item ? QuestionTypes::Get(item->type) : nullptr;
  if (!type) return (void)CreatorUI::Hint(card, "quiz.results.pickQuestion");
  CreatorUI::Overline(card, "quiz.results.answersTo");
  CreatorUI::Words(card, QuestionTypes::Say(item->text, QueltLoc::Language()), TextRole::BodyStrong)
      .SetTags(false)
      .SetWrap(true);
  std::vector<Json> answers;
  // This goes through the events and not the attempts, so the filter has to be asked here with
  // Keeps. Skipped answers are left out, while the list of questions counts them, so the two
  // numbers can differ.
  for (const Happened& event : history_.events) {
    const Json& answer = PartOf(event.data(), "answer");
    if (event.type == "answer" && !answer.is_null() && history_.Keeps(event) && history_.IsOf(event, *item))
      answers.push_back(answer);
  }
  if (answers.empty()) return (void)CreatorUI::Hint(card, "quiz.results.noAnswers");
  const int count = static_cast<int>(answers.size());
  CreatorUI::Words(card, QueltLoc::Plural("quiz.results.answers", count, {count}), TextRole::Caption,
                   ColorRole::TextSecondary);
  std::vector<QuizBar> bars = type->Summary(*item, answers, QueltLoc::Language());
  if (bars.empty()) return (void)CreatorUI::Hint(card, "quiz.results.noChart");
  // Only the first bars are kept, but count still covers all answers.
  if (bars.size() > MostBars) bars.resize(MostBars);
  QuestionTypes::Bars(card, bars, count);
}

// ---- people

std::string QuizResults::SceneOf(int64_t scene) const {
  const std::string name = history_.SceneName(scene);
  return name.empty() ? QueltLoc::Get("quiz.results.scene", {scene}) : name;
}

std::string QuizResults::PersonOf(const Attempt& attempt) const {
  // The setting of the quiz comes before the name, so a name that was recorded is still not shown
  // in an anonymous quiz.
  if (quiz_->Anonymous() || !attempt.user) return QueltLoc::Get("quiz.anonymous");
  return attempt.name.empty() ? QueltLoc::Get("quiz.results.user", {*attempt.user}) : attempt.name;
}

// Head and rows both go through here and share Widths, which keeps the columns in line.
void QuizResults::DrawCells(Node& row, bool head, const std::array<std::string, 6>& texts) {
  for (size_t i = 0; i < texts.size(); ++i) {
    ::Label& cell = CreatorUI::Words(row, texts[i],
                                     head     ? TextRole::Caption
                                     : i == 0 ? TextRole::BodyStrong
                                              : TextRole::BodySmall,
                                     head || i > 0 ? ColorRole::TextSecondary : ColorRole::TextPrimary);
    Factory::Size(Short(cell), 10, 22, Widths[i]).SetMinWidth(10);
  }
}

void QuizResults::DrawPeople(Node& body, const Attempts& attempts) {
  CreatorUI::Overline(body, "quiz.results.people");
  std::array<std::string, 6> names;
  // The order of these columns has to match Widths and the cells that each row passes below.
  size_t at = 0;
  for (const char* column : {"person", "where", "when", "score", "time", "result"})
    names[at++] = QueltLoc::Get("quiz.results.col." + std::string(column));
  Box& head = CreatorUI::Row(body, "Head", 10, 22);
  // The head begins where the names do: 14 for the edge, 30 for the face and 10 for the gap make
  // 54. An anonymous quiz has no faces, so there it is 14.
  head.node().Get<RowLayout>()->SetPadding({quiz_->Anonymous() ? 14 : 14 + Face + 10, 14, 0, 0});
  DrawCells(head.node(), true, names);
  for (size_t i = 0; i < std::min(attempts.size(), PeopleShown); ++i) {
    const Attempt& attempt = attempts[i];
    // An attempt holds pointers to events, which a later load replaces. So the button remembers
    // what tells the attempt apart and looks it up again when pressed; if it is no longer there,
    // nothing opens.
    const auto show = [this, key = attempt.who, first = attempt.first, name = attempt.name] {
      for (const Attempt& now : history_.Attempts()) {
        if (now.who == key && now.first == first && now.name == name) return ShowAttempt(now);
      }
    };
    QueltButton& button = CreatorUI::Button(body, "", ButtonVariant::Secondary, "", {this, show}, ControlSize::Medium,
                                            "quiz.results.row.tip");
    button.node().name = "Attempt";
    button.label->node().SetActive(false);
    Factory::FillWidth(button);
    button.node().Get<RowLayout>()->SetPadding({14, 14, 4, 4}).SetSpacing(10);
    std::string person = PersonOf(attempt);
    if (attempt.number > 1) person += " (" + QueltLoc::Get("quiz.results.attemptN", {attempt.number}) + ")";
    const QuizResult::Mark mark = attempt.Mark();
    // Not having finished comes before any mark. The last case is an attempt that finished without
    // one of the three marks.
    const std::string result = !attempt.finish                       ? "quiz.results.result.unfinished"
                               : mark == QuizResult::Mark::Passed    ? "quiz.end.passed"
                               : mark == QuizResult::Mark::Waiting   ? "quiz.end.waitingPill"
                               : mark == QuizResult::Mark::NotPassed ? "quiz.end.notPassed"
                                                                     : "quiz.results.result.finished";
    // Somebody without a user gets an empty space as wide as a face, or the columns of that row
    // would move to the left.
    const bool isNamed = !quiz_->Anonymous() && attempt.user;
    if (isNamed)
      PlayerFace::AddFor(button.node(), std::to_string(*attempt.user), PersonOf(attempt), Face);
    else if (!quiz_->Anonymous())
      Factory::Size(Factory::Rect(button, "NoFace"), Face, 1, 0);
    DrawCells(button.node(), false,
              {person, SceneOf(attempt.scene), UI::QueltDates::DayTime(attempt.first),
               quiz_->HasPoints() ? QuizVerdict::Points(attempt.Score()) : "-", QuizHistory::Duration(attempt.Ms()),
               QueltLoc::Get(result)});
  }
  if (attempts.size() > PeopleShown) CreatorUI::Hint(body, "quiz.results.more", {PeopleShown, attempts.size()});
}

// ---- one attempt

std::string QuizResults::QuestionOf(const Happened& answer) const {
  // The question as it was asked comes first, then the one in the open quiz, and at last the bare
  // id. An older version may not have arrived yet or lie beyond the limit.
  const QuizItem* item = history_.Asked(answer);
  if (!item) item = quiz_->Item(answer.q());
  return item ? QuestionTypes::Say(item->text, QueltLoc::Language()) : answer.q();
}

// Takes the history as a parameter because the export works on a copy of its own. Without a
// decision the text is empty; a decision that does not accept asks for another go, with the host's
// note if there is one.
std::string QuizResults::DecisionOf(const QuizHistory& history, const Attempt& attempt, const Happened& answer) const {
  const Happened* decision = history.Decision(attempt, answer);
  if (!decision) return {};
  if (FlagOf(decision->data(), "accepted")) return QueltLoc::Get("quiz.results.decision.accepted");
  const std::string note = TextOf(decision->data(), "note");
  const std::string redo = QueltLoc::Get("quiz.results.decision.redo");
  return note.empty() ? redo : QueltLoc::Get("common.labelValue", {redo, note});
}

// Everything is turned into text at once and no pointer to the attempt is kept, so a refresh
// behind this window does not affect it.
void QuizResults::ShowAttempt(const Attempt& attempt) {
  detail_ = CreatorUI::MakeModal("QueltQuizAttempt", "", 680, attempt.answers.size() < 7 ? 0 : 620, true, DetailOrder);
  // Unlike the results window, this one is given up on closing and made anew for each attempt.
  detail_->Closing.Listen(this, [this] { detail_ = nullptr; });
  detail_->title->SetText(PersonOf(attempt));
  detail_->Kicker(SceneOf(attempt.scene) + "  ·  " + UI::QueltDates::DayTime(attempt.first));
  Node &body = detail_->body->node(), &footer = detail_->footer->node();
  if (quiz_->HasPoints()) {
    CreatorUI::Label(body, "quiz.results.detail.score", TextRole::BodyStrong, ColorRole::TextPrimary,
                     {QuizVerdict::Points(attempt.Score()), QuizVerdict::Points(quiz_->TotalPoints()),
                      QuizHistory::Duration(attempt.Ms())});
  }
  for (const Happened* answer : attempt.answers) DrawAnswer(body, attempt, *answer);
  CreatorUI::Spring(footer);
  CloseButton(footer, {this, [this] { detail_ = nullptr; }});
  detail_->Show(true);
}

void QuizResults::DrawAnswer(Node& body, const Attempt& attempt, const Happened& answer) {
  const Json& data = answer.data();
  Box& card = CreatorUI::Card(body, "Answer", ColorRole::SurfaceSunken, 12, 12, 4);
  Box& top = CreatorUI::Row(card, "Top", 8, 22);
  // Without a verdict there is no icon, rather than a wrong one.
  if (const auto right = history_.Right(attempt, answer))
    CreatorUI::Icon(top, *right ? "check_circle" : "close", 18, *right ? ColorRole::Success : ColorRole::Danger);
  Factory::Size(Short(CreatorUI::Words(top, QuestionOf(answer), TextRole::BodyStrong)), -1, 22, 1).SetMinWidth(10);
  if (quiz_->IsGraded())
    CreatorUI::Words(top, QuizVerdict::Points(history_.Points(attempt, answer)), TextRole::BodyStrong);
  const Json& given = PartOf(data, "answer");
  const bool none = FlagOf(data, "skipped") || given.is_null();
  // The text that came with the answer is preferred; without it the answer is shown as JSON.
  CreatorUI::Words(card, none ? QueltLoc::Get("quiz.play.notAnswered") : TextOf(data, "text", WriteJson(given, true)),
                   TextRole::BodySmall, ColorRole::TextSecondary)
      .SetTags(false)
      .SetWrap(true);
  if (const std::string decision = DecisionOf(history_, attempt, answer); !decision.empty())
    CreatorUI::Words(card, decision, TextRole::Caption, ColorRole::Info).SetTags(false).SetWrap(true);
}

// ---- as a file

// With everything that was ever answered, not just what the window shows.
Task<> QuizResults::WriteFile() {
  // Works on copies, since the window may load, filter or change its quiz while the rest is being
  // fetched.
  const QuizAttempt::Quiz quiz = quiz_;
  QuizHistory history = history_;
  // With 500 * 10 = 5000 events the window has reached its own limit and there may be more, so
  // they are read anew with practically no limit on the pages.
  if (std::ssize(history.events) >= PageSize * MostPages) {
    Fetched all = co_await Fetch(quiz->id, std::numeric_limits<int>::max());
    if (Ended() || quiz_ != quiz) co_return;
    // No file at all is better than one that looks complete but ends at the page that failed.
    if (!all.problem.empty()) co_return UI::QueltToasts::ShowKey(all.problem, UI::ToastKind::Error);
    history.events = std::move(all.events);
  }
  UI::CsvWriter table;
  // These sixteen headings have to keep the order of the sixteen cells added per answer below.
  table.Row("quiz", "version", "launch", "scene", "session", "person", "question id", "question name", "type", "answer",
            "right", "points", "time ms", "host decision", "attempt", "finished at");
  Attempts attempts = history.Attempts();
  // One line per answer, so what belongs to the attempt repeats on each. The attempts run in the
  // opposite order to the window.
  for (const Attempt& attempt : attempts | std::views::reverse) {
    for (const Happened* answer : attempt.answers) {
      const Json& data = answer->data();
      // This can be null when the version is not at hand; name and type then come from the event
      // itself.
      const QuizItem* item = history.Asked(*answer);
      const auto right = history.Right(attempt, *answer);
      const Json& given = PartOf(data, "answer");
      const std::string name = item ? item->name.value_or("") : "";
      table.Add(quiz->Name());
      table.Add(IntOf(answer->all, "ver"));
      table.Add(attempt.run);
      table.Add(attempt.scene);
      table.Add(attempt.session);
      // The cell stays empty here, where the window would write a word for an anonymous person.
      table.Add(quiz->Anonymous() || !attempt.user ? std::string() : PersonOf(attempt));
      table.Add(answer->q());
      table.Add(name.empty() ? TextOf(data, "name") : name);
      table.Add(TextOf(data, "qtype", item ? item->type : ""));
      table.Add(TextOf(data, "text", given.is_null() ? "" : WriteJson(given)));
      // An empty cell says that there is no verdict, which differs from "no".
      table.Add(right ? *right ? "yes" : "no" : "");
      table.AddNumber(history.Points(attempt, *answer), "0.##");
      table.Add(AsWhole(PartOf(data, "ms")).value_or(0));
      table.Add(DecisionOf(history, attempt, *answer));
      table.Add(attempt.number);
      // Written in UTC, while the date in the file name is the local one.
      table.Add(attempt.finish ? Dates::Utc(attempt.finish->at) : std::string());
      table.EndRow();
    }
  }
  table.Save(FileNameOf(quiz->Name()) + "_results_" + Dates::FormatLocal(Dates::Now(), "yyyy-MM-dd") + ".csv",
             Action<const std::string&>([](const std::string& path) {
               // An empty path brings no notice. The notice names the part after the last slash;
               // without a slash, rfind gives npos, and adding 1 makes 0, so the whole path is
               // shown.
               if (!path.empty())
                 UI::QueltToasts::ShowKeyWith("quiz.results.exported", UI::ToastKind::Success,
                                              {path.substr(path.rfind('/') + 1)});
             }));
}

}  // namespace Quelt::Creator
