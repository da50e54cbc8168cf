/*
 * Builds the steps that a person goes through when a document is made or deleted, and turns the
 * service's refusals into toasts. AskName wires a dialog and locks its create button once a name
 * is handed on; Refused and AskAgain unlock it when the attempt has failed. Erase looks at the
 * open scene before it asks the store, and both ways end in the same helper, which picks the
 * message. No state is kept here between calls: the button itself remembers whether an attempt is
 * under way.
 */
#include "app/making/documents/NewDocument.h"

#include "app/interface/kit/LocText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/documents/LibraryStore.h"
#include "app/making/documents/QueltLibraryUsage.h"
#include "app/making/documents/QueltOrganizer.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using UI::QueltToasts, UI::ToastKind;

namespace {
constexpr int LongestNew = 80;  // as in the studios
}

void NewDocument::AskName(CreatorModal& dialog, TextField& field, const std::string& kind, const Action<>& cancel,
                          const Action<const std::string&>& create) {
  CreatorUI::Spring(*dialog.footer);
  CreatorUI::Button(*dialog.footer, "common.cancel", ButtonVariant::Secondary, "", cancel);
  QueltButton& button = CreatorUI::Button(*dialog.footer, kind + ".new.create", ButtonVariant::Primary, "check", {});
  const Action<> go(&dialog, [&field, &button, kind, create] {
    // Submitting the field runs this action too, without going through the button, so the lock has
    // to be tested here or a second submit would create twice.
    if (!button.interactable()) return;
    const std::string name = Text::Trim(field.text());
    if (name.empty()) return QueltToasts::ShowKey(kind + ".name.needed", ToastKind::Warning);
    // Locked only after the name has passed, so an empty one can be corrected at once. From here
    // on it takes AskAgain to unlock it.
    button.SetInteractable(false);
    create(name);
  });
  button.clicked.Listen(go);
  field.submitted.Listen(Action<const std::string&>(&dialog, [go](const std::string&) { go(); }));
  dialog.Show(true);
  field.limit = LongestNew;
  field.selectsAll = true;
  field.StartTyping();
}

void NewDocument::Refused(CreatorModal* dialog, const std::string& kind, const QueltCreatorApi::Reply& reply) {
  QueltToasts::ShowKey(kind + (reply.NotReady() ? ".notReady" : ".createFailed"), ToastKind::Error);
  if (dialog) AskAgain(*dialog, kind);
}

void NewDocument::AskAgain(CreatorModal& dialog, const std::string& kind) {
  // Found by the text key that AskName gave the button, so `kind` must be the same in both calls.
  if (Node* create = dialog.footer->node().Child(kind + ".new.create"))
    create->Get<QueltButton>()->SetInteractable(true);
}

namespace {

bool Deleted(const std::string& kind, const QueltCreatorApi::Reply& reply) {
  if (reply.ok) return true;
  if (reply.reason == "forbidden") {
    QueltToasts::ShowKey("library.others.delete", ToastKind::Error);
    return false;
  }
  // Either sign is enough: the status or the reason.
  const bool used = reply.status == 409 || reply.reason == "in_use";
  std::vector<std::string> places;
  for (const Json& use : PartOf(reply.body, "usage")) {
    const Json& title = PartOf(use, "title");
    // A title comes as a record of texts by language or as a plain string. One that gives no name
    // is left out of the list.
    const std::string name =
        title.is_object() ? Record::Read<LocText>(title).OrDefault().Get() : AsText(title).value_or("");
    if (!name.empty()) places.push_back(name);
  }
  std::string words = UI::QueltLoc::Get(kind + (used ? ".delete.inUse" : ".delete.failed"));
  if (!places.empty()) words += " " + UI::QueltLoc::Get("library.usedIn", {Text::Join(places, ", ")});
  QueltToasts::Show(words, ToastKind::Error, places.empty() ? QueltToasts::DefaultSeconds : 8);
  return false;
}

}  // namespace

Task<bool> NewDocument::Erase(std::string kind, Ref<LibraryStore> library, std::string id) {
  // The service knows what the scene uses as it is saved. Somebody here may have begun to use it since.
  const std::string use = QueltLibraryUsage::Item(library->Kind(), id);
  const QueltLibraryUsage::Uses uses = QueltLibraryUsage::SceneUses();
  // The "@" keeps longer ids apart: for a use "x", both "x" and "x@2" match, but "x2" doesn't.
  if (std::ranges::any_of(uses, [&](const std::string& one) { return one == use || one.starts_with(use + "@"); })) {
    const Json scene{{"title", QueltOrganizer::SceneName()}};
    // A reply in the form the service would give, so that Deleted names this scene. The store
    // isn't asked at all then.
    co_return Deleted(kind, {.status = 409, .body = {{"usage", Json::array({scene})}}});
  }
  co_return Deleted(kind, co_await library->Delete(std::move(id)));
}

Task<bool> NewDocument::OfferCopy(std::string name, std::string owner) {
  const std::string title = UI::QueltLoc::Get("library.others.title", {name}),
                    line = UI::QueltLoc::Get("library.others.line", {owner}),
                    yes = UI::QueltLoc::Get("library.others.copy"), no = UI::QueltLoc::Get("common.cancel");
  const UI::Answer answer =
      co_await UI::QueltPopup::Ask({.title = title, .message = line, .confirm = yes, .cancel = no});
  // Only a yes counts; making the copy is left to the caller.
  co_return answer == UI::Answer::Yes;
}

}  // namespace Quelt::Creator
