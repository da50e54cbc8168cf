/*
 * Builds downloads from a past session: a CSV table in one of three shapes, or a PDF with a block
 * for each learner. Csv() names and saves what Table() returns, and Table() fetches the events,
 * lets the session add quizzes from them and hands both to one of three writers. The writers fill
 * cells from left to right, so titles and rows must take the same columns under the same
 * conditions. Pdf() fetches no events and works from the session as it is given.
 */
#include "app/activity/results/SessionExport.h"

#include <deque>

#include "app/activity/pdf/KitPdf.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/activity/results/EventWords.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ScoreHud.h"
#include "app/interface/files/CsvWriter.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/ById.h"
#include "base/Text.h"
#include "base/words/Dates.h"

namespace Quelt::Creator {

using UI::CsvWriter, UI::QueltLoc;

namespace {

constexpr double None = std::numeric_limits<double>::quiet_NaN();  // an empty cell

// The time is that of opening, in local time and to the minute, so two exports of one kind from
// the same session get the same name. The pattern has no colon, which Windows doesn't allow in
// file names.
std::string FileName(const PastSession& session, const char* beginning, const char* ending) {
  return beginning + Dates::FormatLocal(Dates::FromSeconds(session.opened), "yyyy-MM-dd_HH-mm") + ending;
}

void Saved(const std::string& path) {
  // Without a slash, rfind gives npos and npos + 1 wraps to 0, so the whole path is shown. An
  // empty path shows no toast.
  if (!path.empty())
    UI::QueltToasts::ShowKeyWith("score.results.saved", UI::ToastKind::Success, {path.substr(path.rfind('/') + 1)});
}

// Holds the place of cells that a row has no values for; without them all later values would slide
// under the wrong titles.
void Skip(CsvWriter& table, int cells) {
  while (cells-- > 0) table.Add("");
}

std::string BadgeName(const PastSession& session, const std::string& id) {
  const BadgeDef* badge = session.setup.Badge(id);
  // A badge that the session's setup doesn't have shows its id, so that it isn't lost from the
  // list.
  return badge ? badge->Name() : id;
}

bool IsAnswer(const Json& event) { return TextOf(event, "sys") == "quiz" && TextOf(event, "type") == "answer"; }

std::string YesOrNo(const Json& right) {
  // Null or any other type gives an empty cell, which keeps "not decided" apart from "no".
  if (!right.is_boolean()) return {};
  return QueltLoc::Get(right.get<bool>() ? "score.csv.yes" : "score.csv.no");
}

std::string When(const Json& event) {
  const std::string at = TextOf(event, "at");
  // The first 19 characters are yyyy-MM-ddTHH:mm:ss. What follows, such as a fraction of a second,
  // gives way to Z; 19 characters or fewer stay as they are.
  return at.size() > 19 ? at.substr(0, 19) + "Z" : at;
}

void Titles(CsvWriter& table, std::initializer_list<const char*> keys) {
  for (const char* key : keys) table.Add(QueltLoc::Get(std::string("score.csv.") + key));
}

// Takes two cells whoever it is. User 0 stands for an event without a person and leaves the
// account empty.
void Who(CsvWriter& table, const PastSession& session, int64_t user) {
  table.Add(session.NameOf(user));
  table.Add(user ? std::to_string(user) : "");
}

// ---- the class

// Minutes that somebody took part: as their own results say, else between the first and the last that they did.
std::map<int64_t, double> Minutes(const Json& events) {
  // All three are in seconds; said stays 0 until an event carries a figure of its own.
  struct Span {
    double first = 0, last = 0, said = 0;
  };
  std::map<int64_t, Span> spans;
  for (const Json& event : events) {
    const auto at = Dates::Parse(TextOf(event, "at"));
    const int64_t user = AsWhole(PartOf(event, "user")).value_or(0);
    // A time that can't be read would spoil the span, and user 0 would gather the events of nobody
    // in particular.
    if (!at || !user) continue;
    const double now = Dates::Seconds(*at);
    // try_emplace leaves a known span alone; a new one begins and ends at this event.
    Span& span = spans.try_emplace(user, Span{now, now}).first->second;
    span.first = std::min(span.first, now);
    span.last = std::max(span.last, now);
    span.said = std::max(span.said, static_cast<double>(NumberOf(PartOf(event, "data"), "seconds")));
  }
  std::map<int64_t, double> minutes;
  // Events at 100 s and 400 s give 300 / 60 = 5 minutes; if one of them says 240 seconds, it is 4.
  // A single event that says nothing gives 0.
  for (const auto& [user, span] : spans) minutes[user] = (span.said > 0 ? span.said : span.last - span.first) / 60;
  return minutes;
}

// Finds what a quiz is out of for somebody without a result: from the first result that anybody
// has, else from the quiz as QueltQuizzes knows it. 0 means that no total was found.
double TotalOf(const PastSession& session, const std::string& id) {
  for (const auto& [user, theirs] : session.quizzes) {
    for (const PastSession::Quiz& quiz : theirs) {
      if (quiz.id == id && quiz.result) return static_cast<double>(quiz.result->total);
    }
  }
  const auto known = QueltQuizzes::Known(id);
  return known ? static_cast<double>(known->TotalPoints()) : 0;
}

void AddQuiz(CsvWriter& table, const PastSession& session, int64_t user, const std::string& id) {
  const auto theirs = session.quizzes.find(user);
  const auto* quiz = theirs == session.quizzes.end() ? nullptr : ById(theirs->second, id);
  // Three cells, as many as the quiz has titles in WriteClass(); each way through this method must
  // fill exactly three.
  if (!quiz) return Skip(table, 3);
  const double total = quiz->result ? static_cast<double>(quiz->result->total) : TotalOf(session, id);
  // Without a total, points say nothing, so both cells stay empty. Somebody unfinished with 3
  // points, where another's result has a total of 10, gets 3, 10 and the word for unfinished.
  table.AddNumber(total > 0 ? quiz->result ? quiz->result->score : quiz->points : None, "0.##");
  table.AddNumber(total > 0 ? total : None, "0.##");
  const std::string mark = quiz->result ? QuizVerdict::Mark(*quiz->result) : QueltLoc::Get("score.csv.unfinished");
  table.Add(mark.empty() ? QueltLoc::Get("score.csv.finished") : mark);
}

// Read from left to right: what somebody reached in all, then each quiz.
void WriteClass(CsvWriter& table, const PastSession& session, const Json& events) {
  auto learners = session.Learners();
  // Stable, so learners with the same name keep the order that the session gives them.
  std::ranges::stable_sort(learners,
                           [](const auto* one, const auto* other) { return Text::Order(one->name, other->name) < 0; });
  // Columns that no learner has a value for are left out. The same flags steer titles and rows, so
  // a change to one needs the other.
  const auto any = [&](auto has) { return std::ranges::any_of(learners, has); };
  const bool grades = any([](const PastSession::Player* one) { return !one->grade.empty(); });
  const bool tasks = any([](const PastSession::Player* one) { return one->tasks.has_value(); });
  const auto quizzes = session.QuizNames();
  // These point into session.setup, which must outlive them and stay unchanged while the table is
  // written.
  std::vector<const ScoreDef*> scores;
  for (const ScoreDef& score : session.setup.scores) {
    if (score.IsPersonal()) scores.push_back(&score);
  }
  Titles(table, {"person", "account"});
  for (const ScoreDef* score : scores) table.Add(score->Name());
  if (grades) Titles(table, {"grade"});
  if (tasks) Titles(table, {"tasksDone", "tasksOf"});
  for (const auto& [id, name] : quizzes) {
    for (const char* key : {"quizPoints", "quizOf", "quizResult"})
      table.Add(QueltLoc::Get(std::string("score.csv.") + key, {name}));
  }
  for (const SkillDef& skill : session.setup.skills) table.Add(skill.Name() + " (%)");
  if (!session.setup.badges.empty()) Titles(table, {"badges"});
  Titles(table, {"minutes"});
  table.EndRow();

  const std::map<int64_t, double> minutes = Minutes(events);
  for (const PastSession::Player* player : learners) {
    Who(table, session, player->user);
    for (const ScoreDef* score : scores) {
      const auto value = player->scores.find(score->id);
      // A score that never changed for this learner isn't in their map, so the value it starts
      // with stands for it.
      table.Add(value == player->scores.end() ? score->start : value->second);
    }
    if (grades) table.Add(player->grade);
    if (tasks && player->tasks) {
      table.Add(player->tasks->first);
      table.Add(player->tasks->second);
    } else if (tasks) {
      // Others have tasks but this learner has none: two empty cells keep the columns in line.
      Skip(table, 2);
    }
    for (const auto& [id, name] : quizzes) AddQuiz(table, session, player->user, id);
    for (const SkillDef& skill : session.setup.skills) table.AddNumber(player->SkillOf(skill.id), "0");
    std::vector<std::string> badges;
    for (const std::string& badge : player->badges) badges.push_back(BadgeName(session, badge));
    if (!session.setup.badges.empty()) table.Add(Text::Join(badges, " + "));
    const auto took = minutes.find(player->user);
    // Somebody without events gets an empty cell rather than 0, which would claim that they were
    // there for no time.
    table.AddNumber(took == minutes.end() ? None : took->second, "0.#");
    table.EndRow();
  }
}

// ---- what people did

void WriteAnswers(CsvWriter& table, const PastSession& session, const Json& events) {
  // By attempt and question. One that is asked again has several answers, with a decision on each.
  std::map<std::string, std::deque<Json>> decisions;
  // Decisions are gathered first, since a review comes later in the list than its answer. Each
  // queue keeps their order: if a question is answered twice and the reviews say yes, then no, the
  // first answer takes yes and the second no.
  for (const Json& event : events) {
    const Json& data = PartOf(event, "data");
    if (TextOf(event, "sys") == "quiz" && TextOf(event, "type") == "review")
      decisions[TextOf(data, "who") + "/" + TextOf(data, "q")].push_back(PartOf(data, "accepted"));
  }
  Titles(table, {"person", "account", "quiz", "question", "answer", "right", "points", "accepted", "attempt", "at"});
  table.EndRow();
  for (const Json& event : events) {
    if (!IsAnswer(event)) continue;
    const int64_t user = AsWhole(PartOf(event, "user")).value_or(0);
    if (const PastSession::Player* who = session.Find(user); who && who->host) continue;  // a host has only tried it
    const Json& data = PartOf(event, "data");
    const std::string quiz = TextOf(event, "name"), question = TextOf(data, "question");
    const bool isRead = TextOf(data, "review") == QuizAnswer::Pending;
    Json accepted;
    // Only answers that had to be read take a decision from the queue; one still waiting leaves
    // accepted null.
    if (auto& theirs = decisions[TextOf(data, "who") + "/" + TextOf(data, "q")]; isRead && !theirs.empty()) {
      accepted = theirs.front();
      theirs.pop_front();
    }
    Who(table, session, user);
    table.Add(quiz.empty() ? TextOf(event, "ref") : quiz);
    table.Add(question.empty() ? TextOf(data, "q") : question);
    table.Add(TextOf(data, "text"));
    // For an answer that was read, the decision replaces the stored value, unless that is null:
    // then the cell stays empty.
    table.Add(YesOrNo(isRead && !PartOf(data, "right").is_null() ? accepted : PartOf(data, "right")));
    // With 1 point given and 2 held, an accepted answer shows 3, one without a decision 1 and a
    // refused one 0.
    const float points = NumberOf(data, "points") + (accepted == true ? NumberOf(data, "held") : 0);
    table.Add(accepted == false ? 0 : points);
    table.Add(YesOrNo(accepted));
    table.Add(IntOf(data, "attempt"));
    table.Row(When(event));
  }
}

// Leaves nothing out: unlike the table of answers, it keeps what hosts did and events without a
// person.
void WriteEvents(CsvWriter& table, const PastSession& session, const Json& events) {
  Titles(table, {"at", "person", "account", "event", "points", "system", "type", "ref", "details"});
  table.EndRow();
  for (const Json& event : events) {
    const Json& data = PartOf(event, "data");
    table.Add(When(event));
    Who(table, session, AsWhole(PartOf(event, "user")).value_or(0));
    table.Add(EventWords::Say(event, session.setup, EventWords::WithoutPoints));
    // No delta gives an empty cell, while a delta of 0 is written as 0.
    table.AddNumber(data.contains("delta") ? static_cast<double>(NumberOf(data, "delta")) : None, "0.######");
    table.Row(TextOf(event, "sys"), TextOf(event, "type"), TextOf(event, "ref"), data.is_null() ? "" : WriteJson(data));
  }
}

}  // namespace

Task<> SessionExport::Csv(PastSession session, Kind kind) {
  const char* name = kind == Class ? "results_" : kind == Answers ? "answers_" : "events_";
  // The name has to be made before the session is moved into Table().
  const std::string file = FileName(session, name, ".csv");
  (co_await Table(std::move(session), kind)).Save(file, Action<const std::string&>(&Saved));
}

Task<CsvWriter> SessionExport::Table(PastSession session, Kind kind) {
  const auto read = co_await QueltSessions::Events(session.id, "limit=5000");
  // The export goes on without events: the class table still has what the session itself holds,
  // the other two only their titles.
  if (!read) UI::QueltToasts::ShowKey("score.past.failed", UI::ToastKind::Warning);
  const Json events = read.value_or(Json::array());
  // Must come before the writers, as WriteClass() takes its quiz columns and results from the
  // session.
  session.AddQuizzes(events);
  CsvWriter table;
  if (kind == Class)
    WriteClass(table, session, events);
  else if (kind == Answers)
    WriteAnswers(table, session, events);
  else
    WriteEvents(table, session, events);
  co_return table;
}

Task<> SessionExport::Pdf(PastSession session) {
  // May be null when no scene is being made; the heading then goes without a title.
  const SceneMaker* maker = SceneMaker::Instance.Get();
  KitPdf pdf;
  pdf.Text(UI::QueltLoc::Get("score.results.kicker", {maker && maker->myTP ? maker->myTP->Titre.value_or("") : ""}), 10,
           KitPdf::Bold, 0.4f);
  pdf.Text(UI::QueltLoc::Get("score.past.pdfTitle", {UI::QueltDates::DayTime(Dates::FromSeconds(session.played))}), 18,
           KitPdf::Bold);
  pdf.Rule();
  for (const PastSession::Player* player : session.Learners()) {
    pdf.Need(90);
    pdf.Text(player->name, 15, KitPdf::Bold);
    if (!player->grade.empty())
      pdf.Text(UI::QueltLoc::Get("score.results.gradeLine", {player->grade}), 12, KitPdf::Bold);
    for (const ScoreDef& score : session.setup.scores) {
      const auto value = player->scores.find(score.id);
      // Only scores with a value of their own get a line here, whereas the class table falls back
      // on the start value.
      if (score.IsPersonal() && value != player->scores.end())
        pdf.Text(UI::QueltLoc::Get("common.labelValue", {score.Name(), ScoreHud::Words(score, value->second)}), 11);
    }
    for (const SkillDef& skill : session.setup.skills) {
      const float level = player->SkillOf(skill.id);
      // NaN marks a skill without a level.
      if (!std::isnan(level))
        pdf.Text(UI::QueltLoc::Get("common.labelValue", {skill.Name(), ScoreHud::Percent(level)}), 11);
    }
    if (!session.setup.badges.empty()) {
      std::vector<std::string> names;
      for (const std::string& badge : player->badges) names.push_back(BadgeName(session, badge));
      std::string line = UI::QueltLoc::Get(
          "score.card.badgesOf", {static_cast<int>(names.size()), static_cast<int>(session.setup.badges.size())});
      // The count stands even at 0; names follow only if there are some.
      if (!names.empty()) line = UI::QueltLoc::Get("common.labelValue", {line, Text::Join(names, ", ")});
      pdf.Text(line, 11);
    }
    for (const auto& [id, name] : session.QuizNames()) {
      const auto theirs = session.quizzes.find(player->user);
      const PastSession::Quiz* quiz = theirs == session.quizzes.end() ? nullptr : ById(theirs->second, id);
      // A quiz that this learner has no entry for is left out, as a report has no columns to keep
      // in line.
      if (quiz) pdf.Text(UI::QueltLoc::Get("common.labelValue", {name, quiz->Words()}), 11);
    }
    if (player->tasks)
      pdf.Text(UI::QueltLoc::Get("score.past.objectivesLine", {player->tasks->first, player->tasks->second}), 11);
    pdf.Gap(4);
    pdf.Rule();
  }
  const std::string name = FileName(session, "results_", ".pdf");
  UI::QueltFilePicker::SaveBytes(name, co_await KitPdf::Write(std::move(pdf)), "application/pdf",
                                 Action<const std::string&>(&Saved));
}

}  // namespace Quelt::Creator
