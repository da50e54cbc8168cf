/*
 * Builds the window in which a scene's scores, skills, grade, visibility and leaderboard are
 * edited, and leads on to its pages for rules and badges. Fill draws the current page from draft_;
 * the controls get actions that change the draft and call Changed, while state of the window
 * alone, such as the page or the open row, is set directly together with redraw_. The draft's
 * lists can grow, shrink and move between drawing and a press, so actions keep copies of ids or
 * positions and look the entry up when they run. Save lays the draft onto a fresh copy of the
 * players' setup, of which scoring is one part.
 */
#include "app/activity/results/ScoreSetupPanel.h"

#include <algorithm>
#include <cmath>

#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/HintApart.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/WayBack.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/TranslationHint.h"
#include "app/making/saving/SavedLine.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltNumbers;

namespace {

constexpr float Width = 1240, Height = 800, LeastWidth = 420, Most = 900;
// Used twice: as the limit of the field while typing, and in SetName, where the text is cut once
// more before it is stored.
constexpr int LongestName = 40;
// The order here is the order in the dropdowns. A pick comes back as a place in the array and is
// stored as the text at that place, so entries can be reordered without touching saved setups, but
// each new one needs a text under its prefix, such as "score.shown.".
constexpr std::array<std::string_view, 3> Shown{ScoreDef::Number, ScoreDef::Bar, ScoreDef::Money},
    Scopes{ScoreDef::Person, ScoreDef::Team, ScoreDef::Room},
    Styles{GradeSetup::Stars, GradeSetup::Letters, GradeSetup::Pass},
    Sees{ScoringSetup::Live, ScoringSetup::AtEnd, ScoringSetup::Nothing};
constexpr std::array<std::string_view, 2> Gauges{ScoreDef::GaugeFaces, ScoreDef::GaugeBar},
    Between{LeaderboardSetup::People, LeaderboardSetup::Teams},
    Places{LeaderboardSetup::OnScreens, LeaderboardSetup::ResultsOnly};

// Starts over when the colours run out: were there 8 of them, the entry at place 8 would get the
// first colour again.
std::string Palette(size_t at) { return std::string(CreatorUI::Palette[at % CreatorUI::Palette.size()]); }

// The number of keys decides how many threshold fields BuildGrade shows: one for a pass, three
// otherwise. A style that is neither Pass nor Letters is treated as stars. Letters run from c up
// to a, since thresholds are filled up in rising order.
std::vector<std::string_view> ThresholdKeys(const std::string& style) {
  if (style == GradeSetup::Pass) return {"score.grade.t.pass"};
  if (style == GradeSetup::Letters) return {"score.grade.t.c", "score.grade.t.b", "score.grade.t.a"};
  return {"score.grade.t.1", "score.grade.t.2", "score.grade.t.3"};
}

}  // namespace

std::string IfThere(std::string key) { return QueltLoc::Exists(key) ? std::move(key) : std::string(); }

std::string NumberShown(float value) { return QueltNumbers::Say(value, "0.##"); }

// ---- the window

void ScoreSetupPanel::Boot() {
  AddTool(RoomTool::Group::Activities, 4, "celebration", "score.setup.title");
  ListMakers::Add(Tool, {"badges", "scores", "skills"});
}

void ScoreSetupPanel::Open(Page page) {
  ScoreSetupPanel& panel = Begin();
  panel.page_ = page;
  // Names are first edited in the language the interface is in; the language row beside a name
  // field can change this later for the whole window.
  panel.language_ = QueltLoc::Language();
  panel.Show("QueltScoreSetupUI", "", Width, Height);
}

// Only what was changed here is written: others may edit roles, or another rule.
void ScoreSetupPanel::Save() {
  // Set in the draft before the merge, so the mark travels with the other edits even if nothing
  // else was changed.
  draft_->used = true;
  Draft<PlayersSetup> players = QueltPlayers::Edit();
  players->scoring = draft_.Onto(players->scoring);
  QueltPlayers::SaveSetup(players);
}

// Only asks for a redraw. The press that leads here comes from a button on the page itself, and
// rebuilding at once would replace that button in the middle of its own action.
void ScoreSetupPanel::Go(Page page) {
  page_ = page;
  redraw_ = true;
}

