#pragma once
#include "app/activity/questions/QuestionType.h"

namespace Quelt::Creator {

// Holds the part of a question's editor that its type builds, and builds it anew when the type asks for it: once what
// is being pressed was let go, so that a click that ends the typing still reaches its button.
//
//   QuestionEditor& editor = QuestionEditor::Make(page, quiz, "q3", "fr", {this, &Studio::MarkUnsaved});
class QuestionEditor final : public Component {
 public:
  static QuestionEditor& Make(Node& parent, std::shared_ptr<QuizDef> quiz, std::string id, std::string language,
                              const Action<>& changed);
  void Rebuild() { Wake(); }
  QuizEditContext& context() const { return *context_; }
  void OnFrame() override;

 private:
  void Build();
  Own<QuizEditContext> context_;
};

}  // namespace Quelt::Creator
