#include "app/activity/results/SessionExport.h"

#include "app/activity/pdf/KitPdf.h"
#include "app/activity/results/EventWords.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ScoreHud.h"
#include "app/interface/files/CsvWriter.h"
#include "app/interface/files/QueltFilePicker.h"
#include "app/interface/kit/QueltDates.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/hub/QueltSessions.h"
#include "app/space/elements/SceneMaker.h"
#include "base/Dates.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::CsvWriter;

namespace {

std::string FileName(const PastSession& session, const char* ending) {
  return "results_" + Dates::FormatLocal(Dates::FromSeconds(session.opened), "yyyy-MM-dd_HH-mm") + ending;
}

void Saved(const std::string& path) {
  if (!path.empty())
    UI::QueltToasts::ShowKeyWith("score.results.saved", UI::ToastKind::Success, {path.substr(path.rfind('/') + 1)});
}

std::string BadgeName(const PastSession& session, const std::string& id) {
  const BadgeDef* badge = session.setup.Badge(id);
  return badge ? badge->Name() : id;
}

void WritePlayers(CsvWriter& table, const PastSession& session) {
  for (const PastSession::Player* player : session.Learners()) {
    const auto row = [&](const char* kind, const std::string& name, const auto& value, const auto& of) {
      table.Row(player->name, player->user, kind, name, value, of, "", "", "", "", "", "", "", "", "");
    };
    for (const ScoreDef& score : session.setup.scores) {
      const auto value = player->scores.find(score.id);
      if (score.IsPersonal() && value != player->scores.end()) row("score", score.Name(), value->second, "");
    }
    for (const SkillDef& skill : session.setup.skills) {
      const float level = player->SkillOf(skill.id);
      if (!std::isnan(level)) row("skill", skill.Name(), Numbers::RoundToInt(level), "");
    }
    for (const std::string& badge : player->badges) row("badge", BadgeName(session, badge), 1, "");
    if (!player->grade.empty()) row("grade", "", player->grade, "");
    if (player->tasks) row("objectives", "", player->tasks->first, player->tasks->second);  // "3/4" would be a date
  }
}

bool IsAnswer(const Json& event) { return TextOf(event, "sys") == "quiz" && TextOf(event, "type") == "answer"; }

std::string YesOrNo(const Json& right) {
  if (!right.is_boolean()) return {};
  return UI::QueltLoc::Get(right.get<bool>() ? "score.csv.yes" : "score.csv.no");
}

void WriteEvent(CsvWriter& table, const PastSession& session, const Json& event) {
  const Json& data = PartOf(event, "data");
  const int64_t user = AsWhole(PartOf(event, "user")).value_or(0);
  const std::string type = TextOf(event, "type"), at = TextOf(event, "at");
  table.Add(session.NameOf(user));
  table.Add(user ? std::to_string(user) : "");
  if (IsAnswer(event)) {
    const std::string quiz = TextOf(event, "name"), question = TextOf(data, "question");
    table.Add("answer");
    table.Add(question.empty() ? TextOf(data, "q") : question);
    table.Add(TextOf(data, "text"));
    table.Add("");
    table.Add(quiz.empty() ? TextOf(event, "ref") : quiz);
    table.Add(YesOrNo(PartOf(data, "right")));
    table.Add(NumberOf(data, "points"));
    table.Add(IntOf(data, "attempt"));
  } else {
    table.Add("event");
    table.Add(EventWords::Say(event, session.setup, EventWords::WithoutPoints));
    // Not among the points: those of an answer stand in its own line already.
    data.contains("delta") ? table.Add(NumberOf(data, "delta")) : table.Add("");
    for (int i = 0; i < 5; ++i) table.Add("");
  }
  table.Row(at.size() > 19 ? at.substr(0, 19) + "Z" : at, TextOf(event, "sys"), type, TextOf(event, "ref"),
            data.is_null() ? "" : WriteJson(data));
}

}  // namespace

Task<> SessionExport::Csv(PastSession session) {
  const std::string name = FileName(session, ".csv");
  (co_await Table(std::move(session))).Save(name, Action<const std::string&>(&Saved));
}

Task<CsvWriter> SessionExport::Table(PastSession session) {
  const std::optional<Json> events = co_await QueltSessions::Events(session.id, "limit=5000");
  CsvWriter table;
  // One table, so that it can be sorted, filtered and counted: what everybody reached, then their answers, then all
  // that happened.
  table.Row("player", "user", "kind", "name", "value", "of", "quiz", "right", "points", "attempt", "at", "system",
            "type", "ref", "details");
  WritePlayers(table, session);
  for (const bool answers : {true, false}) {
    for (const Json& event : events ? *events : Json::array()) {
      if (IsAnswer(event) == answers) WriteEvent(table, session, event);
    }
  }
  if (!events) UI::QueltToasts::ShowKey("score.past.failed", UI::ToastKind::Warning);
  co_return table;
}

Task<> SessionExport::Pdf(PastSession session) {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  KitPdf pdf;
  pdf.Text(UI::QueltLoc::Get("score.results.kicker", {maker && maker->myTP ? maker->myTP->Titre.value_or("") : ""}), 10,
           KitPdf::Bold, 0.4f);
  pdf.Text(UI::QueltLoc::Get("score.past.pdfTitle", {UI::QueltDates::DayTime(Dates::FromSeconds(session.opened))}), 18,
           KitPdf::Bold);
  pdf.Rule();
  for (const PastSession::Player* player : session.Learners()) {
    pdf.Need(90);
    pdf.Text(player->name, 15, KitPdf::Bold);
    if (!player->grade.empty())
      pdf.Text(UI::QueltLoc::Get("score.results.gradeLine", {player->grade}), 12, KitPdf::Bold);
    for (const ScoreDef& score : session.setup.scores) {
      const auto value = player->scores.find(score.id);
      if (score.IsPersonal() && value != player->scores.end())
        pdf.Text(UI::QueltLoc::Get("common.labelValue", {score.Name(), ScoreHud::Words(score, value->second)}), 11);
    }
    for (const SkillDef& skill : session.setup.skills) {
      const float level = player->SkillOf(skill.id);
      if (!std::isnan(level))
        pdf.Text(UI::QueltLoc::Get("common.labelValue", {skill.Name(), ScoreHud::Percent(level)}), 11);
    }
    if (!session.setup.badges.empty()) {
      std::vector<std::string> names;
      for (const std::string& badge : player->badges) names.push_back(BadgeName(session, badge));
      std::string line = UI::QueltLoc::Get(
          "score.card.badgesOf", {static_cast<int>(names.size()), static_cast<int>(session.setup.badges.size())});
      if (!names.empty()) line = UI::QueltLoc::Get("common.labelValue", {line, Text::Join(names, ", ")});
      pdf.Text(line, 11);
    }
    if (player->tasks)
      pdf.Text(UI::QueltLoc::Get("score.past.objectivesLine", {player->tasks->first, player->tasks->second}), 11);
    pdf.Gap(4);
    pdf.Rule();
  }
  const std::string name = FileName(session, ".pdf");
  UI::QueltFilePicker::SaveBytes(name, co_await KitPdf::Write(std::move(pdf)), "application/pdf",
                                 Action<const std::string&>(&Saved));
}

}  // namespace Quelt::Creator
