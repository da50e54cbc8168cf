// Points, skills and badges: who gets them, how often, and what becomes of them when people leave.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "engine/interface/controls/DropDown.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// A field of the wrong kind costs only itself: grade is a list and leaderboard a number here, both
// fall back to their defaults, and the rule beside them is still read. Scores that are missing
// give one default score, while an empty list stays empty.
TEST(ScoringSetup, ReadsWhatScenesHaveStored) {
  const auto read = [](const char* text) { return Record::Read<ScoringSetup>(text, Record::Blocks).OrDefault(); };
  const ScoringSetup old = read(R"({"grade":[],"leaderboard":7,"rules":[{"for":"team"}]})");
  EXPECT_FALSE(old.grade.on);
  EXPECT_EQ(old.leaderboard.by, "points");
  EXPECT_EQ(old.rules.at(0).forWho, ScoreRule::ForTeam);
  EXPECT_EQ(old.scores.size(), 1u);
  EXPECT_TRUE(read(R"({"scores":[]})").scores.empty());

  // The expected shares fit a missing min read as 0 and a missing max as 100: (75 - 50) / (100 -
  // 50) = 0.5, and 3 / 100 = 0.03. Clamp doesn't use that 100, as 300 stays 300. With min 10 above
  // max 5, the share still stays within 0 to 1, and the value ends at max.
  const struct {
    std::optional<float> min, max;
    float value, share, clamped;
  } cases[]{{50, {}, 75, 0.5f, 75}, {100, {}, 300, 0, 300}, {10, 5, 3, 1, 5}, {{}, {}, 3, 0.03f, 3}};
  for (const auto& [min, max, value, share, clamped] : cases) {
    ScoreDef score;
    score.min = min;
    score.max = max;
    // Shares come from a division and may be off by a rounding; a clamped value must match
    // exactly.
    EXPECT_FLOAT_EQ(score.Share(value), share);
    EXPECT_EQ(score.Clamp(value), clamped);
  }
}

// With highGood the order is 9, 2, 0, without it 0, 2, 9.
TEST(Scoring, WhoeverMadeTheFewestMistakesIsFirst) {
  for (const bool highGood : {true, false}) {
    std::vector<QueltScore::Entry> board{{"two", 2}, {"nine", 9}, {"none", 0}};
    QueltScore::BestFirst(board, {.highGood = highGood});
    EXPECT_EQ(board.front().name, highGood ? "nine" : "none");
    // "two" stands in the middle both times, and must come before 0 in one round and before 9 in
    // the other. Before() gets no highGood, so after BestFirst the entries themselves must hold
    // enough to tell.
    EXPECT_TRUE(board[1].Before(board.back()));
  }
}

// The tests below count on these numbers. Entering "dock" gives 5 points and 5 of 10 for care,
// thus a skill of 50; entering a zone, whichever it is, gives the team 2 stars, up to 30. A right
// quiz answer gives its own value as points. The badge "ten" comes with 10 points, and 25 points
// pass the threshold of 20 but not 30, which reads "B".
constexpr const char* Class = R"({"players":{"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"auto"},"scoring":{
  "scores":[{"id":"points"},{"id":"stars","scope":"team","max":30},{"id":"planet","scope":"room"}],
  "skills":[{"id":"care"}],
  "rules":[{"when":"zone.entered","target":"dock","score":"points","amount":5,"skill":"care","possible":10},
           {"when":"zone.entered","score":"stars","amount":2},
           {"when":"quiz.right","score":"points","useValue":true}],
  "grade":{"on":true,"basis":"points","style":"letters","thresholds":[10,20,30]},
  "badges":[{"id":"ten","when":"scoreReaches","target":"points","n":10},{"id":"crew","team":true},
            {"id":"clean","when":"spotClean","target":"shelf"}]}}})";

// This device decides; the others are learners.
struct ScoringTest : LearnersTest {
  // Both are set by Open() and null before it, so each test calls that first.
  Guest *lena = nullptr, *ben = nullptr;
  bool isReading = false;

