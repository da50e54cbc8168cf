#pragma once
#include <map>
#include <source_location>

#include "tests/support/app/OwnSpace.h"

class Label;
namespace Quelt::Creator {
class QueltObjectives;
}

// Somebody who plays a ready-made activity to its end: they walk to what they are shown, around what stands between,
// read the cards that open there, press E and answer. Whoever reads French looks for the French words.
class ActivityPlayer {
 public:
  explicit ActivityPlayer(SpaceVisit& visit) : visit_(visit) {}

  void Begin(const std::string& activity);  // reads and closes what comes first: its film, what one's role is told
  void Play(const std::string& activity);   // to its end
  std::string wrong;                        // what wasn't as it should be, with the lines that found it
  bool sawFilm = false;                     // since the last beginning
  bool lost = false;                        // something stood in the way

  // ---- single steps
  static RuntimeMadeObject& Thing(std::string_view name);  // by its English name, as its maker saw it
  static Vector3 Feet();
  void Wait(double seconds);
  bool Walk(Vector3 to, float near = 0.5f);
  bool Walk(std::string_view name, float near = 0.5f) { return Walk(Thing(name).node().position(), near); }
  void Go(std::string_view to, std::string_view reads = {}, float near = 1);  // whatever card opens there is read
  void GoToAll(std::map<std::string_view, std::string_view> left);            // things, and the words on their cards
  void Use(std::string_view name);
  void EnterField();
  void PressOn(Node& button);  // with the mouse, or a finger
  void Choose(std::string_view words);
  void CloseAll();
  void AnswerQuiz(bool rightly = true);
  void FillShelf();
  static float Points(std::string_view score);  // "team": those of their team
  static std::string Words();                   // all that one reads now
  bool Reads(std::string_view words) { return Words().find(Mine(words)) != std::string::npos; }

 private:
  void QuizInArea();
  void Visit();
  void Story();
  void Lesson();
  void Lead();
  void Tour();
  void Teams();
  void Escape();
  void Safety();
  void Shop();
  Vector3 NextStep(Vector3 to);
  bool LeaveOthersQuiz();
  static bool HasTasks(const Quelt::Creator::QueltObjectives& list);
  bool Until(const std::function<bool()>& holds, double seconds = 30);
  void Check(bool holds, const std::string& words, std::source_location at = std::source_location::current());
  std::string Mine(std::string_view english) const;

  SpaceVisit& visit_;
  Stage& stage = visit_.stage;
  Json plan_;
  bool knowsWays_ = false;
  std::optional<std::string> played_;  // the session that was played to its end
};
