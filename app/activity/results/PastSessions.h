#pragma once
#include "app/activity/quizzes/QuizAttempt.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/panels/Studio.h"
#include "app/interface/widgets/QueltContextMenu.h"

namespace Quelt::Creator {

// A session as it was: who took part, what they reached, and how the scene was scored then. Names of what it mentions
// come from its own events, as things may have been changed or deleted since.
struct PastSession {
  struct Player {
    int64_t user = 0;
    std::string name;
    bool host = false;
    std::map<std::string, float> scores;
    std::map<std::string, std::vector<float>> skills;
    std::vector<std::string> badges;
    std::string grade;                         // in today's language where its value is known
    std::optional<std::pair<int, int>> tasks;  // done, and of how many
    float SkillOf(const std::string& skill) const;
  };
  // How somebody did in a quiz: the result that stands, or as far as they came.
  struct Quiz {
    std::string id, name;
    std::optional<QuizResult> result;
    int answers = 0;
    double points = 0;                      // so far
    std::map<std::string, double> waiting;  // what a host's decision adds, by question; below 0: takes back
    std::map<std::string, bool> decided;    // what hosts said to the last answer of each question
    std::set<std::string> attempts;         // as the log calls them
    std::string Words() const;
  };
  std::string id;
  double opened = 0, ended = 0;  // seconds since 1970; 0: it runs
  double played = 0;             // since when: its makers may have come long before the first learner
  ScoringSetup setup;
  std::vector<Player> players;                   // hosts last
  std::map<int64_t, std::vector<Quiz>> quizzes;  // by user; 0: those in anonymous ones
  std::map<std::string, Json> unread;            // events of written answers that wait for a host, by their name

  static std::optional<PastSession> Read(const Json& record);
  // Its events know more of quizzes: who hasn't finished, and what a host decided once somebody had gone.
  void AddQuizzes(const Json& events);
  Quiz& QuizOf(int64_t user, const std::string& quiz);
  std::vector<std::pair<std::string, std::string>> QuizNames() const;  // by id, in the order in which they were taken
  std::vector<const Player*> Learners() const;
  const ScoreDef* FirstScore() const;                              // of a person; none if there is none
  std::optional<GradeResult> GradeOf(const Player& player) const;  // none where grades were off
  std::optional<GradeResult> StarsOf(const Player& player) const;  // none unless learners saw some
  const Player* Find(int64_t user) const [[clang::lifetimebound]];
  std::string NameOf(int64_t user) const;
  std::string ClockAt(const Json& event) const;  // since it is played; "-2:05" for what its makers did before
};

// The sessions of this scene: a list, the one that is chosen, and what somebody did in it.
class PastSessions final : public Object {
 public:
  explicit PastSessions(Studio& studio) : studio_(studio) {}
  void Build();
  void Leave() { shown_ = false; }
  void Refresh();
  void SessionChanged() { next_ = 0; }
  void Pick(const std::string& id);

 private:
  struct Summary {
    std::string id;
    double opened = 0, ended = 0, played = 0;
    int players = 0;
    std::vector<std::string> hosts;
    int Learners() const { return std::max(players - static_cast<int>(hosts.size()), 0); }
    bool Played() const { return players > 1 || Learners() > 0; }  // two who both lead have played it, too
    bool operator==(const Summary&) const = default;
  };
  Task<> LoadList();
  Task<> LoadSession(std::string id, bool asked);  // asked: somebody waits for it
  Task<> LoadEvents(int64_t user, bool asked);
  void DrawList();
  void DrawSession();
  void UpdateSession();
  void DrawSummary();
  std::array<bool, 4> Columns() const;  // that say something
  void DrawPlayers();
  void UpdatePlayers();
  void DrawUnread();
  void Decide(const Json& answer, bool accept);
  void DrawQuizzes();
  void DrawRecord();
  void FillRecord();
  void UpdateRecord();
  std::string Facts() const;  // what is said of the player whose record is open
  std::string About(const Summary& one) const;
  void OpenPlayer(int64_t user);
  void OpenFiles();
  std::string Length(double played, double ended, const std::string& id) const;

  Studio& studio_;
  struct Row {
    int64_t user = 0;
    std::array<Ref<::Label>, 4> cells;  // grade, score, badges, tasks
    int stars = 0;                      // that stand for the grade
  };
  Ref<Box> list_, page_;                           // side by side on the stage
  Ref<Box> summary_, unread_, players_, quizzes_;  // one below the other on the page
  std::vector<Row> rows_;
  std::array<bool, 4> columns_{};
  std::optional<std::vector<Summary>> all_;
  std::string chosen_;
  std::optional<PastSession> session_;
  Json answers_;                // its events of quizzes
  std::optional<Json> record_;  // of the player whose record is open
  std::string facts_;           // as they stand there
  Ref<::Label> running_;        // in the list: how long this session has gone on
  int64_t player_ = 0;
  bool detailsCame_ = false;  // with the first of them: before, the page had their room
  Ref<QueltButton> csv_, pdf_;
  bool shown_ = false, loading_ = false, showEmpty_ = false;
  bool failed_ = false;  // they know that the list can't be had
  double next_ = 0;
};

}  // namespace Quelt::Creator