  // The scene has to be loaded and its teams known before the learners come, since they are put
  // into "red" as they arrive.
  void Open() {
    TP level = Level();
    level.Textes[0].properties = Class;
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltPlayers::Setup().HasTeams(); }));
    // Only "quiz.right" gets a check. The other three count without one, once they are registered.
    for (const char* id : {"zone.entered", "quiz.right", "spot.wrong", "spot.complete"}) {
      ScoreEventDef def{.id = id};
      if (def.id == "quiz.right")
        def.check = [this](const RoomPlayer&, ScoreHappened& happened) -> std::optional<bool> {
          // No answer yet, which is neither yes nor no: what was asked has to wait until the check
          // can decide.
          if (isReading) return std::nullopt;
          // The event is changed in place, so what the rules give is the limited value: 1e9
          // becomes 4 and -1e9 becomes 0.
          happened.value = std::clamp(happened.value, 0.0f, 4.0f);
          return happened.target != "none of ours";
        };
      ScoreEvents::Register(def);
    }
    lena = &Come("lena", "red");
    ben = &Come("ben", "red");
  }
  // This hides the inherited Come, which is why that one is called by its full name. The team is
  // written from this device, not by the guest's.
  Guest& Come(const char* name, const char* team) {
    Guest& guest = RoomsTest::Come(name);
    Net::SetInfo(At(guest), "tm", team);
    return guest;
  }
  // Looked up anew at each call by the guest's present actor, so no pointer to a player is kept
  // while people come and go.
  static RoomPlayer* At(const Guest& guest) { return Net::Find(guest.client->place().actor); }
  // Sends the wish from the guest's own client to the master, as a learner's device would. CatchUp
  // lets it arrive, so the caller can check the scores right after.
  void Ask(Guest& guest, const char* kind, const Json& wish) {
    guest.client->post.Raise(70, RoomList{kind, WriteJson(wish)}, Protocol::To::Master);
    CatchUp();
  }
};

TEST_F(ScoringTest, WhatIsSharedCountsOnceAndEachPersonGetsTheirs) {
  Open();
  // Everyone() names three people, yet a room's score grows by 10 and not by 30.
  QueltScore::Add("planet", 10, Net::Everyone());
  EXPECT_EQ(QueltScore::GetRoom("planet"), 10);
  // Two from one team make 5 for that team, not 10.
  QueltScore::Add("stars", 5, {At(*lena), At(*ben)});
  EXPECT_EQ(QueltScore::GetTeam("stars", "red"), 5);
  EXPECT_EQ(QueltScore::GetTeam("stars", "blue"), 0);
  // ForRoom widens the gift from lena to every team. Red would have 5 + 100 and blue 0 + 100, and
  // both stop at the max of 30.
  QueltScore::Add("stars", 100, {At(*lena)}, {}, ScoreRule::ForRoom);
  EXPECT_EQ(QueltScore::Get("stars", At(*ben)), 30) << "its most";
  EXPECT_EQ(QueltScore::GetTeam("stars", "blue"), 30);

  // Points belong to persons, so ForTeam gives 12 to each in red. This device's player is in no
  // team and keeps 0. Ben passes 10 and so gets the badge "ten" without anybody giving it.
  QueltScore::Add("points", 12, {At(*lena)}, {}, ScoreRule::ForTeam);
  EXPECT_EQ(QueltScore::Get("points", At(*ben)), 12);
  EXPECT_EQ(QueltScore::Get("points"), 0);
  EXPECT_EQ(QueltScore::Badges(At(*ben)), std::vector<std::string>{"ten"});
  QueltScore::GiveBadge("crew", {At(*lena)});
  EXPECT_TRUE(QueltScore::Has("crew", At(*ben)));
  // Set replaces ben's 12 with 25, while lena keeps 12. That puts ben first and her second.
  QueltScore::Set("points", 25, {At(*ben)});
  EXPECT_EQ(QueltScore::Grade(At(*ben))->words, "B");
  EXPECT_EQ(QueltScore::Rank(At(*ben)), 1);
  EXPECT_EQ(QueltScore::Rank(At(*lena)), 2);
}

