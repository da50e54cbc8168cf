/*
 * Opens a window in which rows copied from a spreadsheet become questions of one chosen type. The
 * type list, the column hint and the add button share the chosen index, and the button hands the
 * text to QuizParts::AddRows within one document change. What is typed is kept in unfinished at
 * every change, and only cancelling or a successful add empties it. The caller owns the window
 * that is returned.
 */
#include "app/activity/quizzes/studio/QuizRowsWindow.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizStudio.h"
#include "base/Text.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr int Order = CreatorUI::ModalOrder + 6;
PerRun<std::string> unfinished;  // rows that were neither added nor cancelled: Escape throws nothing away

// The question comes first and the type's own columns follow, the same order in which AddRows
// reads the cells.
std::string Columns(const IQuestionType& type) {
  std::vector<std::string> names{QueltLoc::Get("quiz.sheet.question")};
  for (const std::string_view key : type.SpreadsheetColumns()) names.push_back(QueltLoc::Get(key));
  return QueltLoc::Get("quiz.paste.columns", {Text::Join(names, "  |  ")});
}

}  // namespace

Own<CreatorModal> QuizRowsWindow::Open(QuizStudio& studio) {
  std::vector<const IQuestionType*> types;
  std::vector<std::string> names;
  for (const Own<IQuestionType>& type : QuestionTypes::All()) {
    // Leaves out types that this kind of quiz doesn't offer or that have no columns to fill. Both
    // lists grow together, so an index in the dropdown fits types too.
    if (!type->OfferedIn(studio.quiz().kind) || type->SpreadsheetColumns().empty()) continue;
    types.push_back(type.Get());
    names.push_back(QueltLoc::Get(type->NameKey()));
  }
  Own<CreatorModal> modal = CreatorUI::MakeModal("QueltQuizPaste", "quiz.paste.title", 720, 0, false, Order);
  // The window holds these handlers itself, so they keep a bare pointer to it and not a second
  // owner.
  const Action<> close(modal.Get(), [modal = modal.Get()] { modal->Show(false); });
  modal->Closing.Listen(close);
  // Must come before the rest, which reads types[0].
  if (types.empty()) {
    CreatorUI::Hint(*modal->body, "quiz.paste.noTypes");
    modal->Show(true);
    return modal;
  }
  // Shared, because both handlers need it after this function has returned.
  const auto chosen = std::make_shared<size_t>(0);
  Box& row = CreatorUI::LabelledRow(*modal->body, "quiz.paste.type", 160);
  DropDown& list = CreatorUI::Dropdown(row, names, 0, {});
  Factory::FillWidth(list);
  Label& columns = CreatorUI::Words(*modal->body, Columns(*types[0]), TextRole::BodySmall, ColorRole::TextSecondary);
  columns.SetWrap(true);
  list.changed.Listen(Action<int>(modal.Get(), [chosen, types, &columns](int index) {
    *chosen = static_cast<size_t>(index);
    columns.SetText(Columns(*types[*chosen]));
  }));
  TextField& rows = CreatorUI::Area(*modal->body, "quiz.paste.placeholder", *unfinished, {}, 240);
  rows.changed.Listen(Action<const std::string&>(&rows, [](const std::string& now) { unfinished = now; }));
  rows.node().name = "PastedRows";
  CreatorUI::Spring(*modal->footer);
  CreatorUI::Button(*modal->footer, "common.cancel", ButtonVariant::Secondary, "", Action<>([close] {
    unfinished->clear();
    close();
  }));
  CreatorUI::Button(*modal->footer, "quiz.paste.add", ButtonVariant::Primary, "check",
                    {&studio, [&studio, types, chosen, &rows, close] {
                       const std::string typed = rows.text(), section = studio.CurrentSection();
                       int added = 0;
                       std::string first;
                       studio.document().Do([&](QuizDef& quiz) {
                         // AddRows appends, so the old count is the index of the first new
                         // question: with 12 items before, it is items[12].
                         const size_t before = quiz.items.size();
                         added = QuizParts::AddRows(quiz, types[*chosen]->Id(), section, studio.language(), typed);
                         if (added) first = quiz.items[before].id;
                       });
                       close();
                       // If no row gave a question, the text stays in unfinished and is there
                       // again at the next opening.
                       if (!added) return;
                       unfinished->clear();
                       QueltToasts::Success(QueltLoc::Plural("quiz.paste.done", added, {added}));
                       studio.ShowInList(first);
                     }});
  modal->Show(true);
  rows.StartTyping();
  return modal;
}

}  // namespace Quelt::Creator
