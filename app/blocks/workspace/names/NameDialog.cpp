/*
 * Builds the modal that asks for a name and hands the resulting key to the derived dialog. Open
 * lays out the name field, lets Fill add further controls below it, then shows the modal and
 * focuses the name. The create button and submitting the field both run Submit, which calls Create
 * with the key and then closes. The static `open` owns the dialog while it is shown.
 */
#include "app/blocks/workspace/names/NameDialog.h"

#include "app/blocks/workspace/HoldBanner.h"
#include "app/blocks/workspace/canvas/PageHold.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/names/FlowNames.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/QueltSwitch.h"

using Quelt::Creator::CreatorUI;
using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {
constexpr float Width = 560;
PerRun<Own<NameDialog>> open;
}  // namespace

void NameDialog::Close() { open = nullptr; }

void NameDialog::Open(const Own<NameDialog>& dialog, std::string name, std::string_view titleKey,
                      std::string_view lineKey) {
  if (PageHolds::Now()) return HoldBanner::Remind();
  Close();
  open = dialog;
  dialog->modal_ = CreatorUI::MakeModal(std::move(name), titleKey, Width, 0, false);  // a click beside it loses nothing
  Quelt::Creator::CreatorModal& modal = *dialog->modal_;
  modal.Closing.Listen(Action<>(&NameDialog::Close));
  CreatorUI::Label(*modal.body, lineKey, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
  QueltFieldRefs field = Field(*modal.body, "Name", "flow.name");
  field.input.limit = FlowNames::Longest;
  field.input.submitted.Listen(
      Action<const std::string&>(dialog.Get(), [dialog = dialog.Get()](const std::string&) { dialog->Submit(); }));
  // Submit reads this field, so it has to be set before the modal can be used.
  dialog->name_ = field.field;
  dialog->Fill(*modal.body);
  CreatorUI::Button(*modal.footer, "common.cancel", ButtonVariant::Secondary, "", Action<>(&NameDialog::Close));
  QueltButton& create = CreatorUI::Button(*modal.footer, "flow.create", ButtonVariant::Primary, "add",
                                          {dialog.Get(), &NameDialog::Submit});
  create.node().name = "Create";
  DestroyNow(*create.node().Get<QueltPressLock>());  // it answers at once, also after a name that won't do
  modal.Show(true);
  field.field.Focus();
}

QueltFieldRefs NameDialog::Field(Node& body, std::string name, std::string_view labelKey) {
  constexpr float Height = 38;
  QueltFieldRefs field = Factory::Field(body, std::move(name), labelKey);
  Factory::Size(field.input, -1, Height);
  return field;
}

void NameDialog::Submit() {
  std::string key = FlowNames::ToKey(name_->Value());
  // A name that gives no key leaves the dialog open, with the error at the field and the focus
  // back in it.
  if (key.empty()) {
    name_->ShowErrorKey("flow.name.letters");
    return name_->Focus();
  }
  // Close() drops the owner in `open`, so this one keeps the dialog alive until Submit has
  // returned.
  Own<NameDialog> keep(this);
  // Returning before Close() keeps the dialog and what was typed in it.
  if (!Workspace::MayEdit()) return HoldBanner::Remind();  // somebody has begun to run the page
  Create(key);
  Close();
}