TEST_F(ScoringTest, WhoeverLeadsSeesHowTeamsDoHoweverManyAreInEach) {
  Open();
  Come("milo", "blue");
  // Red has 20 stars and blue none, so the mean over teams is 10. Over the three learners it would
  // be 40 / 3, about 13, because red has two of them.
  QueltScore::Add("stars", 20, {At(*lena)});
  CatchUp();
  ScoreHost::Open();
  stage.Run(1.2);
  EXPECT_EQ(stage.Find("QueltScoreHost").Find("score.stars")->Below<Label>()->text(), "10");

  // Counts the scores offered for a person once their row is clicked. Two of the three can be
  // given to lena, and one fewer to ben when he has no team.
  const auto canGive = [&](const Guest& guest) {
    stage.Click("Player_" + std::to_string(guest.actor()));
    return stage.Find("Points").Below<DropDown>()->options().size();
  };
  EXPECT_EQ(canGive(*lena), 2u);
  // An empty "tm" stands for no team.
  Net::SetInfo(At(*ben), "tm", "");
  CatchUp();
  EXPECT_EQ(canGive(*ben), 1u) << "nobody would get what he gets for his team";
  stage.Press(Key::Escape);
  stage.Run(0.3);
  EXPECT_FALSE(ScoreHost::IsOpen());
}

// The service believes no learner's device about points while somebody leads.
TEST_F(ScoringTest, WhoeverLeadsIsToldWhatPeopleGet) {
  Open();
  ASSERT_TRUE(Until([] { return !QueltSessions::Current().empty(); }));
  // Ben gets the right to write, and the test waits until this device knows of it. Points given
  // earlier might not be told to him.
  PlainWorld::LetWrite(backend.service, 42, "ben");
  ASSERT_TRUE(Until([&] { return QueltPlayers::MayEdit(At(*ben)); }));
  QueltScore::Add("points", 5, {At(*lena)});
  CatchUp();
  // Guests hear other events too: content that isn't a list, an empty list, or one that doesn't
  // begin with text is passed over.
  const auto told = [](const Guest& guest) {
    return std::ranges::count_if(guest.heard, [](const RoomEvent& event) {
      const RoomList* list = event.content.As<RoomList>();
      return list && !list->empty() && list->front().Or<std::string>("") == "session.told";
    });
  };
  // Told once, and only to ben who may edit. Lena hears nothing of it, though the points are hers.
  EXPECT_EQ(told(*ben), 1);
  EXPECT_EQ(told(*lena), 0);
}

TEST_F(ScoringTest, OfEqualOnesWhoeverWasFirstIsAheadAndOthersShareAPlace) {
  Open();
  const Guest &milo = Come("milo", "blue"), &nina = Come("nina", "blue");
  QueltScore::Add("points", 10, {At(*ben)});
  const int64_t when = QueltScore::When("points", At(*ben));
  // When() counts in milliseconds. Without this wait both gifts could bear the same time, and then
  // nobody would have been first.
  ASSERT_TRUE(Until([&] { return Multiplayer::Client().Seconds() * 1000 > static_cast<double>(when + 1); }));
  QueltScore::Add("points", 10, {At(*lena)});
  // Ben and lena have 10 each, and the earlier one leads. Milo and nina have nothing and share
  // place 3.
  const std::pair<const Guest*, int> places[]{{ben, 1}, {lena, 2}, {&milo, 3}, {&nina, 3}};
  for (const auto& [guest, place] : places) EXPECT_EQ(QueltScore::Rank(At(*guest)), place) << Net::NameOf(At(*guest));

  // The words about places are for this device's own player, and end with the explanation only
  // when it is needed.
  const auto explained = [] {
    const std::string why = Quelt::UI::QueltLoc::Get("score.card.place.first");
    return ScoreHud::PlaceWords(ScoreHud::When::Results).ends_with(why);
  };
  EXPECT_FALSE(explained()) << "nobody with as many is elsewhere";
  // No people are named, so it goes to this device's player. Now three have 10 and stand at
  // different places, which calls for the explanation.
  QueltScore::Add("points", 10);
  CatchUp();
  EXPECT_TRUE(explained());
}

