#pragma once
#include "app/activity/questions/QuizLook.h"

namespace Quelt::Creator {

// A card with a back and a front, which turns over.
class RevealFace final : public Component {
 public:
  static constexpr float Seconds = 0.35f;
  Ref<Node> back, front;
  Ref<Image> plate;
  Action<> AfterTurn;  // once, when the next turn ends

  static RevealFace& Make(Node& grid, int index, const std::string& id, std::string_view title,
                          std::string_view content);
  void Show(bool up, QuizLook::State state, bool animate);
  static void Shake(Box* target);  // sideways, once
  void OnFrame() override;

 private:
  void Turn(bool up);
  float turn_ = -1;  // 0 to 1 while it turns
  bool turnTo_ = false;
};

}  // namespace Quelt::Creator
