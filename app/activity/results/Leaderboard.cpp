/*
 * Offers each score of the setup to the screens as a ranked list. The registered functions give
 * the ids and names of the scores, and RowsOf gathers the entries for one id: the room, the teams
 * or the people, depending on the scope. Ranked then sorts, shortens and turns them into rows.
 */
#include "app/activity/results/Leaderboard.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/screens/ScreenLists.h"

namespace Quelt::Creator {

namespace {

using Place = QueltScore::Entry;

// Shortens only after sorting, so the best remain. A tie at the end is cut as well: with room for
// three, 90, 80, 70, 70 loses the last.
ScreenLists::Rows Ranked(const ScoreDef& score, std::vector<Place> places, size_t most) {
  QueltScore::BestFirst(places, score);
  if (places.size() > most) places.resize(most);
  ScreenLists::Rows rows;
  for (size_t i = 0; i < places.size(); ++i) {
    const Place& place = places[i];
    // In a sorted list the neighbour above is enough to find a tie: in 90, 90, 70 only the second
    // is level.
    const bool level = i > 0 && !places[i - 1].Before(place);
    ScreenLists::Add(rows, {place.name, ScoreHud::Words(score, place.value), place.mine}, level);
  }
  return rows;
}

// An id without a score gives no rows. Teams are listed even if nobody is in them; hosts are left
// out among people.
ScreenLists::Rows RowsOf(const std::string& id, size_t most) {
  const ScoreDef* score = QueltScore::Setup().Score(id);
  if (!score) return {};
  std::vector<Place> places;
  if (score->scope == ScoreDef::Room) {
    places = {{QueltLoc::Get("score.scope.room"), QueltScore::GetRoom(id)}};
  } else if (score->scope == ScoreDef::Team) {
    for (const TeamDef& team : QueltPlayers::Setup().teams)
      places.push_back({team.Name(), QueltScore::GetTeam(id, team.id), QueltPlayers::TeamOf() == team.id});
  } else if (!QueltCreatorNet::Online()) {
    places = {{QueltLoc::Get("screens.value.you"), QueltScore::Get(id), true}};
  } else {
    for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
      if (!QueltPlayers::IsHost(player) && QueltPlayers::Counted(player))
        places.push_back({QueltCreatorNet::NameOf(player),
                          QueltScore::Get(id, player),
                          player == QueltCreatorNet::Me(),
                          player,
                          {},
                          QueltScore::When(id, player)});
    }
  }
  return Ranked(*score, std::move(places), most);
}

}  // namespace

void RegisterLeaderboard() {
  ScreenLists::Register({.id = "leaderboard",
                         .nameKey = "screens.list.leaderboard",
                         .targets =
                             [] {
                               // Asked at each call, so the list follows the setup.
                               std::vector<std::string> ids;
                               for (const ScoreDef& score : QueltScore::Setup().scores) ids.push_back(score.id);
                               return ids;
                             },
                         .say =
                             [](const std::string& id) {
                               const ScoreDef* score = QueltScore::Setup().Score(id);
                               return score ? score->Name() : "?";
                             },
                         .rows = &RowsOf,
                         .list = "scores"});
}

}  // namespace Quelt::Creator