void ScoreSetupPanel::Fill() {
  Node &body = *modal_->body, &footer = *modal_->footer;
  modal_->Kicker("");
  const bool further = page_ != Page::Setup;
  // On the setup page the action is empty, as there is no page before it; the two other pages lead
  // back to it.
  WayBack::ToPage(*modal_, "score.setup.back", further ? Action<>(this, [this] { Go(Page::Setup); }) : Action<>());
  if (page_ == Page::Rules)
    BuildRules(body);
  else if (page_ == Page::Badges)
    BuildBadges(body);
  else
    BuildSetup(body);
  SavedLine::Add(footer, {});
  CreatorUI::Button(footer, "common.done", ButtonVariant::Primary, "check", Action<>(&ScoreSetupPanel::Close));
  modal_->Hug(LeastWidth, Most);
}

// ---- what all pages are made of

Box& ScoreSetupPanel::Section(Node& row, std::string_view key) {
  Box& card = SettingsGroup(row, std::string(key), key);
  // Each section has the same small base width and the same share of the rest, so two in a row
  // come out equally wide whatever they hold.
  Factory::Size(card, 10, -1, 1);
  return card;
}

Box& ScoreSetupPanel::Line(Node& parent, const std::string& name, bool open, const Action<>& press) {
  Box& card = ListRow(parent, name, 44);
  ShowChosen(card, open);
  // The button sits on the row's own node, so the row as a whole is what gets pressed, not a
  // control inside it.
  auto& button = card.node().Add<Button>();
  button.clicked.Listen(press);
  return card;
}

// The first argument is one of the open… members, which holds a single id, so at most one entry of
// a list is open. With "a" open, a press on "b" closes "a" and opens "b"; a second press on "b"
// leaves none open.
void ScoreSetupPanel::Unfold(std::string& which, const std::string& id) {
  which = which == id ? "" : id;
  redraw_ = true;
}

::Label& ScoreSetupPanel::Cell(Node& row, std::string_view words, float width, float grow, bool strong) {
  ::Label& label = CreatorUI::Words(row, words, strong ? TextRole::BodyStrong : TextRole::BodySmall,
                                    strong ? ColorRole::TextPrimary : ColorRole::TextSecondary);
  // Wrapping has to be off before the preferred width is read below, or the measure would not be
  // that of a single line.
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  // A cell that doesn't grow widens to fit its text: with a width of 56 and a text that needs
  // 71.2, it becomes 72. A growing cell keeps its base width and may shrink down to 0, where the
  // ellipsis takes over.
  if (grow <= 0) width = std::max(width, std::ceil(label.Preferred().x));  // phones have larger letters
  Factory::Size(label, width, 24, grow).SetMinWidth(grow > 0 ? 0 : width);
  return label;
}

void ScoreSetupPanel::Drop(Node& parent, std::string_view key, const Labels& labels, int chosen, const Action<int>& set,
                           float width) {
  FormRows(parent, width).Pick(key, labels, chosen, set);
}

TextField& ScoreSetupPanel::NameField(Node& parent, std::string_view key, const LocText& name,
                                      const Action<const std::string&>& set) {
  Box& row = CreatorUI::Row(parent, "Name", 8, 38);
  TextField& field = CreatorUI::Field(row, key, name.In(language_), set);
  TranslationHint::Add(field, name, language_);
  field.node().name = "NameField";
  field.limit = LongestName;
  // The language is shared by all name fields of the window, so it stays as chosen when another
  // row is opened. The redraw fills the fields with the names in the new language.
  LanguageRow::Add(row, language_, {this, [this](const std::string& code) {
                                      language_ = code;
                                      redraw_ = true;
                                    }});
  return field;
}

void ScoreSetupPanel::SetName(LocText& name, const std::string& typed) const {
  // Trimming comes before cutting, so spaces at the ends don't use up the limit: three spaces and
  // 39 letters keep all 39. Only the text of the language being edited is set.
  name.Set(language_, Text::Cut(Text::Trim(typed), LongestName));
}

// Keeps the order of the draft. The dropdowns for the grade's basis and the leaderboard pair these
// names with a list of ids by place, so no score may be skipped or sorted here.
ScoreSetupPanel::Labels ScoreSetupPanel::ScoreNames() const {
  Labels names;
  for (const ScoreDef& score : draft_->scores) names.push_back(score.Name());
  return names;
}

// ---- the setup page

