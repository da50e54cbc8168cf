/*
 * Shows a dialog for a scene code and turns a valid one into a scene id by asking the backend.
 * Each change of the field runs through Tidy, which either hands a pasted link straight to
 * DeepLinkRouter or rewrites the text as a code. Submit starts Ask, Ask waits for the backend, and
 * Answer either closes the sheet and submits a learning link or names the problem to show. The
 * flag asking_ keeps a second request from starting while one is under way.
 */
#include "app/making/sharing/QueltJoinCodeSheet.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/sharing/DeepLinkRouter.h"
#include "app/making/sharing/QueltSceneCode.h"
#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace Quelt::Share {

using namespace Creator;

namespace {

PerRun<Own<QueltJoinCodeSheet>> open;

struct CodeBody {
  std::string Code;
  FIELDS(Code)
};
struct Found {
  std::string Id;
  FIELDS(Id)
};

// An empty key hides the line, so the same call both shows and clears a message.
void Say(const Ref<Label>& status, std::string_view key, ColorRole role) {
  if (!status) return;
  status->node().SetActive(!key.empty());
  if (key.empty()) return;
  UI::LocalizedText::Say(status.Get(), key);
  CreatorUI::Tone(*status, role);
}

void Large(Label& label) {
  label.node().Get<UI::QueltThemedText>()->role = TextRole::Title;
  label.node().Get<UI::QueltThemedText>()->Apply();
  label.SetAlign(AlignX::Center, AlignY::Middle).SetLetterSpacing(10);
}

}  // namespace

void QueltJoinCodeSheet::Open() {
  Close();
  auto sheet = Make<QueltJoinCodeSheet>();
  open = sheet;
  sheet->modal_ = CreatorUI::MakeModal("QueltJoinCode", "code.title", Width, 0, true, Order);
  CreatorModal& modal = *sheet->modal_;
  modal.Closing.Listen(Action<>(&QueltJoinCodeSheet::Close));
  CreatorUI::Label(*modal.body, "code.line", TextRole::BodySmall, ColorRole::TextMuted).SetWrap(true);
  TextField& field = CreatorUI::Field(*modal.body, "code.placeholder", "", {}, -1, false, 60);
  Large(*field.label());
  if (auto* hint = dynamic_cast<Label*>(field.placeholder())) hint->SetAlign(AlignX::Center, AlignY::Middle);
  field.changed.Listen(sheet.Get(), &QueltJoinCodeSheet::Tidy);
  // The field passes its text along, but Submit takes none and reads the field itself.
  field.submitted.Listen({sheet.Get(), [made = sheet.Get()](const std::string&) { made->Submit(); }});
  sheet->field_ = field;
  Label& status = CreatorUI::Label(*modal.body, "code.looking", TextRole::BodySmall);
  status.SetWrap(true).node().SetActive(false);
  sheet->status_ = status;
  CreatorUI::Spring(*modal.footer);
  CloseButton(*modal.footer, Action<>(&QueltJoinCodeSheet::Close));
  sheet->openButton_ = CreatorUI::Button(*modal.footer, "code.open", ButtonVariant::Primary, "arrow_forward",
                                         {sheet.Get(), &QueltJoinCodeSheet::Submit});
  sheet->RefreshButton();
  modal.Show(true);
  field.StartTyping();
}

// The exchange empties the slot before the modal is let go, so a Close that arrives meanwhile
// finds no sheet to close twice.
void QueltJoinCodeSheet::Close() { CreatorModal::LetGo(std::exchange(*open, nullptr), &QueltJoinCodeSheet::modal_); }
bool QueltJoinCodeSheet::IsOpen() { return *open && (*open)->modal_->IsShown(); }

void QueltJoinCodeSheet::Tidy(const std::string& text) {
  if (const std::string link = DeepLinkRequest::In(text); !link.empty()) {
    // Close gives up the owner held in the slot; this one keeps the sheet alive until the call has
    // returned.
    Own<QueltJoinCodeSheet> keep(this);
    Close();
    return DeepLinkRouter::Submit(link);
  }
  // Typing "abcd-2345 6" gives "ABCD23456" after Find and "ABCD2345" after the cut to eight.
  const std::string code = Text::Cut(QueltSceneCode::Find(text), QueltSceneCode::Length);
  // Text that is tidy already is not written back, which leaves the caret alone when somebody
  // edits in the middle.
  if (code != text) {
    field_->SetQuietly(code);
    field_->SetCaret(SIZE_MAX);
  }
  // A code that is merely too short gets no warning; only the button stays disabled.
  Say(status_, QueltSceneCode::HasForeignCharacter(code) ? "code.error.characters" : "", ColorRole::Warning);
  RefreshButton();
}

void QueltJoinCodeSheet::RefreshButton() {
  openButton_->SetInteractable(!asking_ && QueltSceneCode::IsValid(field_->text()));
  UI::LocalizedText::Say(openButton_->label.Get(), asking_ ? "code.opening" : "code.open");
}

void QueltJoinCodeSheet::Submit() {
  const std::string code = QueltSceneCode::Find(field_->text());
  // The field can submit without the button, so the conditions of the button are checked here
  // again.
  if (asking_ || !QueltSceneCode::IsValid(code)) return;
  if (QueltCreatorApi::Token().empty()) return Say(status_, "code.error.signedOut", ColorRole::Danger);
  Ask(code).Forget();
}

// Once the sheet is closed nobody hears the answer.
Task<> QueltJoinCodeSheet::Ask(std::string code) {
  const Ref<QueltJoinCodeSheet> self(this);
  asking_ = true;
  RefreshButton();
  Say(status_, "code.looking", ColorRole::TextSecondary);
  auto answer = co_await QueltCreatorApi::Ask("/Scenes/byCode", Record::Write(CodeBody{code}), {}, 15);
  // The sheet may have been closed during the wait, so this comes before any member is touched.
  if (!self) co_return;
  asking_ = false;
  RefreshButton();
  // On success this closes the sheet, which is why self is checked once more below.
  const std::string_view problem = Answer(answer->status, answer->body);
  if (problem == "code.error.offline")
    Log::Warning("[QueltJoinCodeSheet] The answer was " + std::to_string(answer->status) + " " +
                 (answer->error.empty() ? answer->body : answer->error));
  if (!self || problem.empty()) co_return;
  Say(status_, problem, ColorRole::Danger);
  if (!DeviceManager::IsMobile()) field_->StartTyping();  // the right one
}

std::string_view QueltJoinCodeSheet::Answer(int status, const std::string& body) {
  if (status == 200) {
    Reading<Reply<Found>> reply = Record::Read<Reply<Found>>(body);
    if (!reply) Log::Warning("[QueltJoinCodeSheet] Unreadable reply: " + reply.why);
    const std::string id = reply && reply->data ? reply->data->Id : "";
    // An unreadable reply, one without data and an id such as "0" or "abc" all end here as not
    // found.
    if (Numbers::ParseInt(id).value_or(0) < 1) return "code.error.notFound";
    Close();
    DeepLinkRouter::Submit(DeepLinkRequest::Build(DeepLinkRequest::LearningMode, id));
    return "";
  }
  // Asked before the switch, so a locked scene keeps its own message whatever status it came with.
  if (Approval::QueltSceneVisibility::IsLocked(status, body)) return "code.error.locked";
  switch (status) {
    case 404: return "code.error.notFound";
    case 401: return "code.error.signedOut";
    case 429: return "code.error.busy";
  }
  return "code.error.offline";
}

}  // namespace Quelt::Share
