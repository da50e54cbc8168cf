/*
 * Takes pictures of scores from setup to results, on a desktop, a phone and a headset, and of the
 * view for whoever leads. Most tests enter the studio, replace the lesson's scoring with one fixed
 * setup, give points, skills or badges, then open a panel and save what is seen. Setup has to come
 * before earning, as the points refer to its ids. Time is run between the steps so that changes
 * can arrive and panels can settle. A test that can't enter its lesson ends without a picture.
 */
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltSessions.h"
#include "tests/pictures/Eyes.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/StandBefore.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Works for any definition that has an id, a name by language and a color; the other fields keep
// their defaults.
template <class T>
T Called(const char* id, const char* name, const char* color) {
  T made;
  made.id = id;
  made.name.Set("en", name);
  made.color = color;
  return made;
}

ScoringSetup PlanetScores() {
  ScoringSetup setup;
  setup.scores = {Called<ScoreDef>("points", "Points", "#22D3EE"), Called<ScoreDef>("team", "Red team", "#C2475F"),
                  Called<ScoreDef>("curious", "Curiosity", "#A78BFA")};
  // Indices below follow the order of the lists above, so moving an entry changes which one is a
  // team score, a bar or secret.
  setup.scores[1].scope = ScoreDef::Team;
  setup.scores[2].shown = ScoreDef::Bar;
  setup.skills = {Called<SkillDef>("observe", "Observing", "#34D399"),
                  Called<SkillDef>("reason", "Reasoning", "#60A5FA"),
                  Called<SkillDef>("together", "Working together", "#A78BFA")};
  setup.badges = {Called<BadgeDef>("eye", "Sharp eye", "#FBBF24"), Called<BadgeDef>("lie", "Good listener", "#A78BFA"),
                  Called<BadgeDef>("far", "To the edge", "#34D399"), Called<BadgeDef>("tomato", "Tomato", "#EC4899")};
  // Matched to the badges by position, so there must be at least as many icons as badges.
  const char* icons[]{"visibility", "groups", "explore", "celebration"};
  for (size_t i = 0; i < setup.badges.size(); ++i) setup.badges[i].icon = icons[i];
  setup.badges[3].secret = true;
  for (const char* event : {"spot.right", "zone.entered"}) {
    ScoreRule rule;
    // The event also serves as the rule's id, which is why the setup test can click
    // "Rule_spot.right".
    rule.id = rule.when = event;
    setup.rules.push_back(rule);
  }
  setup.rules[0].skill = "observe";
  setup.rules[1].score = "team";
  setup.rules[1].amount = -5;
  setup.grade.on = true;
  return setup;
}

// Changes a copy of the current scoring and saves it as part of the players' setup, so what the
// callback leaves alone stays as it was. Teams are added only if there are none, so calling this
// again doesn't double them.
void Change(Visitor& mila, const std::function<void(ScoringSetup&)>& change) {
  ScoringSetup setup = QueltScore::Setup();
  change(setup);
  Draft<PlayersSetup> players = QueltPlayers::Edit();
  players->scoring = Record::ToTree(setup, Record::Blocks);
  if (players->teams.empty()) {
    players->teams = {Called<TeamDef>("red", "Red", "#C2475F"), Called<TeamDef>("blue", "Blue", "#3F6FD8")};
    players->assign.teams = AssignRules::Auto;
  }
  QueltPlayers::SaveSetup(players);
  mila.Run(1);
}

void Earn(Visitor& mila) {
  const QueltScore::People me = QueltScore::Mine();
  // The team is chosen before any team points are given, and "red" has to be the id of a team that
  // Change has made.
  Net::SetInfo(Net::Me(), "tm", "red");
  QueltScore::Add("points", 230, me);
  QueltScore::Add("team", 610, me);
  QueltScore::Add("curious", 80, me);
  const std::pair<const char*, float> skills[]{{"observe", 90}, {"reason", 72}, {"together", 85}};
  // Each skill is counted out of 100, so 90 stands for nine tenths.
  for (const auto& [skill, earned] : skills) QueltScore::CountSkill(me, skill, earned, 100);
  mila.Run(3);
  QueltGauges::Show("curious", "", me);
  for (const char* badge : {"eye", "lie"}) QueltScore::GiveBadge(badge, me);
  mila.Run(1);
}