void ScoreSetupPanel::BuildSetup(Node& body) {
  modal_->title->SetText(QueltLoc::Get("score.setup.title"));
  Box& links = CreatorUI::Row(body, "Links", 10, 50);
  Factory::Size(CreatorUI::Hint(links, "score.setup.intro"), 10, -1, 1);
  // The page is copied into the press action, because the lambda's own arguments are gone by the
  // time the button is pressed.
  const auto link = [&](const char* name, const char* key, const char* icon, size_t count, Page page) {
    QueltButton& button =
        CreatorUI::Button(links, "", ButtonVariant::Secondary, icon, {this, [this, page] { Go(page); }},
                          ControlSize::Medium, std::string(key) + ".tip");
    button.node().name = name;
    button.label->SetText(QueltLoc::Get(key, {static_cast<int>(count)}));
  };
  // The rules are counted through ScoreEvents rather than from draft_->rules, so the number agrees
  // with what scoring takes as the rules of this setup.
  link("Rules", "score.setup.rules", "tune", ScoreEvents::Rules(*draft_).size(), Page::Rules);
  link("Badges", "score.setup.badges", "celebration", draft_->badges.size(), Page::Badges);
  Box& top = CreatorUI::Row(body, "Top", 32, -1, Align::UpperLeft);
  BuildScores(Section(top, "score.setup.scores"));
  BuildSkills(Section(top, "score.setup.skills"));
  Box& bottom = CreatorUI::Row(body, "Bottom", 32, -1, Align::UpperLeft);
  BuildGrade(Section(bottom, "score.setup.grade"));
  Box& beside = CreatorUI::Column(bottom, "Beside", 16);  // below the skills
  // Sized as Section sizes its cards, so this column lines up with the skills above it.
  Factory::Size(beside, 10, -1, 1);
  BuildVisibility(Section(beside, "score.setup.see"));
  BuildLeaderboard(Section(beside, "score.setup.board"));
}

void ScoreSetupPanel::BuildScores(Node& section) {
  for (const ScoreDef& score : draft_->scores) {
    const bool open = openScore_ == score.id;
    // The id is copied into the action: score refers into a vector, and adding or deleting an
    // entry can move what it refers to.
    Box& row = Line(section, "Score_" + score.id, open, {this, [this, id = score.id] { Unfold(openScore_, id); }});
    CreatorUI::Dot(row, score.Colour(), 12, false);
    // An open row swaps its cells for a name field, and the editor follows as a card of its own
    // below the row, still inside the section.
    if (open) {
      OpenHead(row, &ScoringSetup::scores, score);
      BuildScore(section, score);
      continue;
    }
    Cell(row, score.Name(), 10, 1.4f, true);
    // The fixed widths of these three cells are the same in each row, which makes them columns as
    // long as no text needs more room.
    Cell(row, ScoreHud::Words(score, score.start), 56, 0);
    Cell(row, QueltLoc::Get("score.shown." + score.shown), 76, 0);
    Cell(row, QueltLoc::Get("score.scope." + score.scope), 118, 0);
  }
  CreatorUI::Button(section, "score.setup.addScore", ButtonVariant::Link, "add", {this, &ScoreSetupPanel::AddScore},
                    ControlSize::Small)
      .node()
      .name = "AddScore";
}

