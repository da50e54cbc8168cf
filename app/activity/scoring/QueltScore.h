#pragma once
#include "app/activity/scoring/ScoreReason.h"
#include "app/activity/scoring/ScoringSetup.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// Who may not have points for the asking: see QueltScore::Gives.
struct ScoreWish {
  static constexpr const char *AddOp = "add", *SetOp = "set", *SkillOp = "skill", *BadgeOp = "badge";
  std::string op;
  std::vector<int> actors;  // 0: who plays here, outside a room
  std::string id;           // of the score, skill or badge
  float n = 0;              // the change, the new value, or what was earned of a skill
  float possible = 0;       // of a skill
  ScoreReason why;
  std::string forWho = ScoreRule::ForPlayer;
  std::string session;  // in which it was asked for, as of ScoreHappened
  FIELDS(op, actors, id, n, possible, why, Named("for", forWho), session)
};

// Everybody's scores, skills and badges. Every device reads them; the deciding one changes them.
//
//   QueltScore::Add("points", 10, {player}, {"score.why.quizRight", {quiz.name}});
//
// Ask in the frame in which something is decided, on the device that decides it, and once with all whom it concerns:
// what belongs to a team or to the room then counts once. The service keeps people's values with the session, so who
// leaves and returns goes on with them. No player means oneself, also outside a room.
class QueltScore {
 public:
  using Player = const RoomPlayer*;
  using People = std::vector<RoomPlayer*>;
  // Values of a player; of the room, with the team's id; and of the room.
  static constexpr const char *ScoresKey = "sc", *SkillsKey = "sk", *BadgesKey = "bd", *SlipsKey = "slip";
  static constexpr const char *TeamPrefix = "sct.", *RoomKey = "scr";
  static constexpr const char *OpRequest = "score.op", *EventRequest = "score.event", *EndRequest = "score.end",
                              *EndNotice = "score.end", *ResultsNotice = "score.results";

  // ---- what there is
  static const ScoringSetup& Setup();
  static float Get(std::string_view score, Player player = nullptr);  // of their team's or the room's score too
  static float GetTeam(std::string_view score, std::string_view team);
  static float GetRoom(std::string_view score);
  static int64_t When(std::string_view score, Player player);  // it changed last; the largest number: never
  struct Parts {
    float earned = 0, possible = 0;
  };
  static Parts SkillParts(std::string_view skill, Player player = nullptr);
  static float Skill(std::string_view skill, Player player = nullptr);  // percent; no number before anything counted
  static std::vector<std::string> Badges(Player player = nullptr);
  static bool Has(std::string_view badge, Player player = nullptr);

  // ---- changes
  static People Mine();
  static void Add(const std::string& score, float n, const People& people = Mine(), const ScoreReason& why = {},
                  const std::string& forWho = ScoreRule::ForPlayer);
  static void Set(const std::string& score, float n, const People& people = Mine(), const ScoreReason& why = {});
  static void CountSkill(const People& people, const std::string& skill, float earned, float possible,
                         const ScoreReason& why = {});
  static void GiveBadge(const std::string& badge, const People& people = Mine());
  // From a learner's device counts what a script of the scene does, and what a feature finds right: "yes, this question
  // of ours gives five points". None: it has to read something before it can say.
  using Giver = std::function<std::optional<bool>(Player by, const ScoreWish& wish)>;
  static inline PerRun<std::vector<Giver>> Gives;

  // ---- results
  static void ShowResults(const People& people);                 // to these
  static void EndSession(bool showResults);                      // for everybody
  static inline PerRun<Event<const std::string&>> ResultsAsked;  // with the session that they belong to

  // ---- standings
  static float SkillsAverage(Player player = nullptr);
  static std::optional<GradeResult> Grade(Player player = nullptr);  // none where grades are off
  static GradeResult GradeOf(const GradeSetup& setup, float value);
  struct Entry {
    std::string name;
    float value = 0;
    bool mine = false;
    RoomPlayer* player = nullptr;  // or
    std::string team;
    int64_t when = 0;      // of a person: since then they have it
    bool lowWins = false;  // of a score whose low values are good, such as mistakes
    // Of people with as many points, whoever had them first is ahead. Teams share a place.
    bool Before(const Entry& other) const {
      return value != other.value ? (value < other.value) == lowWins : when < other.when;
    }
  };
  static void BestFirst(std::vector<Entry>& board, const ScoreDef& score);
  static std::vector<Entry> Board();         // the best first
  static int Rank(Player player = nullptr);  // 1 is the best; 0: not on the board
  struct View {
    std::string_view own;  // ScoringSetup::Live, AtEnd or Nothing
    bool others = false;   // other people's places too
  };
  static View Visibility(Player player = nullptr);

  // ---- news. A score, who ("me", "team:red", "room"), by how much, and why
  static inline PerRun<Event<const std::string&, const std::string&, float, const std::string&>> Changed;
  static inline PerRun<Event<const std::string&>> BadgeEarned;  // by the player here
  static void RaiseChanged(const std::string& score, const std::string& who, float change, const std::string& why);

  static void Boot();

 private:
  static void ReadSetup();
  static void HearPlayer(RoomPlayer* player, const RoomTable& changes);
  static void HearRoom(bool in);
  static void Describe(RoomPlayer* player, Json& state);
  static void Send(ScoreWish wish, const People& people);
  static inline PerRun<ScoringSetup> setup_;
  static inline PerRun<std::set<std::string, std::less<>>> seenBadges_;
};

}  // namespace Quelt::Creator