// One in which the planets are worth points.
bool EnterLesson(Visitor& mila) {
  if (!mila.EnterStudio() || !mila.Appear()) return false;
  Change(mila, [](ScoringSetup& setup) { setup = PlanetScores(); });
  return true;
}

}  // namespace

// What makers set, what learners see while they play and at the end, and what leads a class of 20.
PICTURE("scores") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!EnterLesson(mila)) return;
  Picture::Edit(mila);
  mila.Run(1);
  ScoreSetupPanel::Open();
  Picture::Save(mila, "scores-setup");
  mila.stage.Click(*mila.stage.Find("QueltScoreSetupUI").Find("Score_points"));
  Picture::Save(mila, "scores-setup-score");
  ScoreSetupPanel::Open(ScoreSetupPanel::Page::Rules);
  mila.Run(0.5);
  mila.stage.Click("Rule_spot.right");
  Picture::Save(mila, "scores-setup-rules");
  ScoreSetupPanel::Open(ScoreSetupPanel::Page::Badges);
  Picture::Save(mila, "scores-setup-badges");
  ScoreSetupPanel::Close();
  // Editing ends before the points are earned, so the next pictures show the lesson as it's
  // played.
  QueltEditPresenter::Instance->Session().SetEditing(false);
  mila.Run(1);

  Earn(mila);
  // Comes just before the picture, with only a tenth of a second in between, so the gain is still
  // fresh in it: 230 and 10 make 240.
  QueltScore::Add("points", 10, QueltScore::Mine());
  mila.Run(0.1);
  Picture::Save(mila, "scores-playing");
  ScoreHud::Open();
  Picture::Save(mila, "scores-card");
  ScoreHud::Close();
  const struct {
    const char *style, *file;
  } grades[]{
      {GradeSetup::Stars, "results"}, {GradeSetup::Letters, "results-letters"}, {GradeSetup::Pass, "results-pass"}};
  for (const auto& [style, file] : grades) {
    // Only the style of the grade changes between rounds; what was earned stays, so the three
    // pictures show the same result in different forms.
    Change(mila, [style = style](ScoringSetup& setup) { setup.grade.style = style; });
    ScoreResults::Show("");
    mila.Run(1);
    Picture::Save(mila, std::string("scores-") + file);
    if (style == GradeSetup::Pass) {
      Picture::Press(mila, "Fold_resultDetails");
      Picture::Save(mila, "scores-results-details");
    }
    // Closes the results, so that the next round opens them anew with its own style.
    mila.stage.Click("score.results.back");
  }
}

PICTURE("scores-phone") {
  Visitor mila;
  Picture::SetSize({844, 390});
  Picture::OnDevice(true);
  if (!EnterLesson(mila)) return;
  Earn(mila);
  QueltScore::Add("points", 5, QueltScore::Mine());
  Picture::Save(mila, "scores-phone");
  ScoreResults::Show("");
  mila.Run(1);
  Picture::Save(mila, "scores-results-phone");
}

// The end as one sees it with a headset.
PICTURE("scores-headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!EnterLesson(mila)) return;
  mila.Rig().TeleportTo({1.9f, 0, -0.55f}, 278);
  Earn(mila);
  ScoreResults::Show("");
  SaveEyes(mila, "results");
}

