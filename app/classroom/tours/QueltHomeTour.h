#pragma once
#include <functional>
#include <optional>

#include "app/classroom/tours/TourTargets.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

class Scene;

namespace Quelt::Tutorial {

// Shows a newcomer around the home screen: where spaces are, how one enters them, where the settings lie. What it
// points at may be used: it waits meanwhile, and whoever has gone into a room finds it where it stood.
class QueltHomeTour final : public Component {
 public:
  static bool IsRunning() { return running.Get() != nullptr; }
  static void Begin();        // from its first card
  static bool GoOn();         // where this person has left it for a room; false: they haven't
  static void Abort();        // it doesn't count as seen
  static bool IsHomeReady();  // signed in, and nothing lies over it

  struct Step {
    std::string line, icon;
    std::function<Box*()> target, then;  // the second from the middle of the line on
    std::function<bool()> done;          // none: one reads it, and goes on
    std::function<bool()> skipIf;        // asked once, when its turn comes. What is done already is skipped, too
    std::function<void()> enter, onSkip;
    bool dim = true;
  };
  static std::vector<Step> Steps();

  void OnStart() override;
  void OnDestroy() override;

 private:
  struct Left {
    std::string person;
    size_t step = 0;
  };
  static inline PerRun<std::optional<Left>> left;

  Routine Tour();
  Routine Welcome(int total);
  Routine Show(Step step, int number, int total);
  void ShowCard(const Step& step, int number, int total);
  Routine UntilBack(Step step);
  void HearPress(const Box* lit);
  Routine Goodbye(int total);
  void Replay();
  void AskToLeave();
  void SkipStep() { skipPressed_ = true; }
  void Next() { nextPressed_ = true; }
  void Remind(bool nudges);
  void Say(const std::string& line);
  void Finish(bool seen);
  void Remember();
  void Clear();  // nothing of it is seen or heard any more
  void SceneChanged(Scene& scene);

  static inline Only<QueltHomeTour> running;
  std::string line_;
  bool nextPressed_ = false, skipPressed_ = false, leaving_ = false, toIsland_ = false;
  bool used_ = false;           // what the step points at
  std::optional<size_t> step_;  // none before the first one, and after the last
  float spoken_ = 0;            // seconds that the line takes
  double remindAt_ = 0;
  int reminders_ = 0;
  Vector2 pointer_;  // where it was at the last reminder
};

}  // namespace Quelt::Tutorial
