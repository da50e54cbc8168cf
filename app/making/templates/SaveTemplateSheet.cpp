/*
 * Builds the dialog and sends what was typed in it to QueltSceneTemplates::Save. AskToSave puts a
 * new sheet into saveSheet, which owns it; the constructor fills and shows the modal, and Close
 * empties saveSheet again. Cancelling and a successful save both end in Close, while a refused
 * name or a failed save leaves the sheet open.
 */
#include "app/interface/focus/QueltField.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/templates/QueltRecipes.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

// The dialog that saves the open scene as a template.

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

class SaveTemplateSheet final : public Object {
 public:
  static constexpr float Width = 620, LabelWidth = 130;
  SaveTemplateSheet();
  static void Close();
  // Nobody waits for the task, so Send has to tell people of each outcome itself.
  void Save() { Send().Forget(); }

 private:
  Task<> Send();
  Own<CreatorModal> modal_;
  Ref<TextField> name_, line_;
  Ref<QueltButton> button_;
  bool public_ = false;
};

PerRun<Own<SaveTemplateSheet>> saveSheet;

// The owner is emptied first and the sheet handed on to LetGo along with its modal, so from here
// on saveSheet no longer holds it.
void SaveTemplateSheet::Close() { CreatorModal::LetGo(std::exchange(*saveSheet, nullptr), &SaveTemplateSheet::modal_); }

SaveTemplateSheet::SaveTemplateSheet() {
  modal_ = CreatorUI::MakeModal("QueltSaveTemplate", "templates.save.title", Width, 0, true, QueltRecipes::SaveOrder);
  modal_->Closing.Listen(Action<>(&SaveTemplateSheet::Close));
  Node& body = modal_->body->node();
  name_ = CreatorUI::Field(CreatorUI::LabelledRow(body, "templates.save.name", LabelWidth), "templates.save.name",
                           QueltOrganizer::SceneName(), {});
  line_ = CreatorUI::Field(CreatorUI::LabelledRow(body, "templates.save.line", LabelWidth), "templates.save.line.hint",
                           "", {});
  Box& who = CreatorUI::LabelledRow(body, "templates.save.who", LabelWidth);
  // The first choice is private, which agrees with public_ starting as false; only index 1 makes
  // it public.
  CreatorUI::Choice(who, "Who", {"templates.private", "templates.public"}, 0,
                    {this, [this](int chosen) { public_ = chosen == 1; }});
  Factory::Size(*who.node().Child("Who"), -1, -1, 1);
  CreatorUI::Hint(body, "templates.save.hint");
  CreatorUI::Spring(*modal_->footer);
  // Raises Closing instead of calling Close, so the button takes the same way as anything else
  // that closes the modal.
  CreatorUI::Button(*modal_->footer, "common.cancel", ButtonVariant::Secondary, "",
                    {modal_.Get(), &CreatorModal::RaiseClosing});
  button_ = CreatorUI::Button(*modal_->footer, "templates.save.go", ButtonVariant::Primary, "save",
                              {this, &SaveTemplateSheet::Save});
  modal_->Show(true);
}

Task<> SaveTemplateSheet::Send() {
  const std::string name = Text::Trim(name_->text());
  if (name.empty()) {
    name_->StartTyping();
    co_return UI::QueltField::Refuse(*name_, QueltLoc::Get("templates.save.noName"));
  }
  // The sheet can be closed while the save is under way. After the wait, members may be touched
  // only once `self` has been checked; the name and the result are locals and stay usable.
  const Ref<SaveTemplateSheet> self(this);
  // Keeps a second press from saving the scene twice while the first is still running.
  button_->SetInteractable(false);
  const QueltSceneTemplates::Problem problem =
      co_await QueltSceneTemplates::Save(name, Text::Trim(line_->text()), public_);
  // With this one problem the template still counts as saved: people get a warning instead of an
  // error, and the sheet closes.
  const bool saved = problem.empty() || problem == "templates.public.notYet";
  UI::QueltToasts::ShowKey(problem.empty() ? "templates.save.done" : problem, problem.empty() ? UI::ToastKind::Success
                                                                              : saved         ? UI::ToastKind::Warning
                                                                                              : UI::ToastKind::Error);
  if (!saved && self) button_->SetInteractable(true);  // with all that they have typed
  if (!saved) co_return;
  // Close gives up this very sheet, so what follows uses only static calls.
  if (self) Close();
  if (QueltRecipes::IsOpen()) QueltRecipes::Open();
}

}  // namespace

void QueltRecipes::AskToSave() { saveSheet = Make<SaveTemplateSheet>(); }

}  // namespace Quelt::Creator
