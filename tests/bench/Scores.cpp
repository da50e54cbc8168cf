#include <cstdio>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/GaugeDriver.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/SessionExport.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "base/words/Dates.h"
#include "engine/scene/Scene.h"
#include "service/storage/Database.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Learners.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Mila decides, a class of 19 comes, and a zone is worth five points.
struct ScoredClass {
  Visitor mila;
  Learners learners{mila};
  int rounds = 0;

  bool Come() {
    if (!mila.EnterStudio() || !mila.Appear()) return false;
    ScoringSetup setup;
    setup.used = true;
    for (int i = 0; i < 9; ++i) {
      ScoreDef score;
      score.id = "s" + std::to_string(i);
      setup.scores.push_back(score);
    }
    ScoreRule rule;
    rule.id = "r";
    rule.when = "zone.entered";
    rule.amount = 5;
    setup.rules.push_back(rule);
    Draft<PlayersSetup> players = QueltPlayers::Edit();
    players->scoring = Record::ToTree(setup, Record::Blocks);
    QueltPlayers::SaveSetup(players);
    return mila.Until([] { return QueltScore::Setup().rules.size() == 1; }) && learners.Come(19);
  }
  void EverybodyScores() {
    ++rounds;
    for (const Own<Guest>& guest : learners.guests)
      guest->client->post.Raise(
          70, RoomList{"score.event", R"({"id":"zone.entered","actors":[)" + std::to_string(guest->actor()) + "]}"},
          Protocol::To::Master);
  }
  bool AllSeeAll() {
    const std::string wanted = "\"points\":" + std::to_string(5 * rounds) + ".0}";
    return std::ranges::all_of(learners.guests, [&](const Own<Guest>& guest) {
      return std::ranges::all_of(learners.guests, [&](const Own<Guest>& other) {
        const RoomPlayer* player = guest->client->room()->Find(other->actor());
        const std::string* value = player ? player->properties.Get<std::string>("sc") : nullptr;
        return value && value->find(wanted) != std::string::npos;
      });
    });
  }
};

}  // namespace

// 19 people earn points at once, until all see all: within how long 99 of 100 times.
MEASURE("score.add", "ms") {
  ScoredClass here;
  if (!here.Come()) return 1e9;
  std::vector<double> took;
  for (int i = 0; i < 100; ++i) {
    const double start = NetLoop::Now();
    here.EverybodyScores();
    if (!here.learners.Until([&] { return here.AllSeeAll(); })) return 1e9;
    took.push_back((NetLoop::Now() - start) * 1000);
  }
  std::ranges::sort(took);
  std::fprintf(stderr, "half within %.0f ms\n", took[took.size() / 2]);
  return took[took.size() * 99 / 100];
}

// The session ends while all of them score: until they have the news of it, which comes behind all points.
MEASURE("score.end", "ms") {
  ScoredClass here;
  if (!here.Come()) return 1e9;
  const double start = NetLoop::Now();
  here.EverybodyScores();
  QueltScore::EndSession(true);
  const auto heard = [](const Own<Guest>& guest) {
    return std::ranges::any_of(guest->heard, [](const RoomEvent& event) {
      const RoomList* list = event.code == 71 ? event.content.As<RoomList>() : nullptr;
      return list && (*list)[0].Or<std::string>("") == QueltScore::EndNotice;
    });
  };
  if (!here.learners.Until([&] { return std::ranges::all_of(here.learners.guests, heard); })) return 1e9;
  return (NetLoop::Now() - start) * 1000;
}

// A calm frame with pills, ten gauges and 20 people.
MEASURE("score.frame", "ms") {
  ScoredClass here;
  if (!here.Come()) return 1e9;
  for (const ScoreDef& score : QueltScore::Setup().scores) QueltGauges::Show(score.id, "", QueltScore::Mine());
  here.mila.Run(4);
  auto& hud = *Scenes::Find("QueltScoreHud")->Get<ScoreHud>();
  auto& driver = *Scenes::Find("QueltGauges")->Get<GaugeDriver>();
  std::vector<GaugeView*> views;
  for (const ScoreDef& score : QueltScore::Setup().scores) {
    Node* gauge = Scenes::Find("Gauge_" + score.id);
    if (gauge) views.push_back(gauge->Get<GaugeView>());
  }
  if (views.size() != 10) return 1e9;
  const size_t before = Allocations();
  const double seconds = Quickest(200, [&] {
    hud.OnFrame();
    for (GaugeView* view : views) view->OnLateFrame();
  });
  if (Allocations() != before) {
    std::fprintf(stderr, "%zu allocations\n", Allocations() - before);
    return 1e9;
  }
  driver.OnFrame();
  return seconds * 1000;
}

// The dashboard of a full room, while one value changes.
MEASURE("score.host", "ms") {
  ScoredClass here;
  if (!here.Come()) return 1e9;
  ScoreHost::Open();
  here.mila.Run(2);
  auto& host = *Scenes::Find("ScoreHost")->Get<ScoreHost>();
  float number = 0;
  return 1000 * Quickest(50, [&] {
           Net::PlayerChanged.Get()(Net::EveryoneNow()[5], {{"sc", std::to_string(++number)}});
           host.OnFrame();
         });
}

// A session of 20,000 events, until its table is written.
MEASURE("score.past", "s") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Until([] { return !QueltSessions::Current().empty(); })) return 1e9;
  const std::string id = QueltSessions::Current();
  {
    Database database(Visitor::Service().Certificate().parent_path() / "quelt.db", Database::Use::Write);
    database.Run("BEGIN IMMEDIATE");
    for (int i = 0; i < 20000; ++i) {
      const Json event{{"eid", std::to_string(i)},
                       {"at", Dates::Utc(Dates::Now(), 3)},
                       {"sys", "score"},
                       {"type", "change"},
                       {"ref", "points"},
                       {"user", 1},
                       {"data", {{"delta", 5}, {"value", 5 * i}, {"why", "right answer: The eight planets"}}}};
      database.Run("INSERT OR REPLACE INTO sessionEvents VALUES (?, ?, 1, ?)", id, std::to_string(i), WriteJson(event));
    }
    database.Run("COMMIT");
  }
  PastSession session{.id = id, .setup = QueltScore::Setup()};
  double best = 1e9;
  for (int run = 0; run < 3; ++run) {
    const double start = NetLoop::Now();
    auto table = SessionExport::Table(session, SessionExport::Events);
    if (!mila.Until([&] { return table.Done(); })) return 1e9;
    best = std::min(best, NetLoop::Now() - start);
  }
  return best;
}