TEST_F(ScoringTest, ALearnerGetsWhatRulesGiveAndNothingElse) {
  Open();
  const int me = lena->actor(), other = ben->actor();
  // Points and others are totals after each step, not what the step adds. Lena gets 5 for the
  // dock, then 4 for the quiz, as its value is limited, and stays at 9. An event that names ben
  // beside her is refused whole: she gets nothing for it either.
  const struct {
    const char* kind;
    Json wish;
    float points, others;
  } steps[]{
      {"score.op", {{"op", "add"}, {"actors", {me}}, {"id", "points"}, {"n", 1000}}, 0, 0},
      {"score.op", {{"op", "badge"}, {"actors", {me}}, {"id", "ten"}}, 0, 0},
      {"score.event", {{"id", "zone.entered"}, {"target", "dock"}, {"actors", {me}}}, 5, 0},
      {"score.event", {{"id", "zone.entered"}, {"target", "elsewhere"}, {"actors", {me}}}, 5, 0},
      {"score.event", {{"id", "zone.entered"}, {"target", "dock"}, {"actors", {me, other}}}, 5, 0},
      {"score.event", {{"id", "quiz.right"}, {"value", 1e9}, {"actors", {me}}}, 9, 0},
      {"score.event", {{"id", "quiz.right"}, {"value", -1e9}, {"actors", {me}}}, 9, 0},
      {"score.event",
       {{"id", "quiz.right"},
        {"value", "NaN"},
        {"actors", {me}},
        {"skill", "care"},
        {"earned", "NaN"},
        {"possible", 1}},
       9,
       0},
      {"score.event", {{"id", "quiz.right"}, {"target", "none of ours"}, {"value", 1}, {"actors", {me}}}, 9, 0},
      {"score.event", {{"id", "zone.entered"}, {"target", "dock"}, {"actors", {me}}, {"forBadges", true}}, 9, 0},
      {"score.event",
       {{"id", "spot.wrong"}, {"actors", {me}}, {"skill", "care"}, {"earned", 9}, {"possible", 9}},
       9,
       0},
      {"score.event", {{"id", "unheard of"}, {"value", 5}, {"actors", {me}}}, 9, 0},
  };
  for (const auto& [kind, wish, points, others] : steps) {
    Ask(*lena, kind, wish);
    EXPECT_EQ(QueltScore::Get("points", At(*lena)), points) << WriteJson(wish);
    EXPECT_EQ(QueltScore::Get("points", At(*ben)), others) << WriteJson(wish);
  }
  // 5 of 10 from the one dock that counted. Had the 9 of 9 sent with "spot.wrong" been added, it
  // would be 14 of 19.
  EXPECT_EQ(QueltScore::Skill("care", At(*lena)), 50);
  // Dock and elsewhere gave 2 each. The refused event for two people and the one marked forBadges
  // gave no stars.
  EXPECT_EQ(QueltScore::GetTeam("stars", "red"), 4) << "two zones";
  // Her device writes 1000 into her own properties. The score read here must not follow it.
  lena->client->post.Set(me, {{"sc", R"({"v":{"points":1000}})"}});
  CatchUp();
  EXPECT_EQ(QueltScore::Get("points", At(*lena)), 9);

  // The document in which it stands is still being read.
  isReading = true;
  Ask(*lena, "score.event", {{"id", "quiz.right"}, {"value", 1}, {"actors", {me}}});
  // A zone has no check of its own, yet it waits as well, behind the quiz that was asked before
  // it.
  Ask(*lena, "score.event", {{"id", "zone.entered"}, {"target", "dock"}, {"actors", {me}}});
  EXPECT_EQ(QueltScore::Get("points", At(*lena)), 9);
  isReading = false;
  CatchUp();
  // 9 + 1 for the quiz + 5 for the dock.
  EXPECT_EQ(QueltScore::Get("points", At(*lena)), 15) << "both, and each once";
  QueltScore::Set("points", 9, {At(*lena)});

  // What a feature vouches for.
  QueltScore::Gives->push_back([](const RoomPlayer*, const ScoreWish& wish) { return wish.n <= 3; });
  Ask(*lena, "score.op", {{"op", "add"}, {"actors", {me}}, {"id", "points"}, {"n", 3}});
  EXPECT_EQ(QueltScore::Get("points", At(*lena)), 12);
  Ask(*lena, "score.op", {{"op", "add"}, {"actors", {other}}, {"id", "points"}, {"n", 3}});
  EXPECT_EQ(QueltScore::Get("points", At(*ben)), 0);
}

