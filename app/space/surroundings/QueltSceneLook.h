#pragma once
#include "app/space/elements/ElementFeature.h"
#include "app/space/surroundings/SceneLookBlock.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/data/Draft.h"

// The look of the open space one is in: read from its record, shown, and changed by its makers.
class QueltSceneLook final : public Component {
 public:
  static constexpr double SendEvery = 0.2;  // seconds
  static void Boot();
  static const SceneLookBlock& Current();
  static bool HasOpenWorld();
  static void Show();
  static inline PerRun<Event<>> Changed;  // whoever changed it

  // Here at once, for everybody a few times a second; only what was changed.
  template <class F>
  static void Edit(F change) {
    change(*draft.Get());
    Show();
    unsent = true;
  }
  static void Flush();  // before something is saved, or one leaves

  void OnFrame() override;

 private:
  static void Read();
  static void Say(bool saved);
  static inline PerRun<Draft<SceneLookBlock>> draft;
  static inline PerRun<bool> unsent, arrived;  // its record has been in this room
  static inline PerRun<double> nextSend;
};

class SceneLookRecord final : public ElementFeature<SceneLookBlock> {
 public:
  bool HidesWords() const override { return true; }
};
