#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

class QuizStudio;

// Records the voice of one answer: the button in its row, and the window that this opens.
class QuizWordVoice final : public Object {
 public:
  static void AddButton(Node& row, QuizEditContext& context, const std::string& key, const QuizWord& word);

 private:
  static void Open(QuizStudio& studio, QuizEditContext& context, const std::string& place);
  void Draw();
  void Close();

  Ref<QuizStudio> studio_;
  Own<QuizEditContext> context_;
  Own<CreatorModal> modal_;
  std::string place_;
};

}  // namespace Quelt::Creator
