/*
 * Gives a question type's editor its context and a place to build in. A refresh only wakes the
 * component; the building happens in its next free frame.
 */
#include "app/activity/questions/QuestionEditor.h"

#include "app/activity/questions/QuestionTypes.h"

namespace Quelt::Creator {

QuestionEditor& QuestionEditor::Make(Node& parent, std::shared_ptr<QuizDef> quiz, std::string id, std::string language,
                                     const Action<>& changed) {
  Box& column = CreatorUI::Column(parent, "QuestionEditor", 8);
  return column.node().Add<QuestionEditor>([&](QuestionEditor& made) {
    made.context_ = ::Make<QuizEditContext>();
    made.context_->def = std::move(quiz);
    made.context_->id = std::move(id);
    made.context_->language = std::move(language);
    made.context_->Changed = changed;
    made.context_->Refresh = {&made, &QuestionEditor::Rebuild};
  });
}

void QuestionEditor::OnFrame() {
  // Returns while still awake, so the next frame tries again.
  if (std::ranges::any_of(Control::All(), [](const Control* control) { return control->held(); })) return;
  // Rests before building, so that a refresh asked for during the build wakes it again.
  Rest();
  CreatorUI::Refill(node(), {this, &QuestionEditor::Build});
}

void QuestionEditor::Build() {
  if (const IQuestionType* type = QuestionTypes::Get(context_->item().type)) type->BuildEditor(node(), *context_);
  // The focus counts for one build only.
  context_->focus.clear();
}

}  // namespace Quelt::Creator
