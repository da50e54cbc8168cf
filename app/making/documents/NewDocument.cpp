#include "app/making/documents/NewDocument.h"

#include "app/interface/notices/QueltToasts.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using UI::QueltToasts, UI::ToastKind;

void NewDocument::AskName(CreatorModal& dialog, TextField& field, const std::string& kind, const Action<>& cancel,
                          const Action<const std::string&>& create) {
  CreatorUI::Spring(*dialog.footer);
  CreatorUI::Button(*dialog.footer, "common.cancel", ButtonVariant::Ghost, "", cancel);
  QueltButton& button = CreatorUI::Button(*dialog.footer, kind + ".new.create", ButtonVariant::Primary, "check", {});
  const Action<> go(&dialog, [&field, &button, kind, create] {
    if (!button.interactable()) return;
    const std::string name = Text::Trim(field.text());
    if (name.empty()) return QueltToasts::ShowKey(kind + ".name.needed", ToastKind::Warning);
    button.SetInteractable(false);
    create(name);
  });
  button.clicked.Listen(go);
  field.submitted.Listen(Action<const std::string&>(&dialog, [go](const std::string&) { go(); }));
  dialog.Show(true);
  field.selectsAll = true;
  field.StartTyping();
}

void NewDocument::Refused(CreatorModal* dialog, const std::string& kind, const QueltCreatorApi::Reply& reply) {
  QueltToasts::ShowKey(kind + (reply.NotReady() ? ".notReady" : ".createFailed"), ToastKind::Error);
  if (dialog) AskAgain(*dialog, kind);
}

void NewDocument::AskAgain(CreatorModal& dialog, const std::string& kind) {
  if (Node* create = dialog.footer->node().Child(kind + ".new.create"))
    create->Get<QueltButton>()->SetInteractable(true);
}

bool NewDocument::Deleted(const std::string& kind, const QueltCreatorApi::Reply& reply) {
  if (reply.ok) return true;
  const bool used = reply.status == 409 || reply.reason == "in_use";
  QueltToasts::ShowKey(kind + (used ? ".delete.inUse" : ".delete.failed"), ToastKind::Error);
  return false;
}

}  // namespace Quelt::Creator
