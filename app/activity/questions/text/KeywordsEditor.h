#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// The keywords that an answer has to mention: groups of words, and how many of them are enough.
class KeywordsEditor {
 public:
  static void Build(Node& parent, QuizEditContext& context);
};

}  // namespace Quelt::Creator
