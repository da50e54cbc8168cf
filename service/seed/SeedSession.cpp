/*
 * Writes one finished session of a scene into the database: the session, its host, and for each
 * learner a final state with the events that add up to the score. The figures follow from a
 * learner's place in the list, so they are the same each time; only the moments depend on the
 * clock. The scene and its space must be stored before, since the host is looked up there.
 */
#include "service/seed/SeedSession.h"

#include <array>

#include "base/words/Dates.h"
#include "service/storage/Database.h"

namespace {

constexpr const char* Learners[]{"Amira Haddad",  "Ben Schulz",   "Chiara Rossi", "David Kim",   "Elif Yılmaz",
                                 "Finn Petersen", "Hannah Vogel", "Ibrahim Sow",  "Jonas Weber", "Julia Novak",
                                 "Karim Aziz",    "Lea Martin",   "Lucas Moreau", "Mei Tanaka",  "Nils Berg",
                                 "Olga Petrova",  "Paul Lefèvre", "Rosa Jiménez", "Sami Laine",  "Tom Okafor"};
constexpr const char* Badges[]{"b.eye", "b.lie", "b.far", "b.mind", "b.hand"};
constexpr int64_t FirstGuest = 9'000'001;  // they have no accounts here
constexpr int Minutes = 18;

// The same class each time: spread out, but by no chance.
int Spread(int person, int step, int from, int to) { return from + (person * step + 7) % (to - from + 1); }

}  // namespace

void SeedSession::Add(Database& database, const std::string& scene, const Json& scoring) {
  using namespace std::chrono_literals;
  const Moment began = Dates::Now() - 30 * 24h;
  const auto stored = [](Moment moment) { return Dates::Format(moment, "yyyy-MM-dd HH:mm:ss"); };
  // Made from the scene alone, so a second call for the same scene would use the same id again.
  const std::string id = "lastmonth" + scene, room = "scene-" + scene + "-together-seeded";
  database.Run("INSERT INTO sessions (id, scene, room, began, heard, ended, setup) VALUES (?, ?, ?, ?, ?, ?, ?)", id,
               scene, room, stored(began), stored(began + Minutes * 1min), stored(began + Minutes * 1min),
               WriteJson({{"scoring", scoring}}));
  // The host is the owner of the space the scene belongs to. If no such scene is stored, the
  // SELECT yields no row and the session has no host.
  database.Run(
      "INSERT INTO sessionPlayers (session, person, state) SELECT ?, person,"
      " json_object('user', person, 'name', 'Jonas', 'host', json('true')) FROM (SELECT owner AS person FROM spaces"
      " JOIN scenes ON scenes.space = spaces.id WHERE scenes.id = ?)",
      id, scene);
  // Neither starts again with the next learner: event ids stay unique within the session, and each
  // event's time is shifted by one more second.
  int number = 0, events = 0;
  for (int person = 0; const char* name : Learners) {
    const int64_t user = FirstGuest + person;
    // Spread() stays within its bounds, so the score is a multiple of 5 from 40 to 130. The first
    // learner gets 5 * (8 + 7 % 19) = 75 and 6 + 7 % 6 = 7 tasks.
    const int reached = 5 * Spread(person, 13, 8, 26), tasks = Spread(person, 5, 6, 11);
    Json badges = Json::array();
    for (int i = 0; i < 5; ++i) {
      // Gives everyone one or two badges: the first learner those at 0 and 3, the second only the
      // one at 2.
      if ((person + i) % 3 == 0) badges.push_back(Badges[i]);
    }
    const auto skill = [&](int step) { return Json::array({Spread(person, step, 12, 40), 40}); };
    const Json state{{"user", user},
                     {"name", name},
                     {"host", false},
                     {"scores", {{"e.steps", reached}}},
                     {"skills", {{"e.observe", skill(7)}, {"e.reason", skill(11)}, {"e.together", skill(17)}}},
                     {"badges", badges},
                     {"objectives", {{"done", tasks}, {"of", 11}}}};
    database.Run("INSERT INTO sessionPlayers (session, person, state) VALUES (?, ?, ?)", id, user, WriteJson(state));
    const auto happened = [&](int minute, const char* type, const char* ref, Json data) {
      const Json event{{"eid", std::to_string(++events)},
                       {"at", Dates::Utc(began + minute * 1min + number++ * 1s, 3)},
                       {"sys", "score"},
                       {"type", type},
                       {"ref", ref},
                       {"user", user},
                       {"data", std::move(data)}};
      // The counter was raised while the event was built, so the row's id equals the "eid" inside
      // it.
      database.Run("INSERT INTO sessionEvents VALUES (?, ?, ?, ?)", id, std::to_string(events), user, WriteJson(event));
    };
    // Splits the score into steps of at most 20, two minutes apart. A score of 45 gives 20, 20 and
    // 5 at minutes 3, 5 and 7, with values 20, 40 and 45, so the last one matches the stored
    // state.
    for (int left = reached, minute = 3; left > 0; left -= 20, minute += 2)
      happened(minute, "change", "e.steps",
               {{"delta", std::min(left, 20)},
                {"value", reached - left + std::min(left, 20)},
                {"why", ""},
                {"reason", {{"key", "score.why.spotComplete"}, {"about", {minute % 4 ? "Mars" : "Neptune"}}}}});
    for (const Json& badge : badges) happened(20, "badge", badge.get<std::string>().c_str(), {{"name", badge}});
    ++person;
  }
}
