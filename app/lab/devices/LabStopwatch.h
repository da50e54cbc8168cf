/*
 * Declares a stopwatch that holds no time itself: it reads the state of the LabObject beside it,
 * and its buttons only ask for changes. A change of that object wakes OnFrame.
 */
#pragma once
#include "app/lab/core/LabObject.h"

class ElementText;

namespace Quelt::Interactables {

// A stopwatch that shows everybody the same time, also those who come later.
class LabStopwatch final : public Component, public ILabPart, public ILabReadout {
 public:
  static constexpr const char* Kind = "stopwatch";
  static constexpr size_t MostLaps = 100;
  enum class As : uint8_t { Player, Script };
  Ref<ElementText> display;

  bool Running() const;
  double Elapsed() const;  // seconds
  // The LabObject has to be on the same node before this is called.
  LabObject& lab() const { return *node().Get<LabObject>(); }

  void Run(bool run, As who = As::Player);
  void StartStop() { Run(!Running()); }
  void Lap();
  void ResetWatch(As who = As::Player);
  // Takes no argument, as the actions need; a default argument wouldn't make ResetWatch fit there.
  void ResetByHand() { ResetWatch(); }
  static inline PerRun<Event<LabStopwatch&, std::string_view>> Pressed;  // here: "start", "stop", "lap", "reset"

  static std::string Words(double seconds);  // "01:15.50"
  static void Build(Node& root);
  static void Boot();
  void OnFrame() override;
  void OnLab(LabObject&, const LabChange&) override { Wake(); }
  void Readouts(std::vector<Reading>& into) override;

 private:
  void Press(const char* what, As who);
};

}  // namespace Quelt::Interactables