void ScoreSetupPanel::BuildScore(Node& section, const ScoreDef& score) {
  // Names the list without holding on to it; On finds it in the draft again, and the entry by its
  // id, at the moment of the edit.
  constexpr auto All = &ScoringSetup::scores;
  Box& card = CreatorUI::Card(section, "ScoreEditor", ColorRole::SurfaceSunken, 12, 14, 8);
  Box& numbers = CreatorUI::Row(card, "Numbers", 10, 64);
  FormRows::Cell(numbers, "score.setup.start", NumberShown(score.start),
                 On<const std::string&>(All, score.id, [](ScoreDef& one, const std::string& typed) {
                   QueltNumbers::TryParse(typed, one.start);
                 }));
  // Both limits are optional, and one that isn't set shows as an empty field. Changed gets false
  // here, so an edit asks for no rebuild; nothing else in this editor depends on the limits.
  const auto limit = [&](const char* key, std::optional<float> ScoreDef::* which) {
    const std::optional<float>& now = score.*which;
    FormRows::Cell(numbers, key, now ? NumberShown(*now) : "",
                   On<const std::string&>(
                       All, score.id,
                       [which](ScoreDef& one, const std::string& typed) {
                         float number = 0;
                         // Parsed into a number of its own, so text that can't be read as one
                         // takes the limit away instead of leaving half a value: "10" sets it to
                         // 10, "abc" unsets it.
                         one.*which = QueltNumbers::TryParse(typed, number) ? std::optional(number) : std::nullopt;
                       },
                       false));
  };
  limit("score.setup.min", &ScoreDef::min);
  limit("score.setup.max", &ScoreDef::max);
  CreatorUI::Hint(card, "score.setup.limits.hint");
  // Turns the stored text into a place for the dropdown and the picked place back into a text. For
  // Shown, picking the third entry gives 2 and stores ScoreDef::Money. The inner action copies the
  // member pointer and the values, since it outlives this call.
  const auto choice = [&](const char* key, const std::string& texts, const auto& values,
                          std::string ScoreDef::* which) {
    Drop(card, key, TextsOf(texts, values), CreatorLists::PlaceIn(values, score.*which),
         On<int>(All, score.id,
                 [which, values](ScoreDef& one, int at) { one.*which = values[static_cast<size_t>(at)]; }));
  };
  choice("score.setup.shown", "score.shown.", Shown, &ScoreDef::shown);
  choice("score.setup.scope", "score.scope.", Scopes, &ScoreDef::scope);
  constexpr float Swatch = 26;  // all fit beside the label
  CreatorUI::Swatches(
      CreatorUI::LabelledRow(card, "score.setup.colour", 150), {CreatorUI::Palette.begin(), CreatorUI::Palette.end()},
      score.color, On<const std::string&>(All, score.id, [](ScoreDef& one, const std::string& to) { one.color = to; }),
      Swatch);
  CreatorUI::SwitchRow(card, "score.setup.onHud", "score.setup.onHud.hint", score.onHud,
                       On<bool>(All, score.id, [](ScoreDef& one, bool on) { one.onHud = on; }));
  CreatorUI::Overline(card, "score.setup.gauge");
  choice("score.setup.gauge.look", "score.gauge.", Gauges, &ScoreDef::gauge);
  // A yes or no shown as a list of two. Place 0 means that high is good, both in what is shown as
  // chosen and in the action, so the order of the two texts must match.
  Drop(card, "score.setup.gauge.good", {QueltLoc::Get("score.gauge.highGood"), QueltLoc::Get("score.gauge.lowGood")},
       score.highGood ? 0 : 1, On<int>(All, score.id, [](ScoreDef& one, int at) { one.highGood = at == 0; }));
  CreatorLinks::ToFlow(card, "score.setup.gauge.hint");
  // Not offered for the only score, so deleting here stops at one. Skills have no such rule and
  // can be deleted down to none, which BuildGrade allows for.
  if (draft_->scores.size() > 1) DeleteButton(card, "score.setup.deleteScore", All, score.id);
}

void ScoreSetupPanel::BuildSkills(Node& section) {
  constexpr auto All = &ScoringSetup::skills;
  CreatorUI::Hint(section, "score.setup.skills.hint");
  for (const SkillDef& skill : draft_->skills) {
    const bool open = openSkill_ == skill.id;
    Box& row = Line(section, "Skill_" + skill.id, open, {this, [this, id = skill.id] { Unfold(openSkill_, id); }});
    CreatorUI::Dot(row, skill.Colour(), 12, false);
    // A closed skill shows what raises it, so a maker can tell an unused one without opening it.
    if (!open) {
      Cell(row, skill.Name(), 10, 1, true);
      Cell(row, FedBy(skill.id), 10, 1.3f);
      continue;
    }
    OpenHead(row, All, skill);
    Box& card = CreatorUI::Card(section, "SkillEditor", ColorRole::SurfaceSunken, 12, 14, 8);
    CreatorUI::Swatches(
        CreatorUI::LabelledRow(card, "score.setup.colour", 150), {CreatorUI::Palette.begin(), CreatorUI::Palette.end()},
        skill.color,
        On<const std::string&>(All, skill.id, [](SkillDef& one, const std::string& to) { one.color = to; }));
    DeleteButton(card, "score.setup.deleteSkill", All, skill.id);
  }
  CreatorUI::Button(section, "score.setup.addSkill", ButtonVariant::Link, "add", {this, &ScoreSetupPanel::AddSkill},
                    ControlSize::Small)
      .node()
      .name = "AddSkill";
}

