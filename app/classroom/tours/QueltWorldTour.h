#pragma once
#include "app/classroom/tours/TourLearner.h"
#include "app/classroom/tours/steps/TourStep.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

namespace Quelt::Tutorial {

class QueltTourBeacon;
class QueltTourCardVR;

// Shows a newcomer around the island: one step after the other, each over as soon as it is done or skipped. It lives as
// long as the room of the tour.
class QueltWorldTour final : public Component {
 public:
  static void Create();
  static bool IsRunning() { return instance.Get() != nullptr; }
  static inline PerRun<std::string> CurrentLine;             // of the step that is shown; empty before the first
  static std::vector<TourStep> Steps(TourLearner& learner);  // for this device
  static void Chime(Vector3 at, float pitch);

  void OnSkipStep();
  void AskToLeave();
  void Replay();  // says the step's line again
  void Leave();   // the tour and its room

  void OnCreate() override;
  void OnStart() override { Run(Tour()); }
  void OnFrame() override;
  void OnDestroy() override;

 private:
  enum class Ending { None, Done, Skipped, Left };
  Routine Tour();
  Routine ShowAround();
  void Begin(const TourStep& step, size_t number, size_t total);
  void Listen();  // to the buttons of the card
  void ShowCard(const TourStep& step, size_t number, size_t total);
  void HideCard();
  void ShowBeacon(const TourStep& step);
  void FreePointer(bool free);
  Ending Watch(const TourStep& step);
  void Remind(const TourStep& step);
  void Finish();

  static inline Only<QueltWorldTour> instance;
  Own<TourLearner> learner_ = Make<TourLearner>();
  Ref<QueltTourBeacon> beacon_;
  Ref<QueltTourCardVR> vrCard_;  // in a headset alone
  Vector3 stoodAt_;              // at the last reminder
  std::function<void()> exit_;   // puts back what the step here has changed
  bool leaving_ = false, skipPressed_ = false, holdsPointer_ = false, begun_ = false;
  int reminders_ = 0;
  double began_ = 0, remindAt_ = 0, nextRescue_ = 0;
  float spoken_ = 0;  // seconds that the line takes
};

}  // namespace Quelt::Tutorial
