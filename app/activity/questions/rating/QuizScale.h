#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// A row of stars or faces. What the pointer is over lights up; the first press is the answer.
class QuizScale final : public Component {
 public:
  struct Look {
    bool stars = true;
    int size = 5;
    float step = 64;  // the side of one
    int chosen = 0;   // 0: none
    bool locked = false;
    double opens = 0;  // real time: no press counts before
  };
  static QuizScale& Build(Node& row, const Look& look, Action<int> pick);
  void Paint(int lit);
  void Enter(int value);
  void Exit(int value);
  void Press(int value);

 private:
  Look look_;
  int hover_ = 0;
  Action<int> pick_;
  std::vector<Ref<Image>> marks_;
};

}  // namespace Quelt::Creator