// The end of a lesson in which people are ranked, as one of them sees it.
PICTURE("scores-ranked") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!EnterLesson(mila)) return;
  Draft<PlayersSetup> players = QueltPlayers::Edit();
  players->roles.push_back(Called<RoleDef>("learns", "Explorer", "#34D399"));
  players->roles.push_back(Called<RoleDef>("leads", "Teacher", "#C2475F"));
  // Counts on the two roles above being the first in the list, so that this one is the teacher.
  players->roles[1].host = true;
  QueltPlayers::SaveSetup(players);
  Net::SetInfo(Net::Me(), "rl", "learns");
  Learners learners(mila);
  for (const char* name : {"Lena", "Emil", "Aya"}) learners.Come(1, name);
  learners.Appear({-9, 0, 0});
  float points = 270;
  // Points go down by 30 before they are given: the first person gets 240, the next 210, so no two
  // share a rank.
  for (RoomPlayer* player : Net::Everyone()) QueltScore::Add("points", points -= 30, {player});
  learners.Until([] { return true; });
  mila.Run(1);
  ScoreResults::Show("");
  mila.Run(2.5);
  Picture::Save(mila, "scores-ranked");
}

PICTURE("dashboard") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!EnterLesson(mila)) return;
  Learners learners(mila);
  // With the visitor, these make the class of 20.
  learners.Come(19);
  int number = 0;
  for (RoomPlayer* player : Net::Everyone()) {
    Net::SetInfo(player, "tm", number % 2 ? "blue" : "red");
    // The remainder spreads the points from 12 to 41 and the skill from 40 to 94, the same in each
    // run. Number 5 is in the blue team, with 12 + 35 % 30 = 17 points and 40 + 65 % 55 = 50 in
    // observing.
    QueltScore::Add("points", static_cast<float>(12 + number * 7 % 30), {player});
    QueltScore::CountSkill({player}, "observe", static_cast<float>(40 + number * 13 % 55), 100);
    ++number;
  }
  learners.Until([] { return true; });
  mila.Run(1);
  ScoreHost::Open();
  Picture::Save(mila, "scores-host");
  mila.stage.Click("Player_" + std::to_string(Net::Everyone()[4]->actor));
  Picture::Save(mila, "scores-host-chosen");
  ScoreHost::Open("past");
  mila.Run(2);
  mila.stage.Click("Session_" + QueltSessions::Current());
  Picture::Save(mila, "scores-past");
  // Rows of a past session go by account, while those of the running one above go by actor number.
  const std::string row = "Player_" + Net::AccountOf(Net::Everyone()[4]);
  // If the row doesn't turn up in time, nothing is pressed and the picture is taken all the same.
  if (mila.Until([&] { return mila.stage.Find("QueltScoreHost").Find(row) != nullptr; }, 10)) Picture::Press(mila, row);
  Picture::Save(mila, "scores-past-person");
}

// What somebody's words do to Ada, while one talks with her.
PICTURE("gauge") {
  Visitor jonas("jonas");  // whose lesson it is
  Picture::SetSize({1280, 720});
  const QueltCharacter* ada = MeetAda(jonas);
  if (!ada) return;
  // Kept so that the lesson's own scoring can be put back at the end, before the visitor goes
  // home.
  const ScoringSetup ofLesson = QueltScore::Setup();
  Change(jonas, [](ScoringSetup& setup) { setup = PlanetScores(); });
  StandBefore(jonas, *ada, 2.2f);
  const QueltScore::People me = QueltScore::Mine();
  QueltGauges::Show("curious", "Ada", me);
  QueltGauges::Show("points", "", me);
  // Starts the gauge at 70 and lets it settle for two seconds, so that the later loss of 20 is the
  // one change the picture catches, on its way to 50.
  QueltScore::Set("curious", 70, me);
  jonas.Run(2);
  QueltScore::Add("curious", -20, me);
  jonas.Run(0.3);
  Picture::Shoot("gauge.png");
  Change(jonas, [&](ScoringSetup& setup) { setup = ofLesson; });
  jonas.GoHome();
}
