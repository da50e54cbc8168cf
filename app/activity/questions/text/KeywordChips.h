#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// The things that an answer has to mention. Each lights up as soon as the text names it.
class KeywordChips final : public Component {
 public:
  static KeywordChips* Build(Node& parent, QuizPlayContext& context);  // none where they aren't shown
  void Paint(std::string_view answer);

 private:
  struct Chip {
    Ref<Image> plate, sign;
    Ref<Label> name;
  };
  Own<QuizPlayContext> context_;
  std::vector<Chip> chips_;
  Ref<Label> missing_;
};

}  // namespace Quelt::Creator