TEST_F(ScoringTest, WhoLeavesFindsEverythingAgainUntilTheSessionEnds) {
  Open();
  const auto put = [&](const char* event, const Guest& who) {
    ScoreEvents::Raise({.id = event, .target = "shelf"}, {At(who)});
  };
  put("spot.wrong", *lena);
  QueltScore::Add("points", 15, {At(*lena)});
  // Nothing runs between the points and her leaving, so they must be kept by then without waiting
  // for a later moment.
  lena->client->Leave();  // at once
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  // She comes back as a new guest. From here on, "again" is used in place of lena.
  Guest& again = Come("lena", "red");
  EXPECT_EQ(QueltScore::Get("points", At(again)), 15);
  EXPECT_TRUE(QueltScore::Has("ten", At(again)));
  put("spot.complete", again);
  put("spot.complete", *ben);
  // Ben completes the same shelf without a mistake and gets the badge, so it is her mistake that
  // counts, and it outlived her leaving.
  EXPECT_FALSE(QueltScore::Has("clean", At(again))) << "the mistake was made before";
  EXPECT_TRUE(QueltScore::Has("clean", At(*ben)));

  // In the next session, she can earn it.
  ASSERT_TRUE(Until([] { return !QueltSessions::Current().empty(); }));
  const std::string first = QueltSessions::Current();
  QueltScore::EndSession(false);
  // An empty session also differs from the first, so this shows only that the old one is over. The
  // wait for a new one comes further down.
  ASSERT_TRUE(Until([&] { return QueltSessions::Current() != first; }));
  Ask(again, "session.mine", "");  // as each program does once it hears of it
  put("spot.complete", again);
  EXPECT_TRUE(QueltScore::Has("clean", At(again)));

  // What she did while her line was down, before the end, counts there and not here.
  for (const std::string& session : {first, std::string()}) {
    const float before = QueltScore::Get("points", At(again));
    Ask(again, "score.event",
        {{"id", "zone.entered"}, {"target", "dock"}, {"actors", {again.actor()}}, {"session", session}});
    EXPECT_EQ(QueltScore::Get("points", At(again)) - before, session.empty() ? 5 : 0);
  }
  ASSERT_TRUE(Until([] { return !QueltSessions::Current().empty(); }));
  const std::string second = QueltSessions::Current();
  // The notice names the first session, so it must not end the second one, which runs by now.
  Net::Notice(QueltScore::EndNotice, Json{{"session", first}, {"closer", Net::Me()->actor}});  // heard late
  CatchUp();
  EXPECT_EQ(QueltSessions::Current(), second);
}

TEST_F(ScoringTest, WhoseProgramEndsGoesOnWithTheirPoints) {
  Open();
  QueltScore::Add("points", 15, {At(*lena)});
  lena->patience = 1000;  // it doesn't come back
  // Unlike Leave(), a lost line keeps her place and marks her as away, which the next wait looks
  // for.
  lena->client->Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] {
    return std::ranges::any_of(Net::EveryoneNow(), [](const RoomPlayer* player) { return Net::IsAway(player); });
  }));
  Guest& again = Come("lena", "red");  // while her old place is kept
  EXPECT_EQ(QueltScore::Get("points", At(again)), 15);
  // This device, ben and one lena: her old place must go once she is back, or she would be counted
  // as a fourth.
  EXPECT_TRUE(Until([&] { return People() == 3; })) << "she is there twice";
  QueltScore::Add("points", 5, {At(again)});
  again.client->Leave();
  ASSERT_TRUE(Until([&] { return People() == 2; }));
  // 15 + 5. What she got in her second place counts, not what the old one held when its line
  // broke.
  EXPECT_EQ(QueltScore::Get("points", At(Come("lena", "red"))), 20);
}

}  // namespace
