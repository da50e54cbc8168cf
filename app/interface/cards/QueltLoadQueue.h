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
  static void Forget(Box* row);  // what it asked for; cards call it when they are hidden or want something else

  void OnLateFrame() override;

 private:
  struct Waiting {
    Ref<Box> row;
    Job begin;
  };
  struct Running {
    double begun;
    Ref<Box> row;
    std::shared_ptr<bool> ended;
  };
  static QueltLoadQueue* Instance(bool make);
  void Begin(const Waiting& job);
  void Release(double begun);
  std::vector<Waiting> waiting_;
  std::vector<Running> running_;
};

}  // namespace Quelt::UI
