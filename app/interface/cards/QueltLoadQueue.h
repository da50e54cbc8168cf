#pragma once
#include "base/Event.h"
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// Decides when a card may load its picture: a few at once, and first those nearest to what is seen of their list.
class QueltLoadQueue final : public Component {
 public:
  static constexpr size_t Concurrent = 4;
  static constexpr double Patience = 15;  // seconds until a load that never ended gives up its place
  // Starts the load, and calls what it is given when that has ended, well or not.
  using Job = Action<Action<>>;

  static void Request(Box* row, Job job);
  static void Forget(Box* row);  // what it still waits for; cards call it when they are hidden

  void OnLateFrame() override;

 private:
  struct Waiting {
    Ref<Box> row;
    Job begin;
  };
  static QueltLoadQueue* Instance(bool make);
  void Begin(const Job& job);
  void Release(double begun);
  std::vector<Waiting> waiting_;
  std::vector<double> running_;  // when each began
};

}  // namespace Quelt::UI