// Counts by id what names this skill. Dialogues and quizzes are taken as their libraries have them
// now, but rules come from the draft, so a rule changed in this window counts before it is saved.
std::string ScoreSetupPanel::FedBy(const std::string& skill) const {
  int choices = 0;
  for (const DialogueDef& dialogue : QueltDialogues::Here()) {
    for (const DialogueNode& node : dialogue.nodes)
      choices += static_cast<int>(std::ranges::count(node.replies, skill, &DialogueReply::skill));
  }
  int questions = 0;
  for (const QuizDef& quiz : QueltQuizzes::Here())
    questions += static_cast<int>(std::ranges::count(quiz.items, skill, &QuizItem::skill));
  const std::pair<const char*, int> counts[]{
      {"score.fed.rules", static_cast<int>(std::ranges::count(draft_->rules, skill, &ScoreRule::skill))},
      {"score.fed.questions", questions},
      {"score.fed.choices", choices}};
  Labels all;
  // Kinds with no entry are left out. Two rules, no questions and three choices give two parts
  // with a dot between them; if all are zero, one text says that nothing feeds the skill.
  for (const auto& [key, count] : counts) {
    if (count) all.push_back(QueltLoc::Plural(key, count, {count}));
  }
  return all.empty() ? QueltLoc::Get("score.fed.nothing") : Text::Join(all, "  ·  ");
}

void ScoreSetupPanel::BuildGrade(Node& section) {
  const GradeSetup& grade = draft_->grade;
  // Wraps a setter so that it works on the draft and then reports the change. The inner lambda is
  // generic because switches hand over a bool and dropdowns an int. Its uses redraw the page,
  // since they decide which fields and hints stand below.
  const auto change = [this](auto set) {
    return [this, set](auto value) {
      set(*draft_, value);
      Changed();
    };
  };
  CreatorUI::SwitchRow(section, "score.setup.details", "score.setup.details.hint", draft_->details,
                       {this, change([](ScoringSetup& to, bool on) { to.details = on; })});
  CreatorUI::SwitchRow(section, "score.setup.grade.on", "score.setup.grade.on.hint", grade.on,
                       {this, change([](ScoringSetup& to, bool on) {
                          // Runs only when the grade is switched on. With no skills and a first
                          // score "score_a", a basis on skills becomes "score_a"; with neither
                          // skills nor scores, the basis stays as it is.
                          to.grade.on = on;
                          // Without skills, nobody would ever get a grade for them.
                          if (on && to.grade.basis == GradeSetup::OnSkills && to.skills.empty() && !to.scores.empty())
                            to.grade.basis = to.scores[0].id;
                        })});
  // What is hidden stays in the draft, so switching the grade on again brings back its style and
  // thresholds.
  if (!grade.on) return;
  Drop(section, "score.setup.grade.style", TextsOf("score.grade.style.", Styles),
       CreatorLists::PlaceIn(Styles, grade.style),
       {this, change([](ScoringSetup& to, int at) {
          to.grade.style = Styles[static_cast<size_t>(at)];
          // Reads the style set just before, so the two lines can't change places. Typed
          // thresholds are replaced on purpose: they belong to the old style, and a pass has one
          // where the others have three.
          to.grade.thresholds = to.grade.style == GradeSetup::Pass ? std::vector<float>{60} : GradeSetup().thresholds;
        })},
       120);
  // Both lists start with the skills and go on in the order of the scores, so a place in one fits
  // the other. With scores A and B, picking place 2 stores the id of B.
  Labels names = ScoreNames(), ids{GradeSetup::OnSkills};
  names.insert(names.begin(), QueltLoc::Get("score.grade.basis.skills"));
  for (const ScoreDef& score : draft_->scores) ids.push_back(score.id);
  // The -1 covers a basis that is no longer in the list, as after its score was deleted.
  Drop(section, "score.setup.grade.basis", names, CreatorLists::PlaceIn(ids, grade.basis, -1),
       {this, change([ids](ScoringSetup& to, int at) { to.grade.basis = ids[static_cast<size_t>(at)]; })}, 120);
  Box& row = CreatorUI::Row(section, "Thresholds", 8, 64);
  const std::vector<std::string_view> keys = ThresholdKeys(grade.style);
  // Fills up the draft's own list, so that each field and its action have a value to work on. A
  // lone 60 with three keys becomes 60, 70, 80; an empty list becomes 50, 60, 70.
  std::vector<float>& thresholds = draft_->grade.thresholds;
  while (thresholds.size() < keys.size()) thresholds.push_back(thresholds.empty() ? 50 : thresholds.back() + 10);
  for (size_t i = 0; i < keys.size(); ++i) {
    FormRows::Cell(row, keys[i], NumberShown(thresholds[i]), {this, [this, i](const std::string& typed) {
                                                                // The action may run after the list was replaced by
                                                                // a shorter one, as when the style changes to a
                                                                // pass, so the place is checked again.
                                                                if (i >= draft_->grade.thresholds.size()) return;
                                                                QueltNumbers::TryParse(typed,
                                                                                       draft_->grade.thresholds[i]);
                                                                Changed(false);
                                                              }});
  }
  // The same numbers mean percent when the grade rests on skills, and points when it rests on a
  // score.
  CreatorUI::Hint(section,
                  grade.basis == GradeSetup::OnSkills ? "score.setup.grade.percent" : "score.setup.grade.points");
}

