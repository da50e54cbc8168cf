#pragma once
#include <functional>

#include "app/classroom/tours/TourTargets.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

class Scene;

namespace Quelt::Tutorial {

// Shows a newcomer around the home screen: where spaces are, how one enters them, where the settings lie. It ends with
// the home screen.
class QueltHomeTour final : public Component {
 public:
  static bool IsRunning() { return running.Get() != nullptr; }
  static void Begin();
  static void Abort();        // it doesn't count as seen
  static bool IsHomeReady();  // signed in, and nothing lies over it

  struct Step {
    std::string line, icon;
    std::function<Box*()> target, then;  // the second from the middle of the line on
    std::function<bool()> done;          // none: one reads it, and goes on
    std::function<bool()> skipIf;        // asked once, when its turn comes
    std::function<void()> onSkip;
    bool dim = true;
  };
  static std::vector<Step> Steps();

  void OnStart() override;
  void OnDestroy() override;

 private:
  Routine Tour();
  Routine Welcome(int total);
  Routine Show(Step step, int number, int total);
  Routine Goodbye(int total);
  void Replay();
  void AskToLeave();
  void SkipStep() { skipPressed_ = true; }
  void Next() { nextPressed_ = true; }
  void Remind(bool nudges);
  void Say(const std::string& line);
  void Finish(bool seen);
  void Clear();  // nothing of it is seen or heard any more
  void SceneChanged(Scene& scene);

  static inline Only<QueltHomeTour> running;
  std::string line_;
  bool nextPressed_ = false, skipPressed_ = false, leaving_ = false, toIsland_ = false;
  float spoken_ = 0;  // seconds that the line takes
  double remindAt_ = 0;
  int reminders_ = 0;
  Vector2 pointer_;  // where it was at the last reminder
};

}  // namespace Quelt::Tutorial
