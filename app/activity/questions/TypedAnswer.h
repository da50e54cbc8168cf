#pragma once
#include <functional>

#include "app/activity/questions/QuestionType.h"

class TextField;

namespace Quelt::Creator {

// The field of questions whose answer is typed, with its button to send. What was typed stays when the view is rebuilt.
class TypedAnswer {
 public:
  static constexpr size_t Longest = 2000;
  struct Look {
    std::string placeholderKey;
    float size = 18;
    bool lines = false;
    std::function<bool(const std::string& typed)> ready;  // whether it can be sent
    std::function<void(const std::string& typed)> changed;
  };
  static TextField& Build(Node& parent, QuizPlayContext& context, Look look);
  static std::string Shown(const QuizPlayContext& context);
};

}  // namespace Quelt::Creator