void ScoreSetupPanel::BuildVisibility(Node& section) {
  // This place also picks the text of the hint below, so it has to lie within Sees; the -1 that
  // the leaderboard's list hands to PlaceIn would not do here.
  const int now = CreatorLists::PlaceIn(Sees, draft_->visibility);
  Box& row = CreatorUI::Row(section, "See", 0, 40);
  CreatorUI::Dropdown(row, TextsOf("score.see.", Sees), now, {this, [this](int at) {
                                                                draft_->visibility = Sees[static_cast<size_t>(at)];
                                                                Changed();
                                                              }});
  CreatorUI::Hint(section, "score.see." + std::string(Sees[static_cast<size_t>(now)]) + ".tip");
  CreatorLinks::ToTool(section, "score.setup.see.roles", "players");
}

void ScoreSetupPanel::BuildLeaderboard(Node& section) {
  const LeaderboardSetup& board = draft_->leaderboard;
  // The first place of both lists stands for no leaderboard, and the scores follow in the same
  // order in each.
  Labels names = ScoreNames(), ids{""};
  names.insert(names.begin(), QueltLoc::Get("score.board.none"));
  for (const ScoreDef& score : draft_->scores) ids.push_back(score.id);
  Drop(section, "score.setup.board.by", names, CreatorLists::PlaceIn(ids, board.by, -1),
       {this,
        [this, ids](int at) {
          draft_->leaderboard.by = ids[static_cast<size_t>(at)];
          Changed();
        }},
       120);
  // Without a score to rank by, the two other choices mean nothing. Picking one above redraws the
  // page, which brings them in.
  if (board.by.empty()) return;
  // These picks change nothing else on the page, so they report the change without a redraw.
  const auto choice = [&](const char* key, const auto& values, std::string LeaderboardSetup::* which) {
    Drop(section, key, TextsOf("score.board.", values), CreatorLists::PlaceIn(values, board.*which),
         {this,
          [=, this](int at) {
            draft_->leaderboard.*which = values[static_cast<size_t>(at)];
            Changed(false);
          }},
         120);
  };
  choice("score.setup.board.between", Between, &LeaderboardSetup::between);
  choice("score.setup.board.shown", Places, &LeaderboardSetup::shown);
  HintApart(section, "score.setup.board.hint");
}

// New ids are never given twice: sessions, rules and questions may still name what was deleted.
void ScoreSetupPanel::AddScore() {
  ScoreDef score;
  score.id = Merge::NewId("score_");
  // Taken before the score is added, so the count is the new score's own place: the third one gets
  // the colour at 2.
  score.color = Palette(draft_->scores.size());
  score.name.Set(language_, NewName("score.setup.scoreN", draft_->scores, &ScoreDef::Name));
  // Opens the new row and marks it as new, so that NameField lets its name be typed over and then
  // clears the mark. Both need the id before the score is moved into the list.
  openScore_ = new_ = score.id;
  draft_->scores.push_back(std::move(score));
  Changed();
}

void ScoreSetupPanel::AddSkill() {
  SkillDef skill;
  skill.id = Merge::NewId("skill_");
  skill.color = Palette(draft_->skills.size());
  skill.name.Set(language_, NewName("score.setup.skillN", draft_->skills, &SkillDef::Name));
  // As for a score, this comes before the move, after which skill.id can't be relied on.
  openSkill_ = new_ = skill.id;
  draft_->skills.push_back(std::move(skill));
  Changed();
}

}  // namespace Quelt::Creator
