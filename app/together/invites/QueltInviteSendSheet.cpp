#include "app/together/invites/QueltInviteSendSheet.h"

#include "app/backend/session/SceneData.h"
#include "app/interface/kit/DeviceManager.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Invites {

using namespace Creator;
using Factory = UI::QueltUIFactory;

namespace {

PerRun<Own<QueltInviteSendSheet>> open;

ColorRole ToneOf(std::string_view status) {
  if (status == "accepted") return ColorRole::Success;
  if (status == "refused") return ColorRole::Danger;
  return status == "pending" ? ColorRole::Warning : ColorRole::TextMuted;
}

}  // namespace

void QueltInviteSendSheet::Open() {
  Close();
  const std::optional<QueltInvites::Here> here = QueltInvites::WhereIAm();
  if (!here) return UI::QueltToasts::ShowKey("invites.error.notHere", UI::ToastKind::Warning);
  auto sheet = Make<QueltInviteSendSheet>();
  open = sheet;
  sheet->scene_ = here->scene;
  sheet->modal_ =
      CreatorUI::MakeModal("QueltInviteSend", "invites.send.title", Width, 0, true, CreatorUI::ModalOrder + 5);
  CreatorModal& modal = *sheet->modal_;
  modal.Closing.Listen(Action<>(&QueltInviteSendSheet::Close));
  modal.Kicker(SceneData::instance->sceneName);
  Node& body = modal.body->node();
  CreatorUI::Label(body, "invites.send.line", TextRole::BodySmall, ColorRole::TextMuted).SetWrap(true);
  auto titled = [&](std::string name, std::string_view key) -> Node& {
    Box& column = CreatorUI::Column(body, std::move(name), 8);
    CreatorUI::Label(column, key, TextRole::BodySmall, ColorRole::TextSecondary);
    return column.node();
  };
  TextField& to = CreatorUI::Field(titled("To", "invites.send.to"), "invites.send.to.placeholder", "", {});
  to.changed.Listen(
      Action<const std::string&>(sheet.Get(), [made = sheet.Get()](const std::string&) { made->RefreshButton(); }));
  to.submitted.Listen(
      Action<const std::string&>(sheet.Get(), [made = sheet.Get()](const std::string&) { made->Submit(); }));
  sheet->to_ = to;
  sheet->message_ =
      CreatorUI::Area(titled("Message", "invites.send.message"), "invites.send.message.placeholder", "", {}, 88);
  Label& status = CreatorUI::Words(body, "", TextRole::BodySmall);
  status.SetWrap(true).node().SetActive(false);
  sheet->status_ = status;
  sheet->recent_ = CreatorUI::Column(body, "Recent", 6).node();
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, "common.close", ButtonVariant::Ghost, "", Action<>(&QueltInviteSendSheet::Close));
  sheet->button_ = CreatorUI::Button(*modal.footer, "invites.send.button", ButtonVariant::Primary, "person_add",
                                     {sheet.Get(), &QueltInviteSendSheet::Submit});
  QueltInvites::Changed->Listen(sheet.Get(), &QueltInviteSendSheet::FillRecent);
  sheet->FillRecent();
  sheet->RefreshButton();
  modal.Show(true);
  if (DeviceManager::IsDesktop()) to.StartTyping();
  QueltInvites::Instance->LoadSent().Forget();
}

void QueltInviteSendSheet::Close() { Own<QueltInviteSendSheet> last = std::exchange(*open, nullptr); }
bool QueltInviteSendSheet::IsOpen() { return *open && (*open)->modal_->IsShown(); }

void QueltInviteSendSheet::RefreshButton() {
  button_->SetInteractable(!sending_ && !Text::IsBlank(to_->text()));
  UI::LocalizedText::Say(button_->label.Get(), sending_ ? "invites.send.sending" : "invites.send.button");
}

void QueltInviteSendSheet::Say(const QueltInvites::Result& result) {
  status_->node().SetActive(!result.words.empty());
  status_->SetText(result.words);
  CreatorUI::Tone(*status_, result.ok ? ColorRole::Success : ColorRole::Danger);
}

Task<> QueltInviteSendSheet::Send() {
  if (sending_ || Text::IsBlank(to_->text())) co_return;
  const Ref<QueltInviteSendSheet> self(this);
  sending_ = true;
  RefreshButton();
  const QueltInvites::Result result = co_await QueltInvites::Instance->Send(to_->text(), message_->text());
  if (!self || !*open)
    co_return UI::QueltToasts::Show(result.words, result.ok ? UI::ToastKind::Success : UI::ToastKind::Error);
  sending_ = false;
  Say(result);
  if (result.ok) {
    to_->SetQuietly("");
    message_->SetQuietly("");
  }
  RefreshButton();
}

// ---- what was sent before

void QueltInviteSendSheet::FillRecent() {
  CreatorUI::Clear(*recent_);
  size_t shown = 0;
  for (const SceneInvitation& one : QueltInvites::Instance->sent) {
    if (one.sceneId != scene_ || shown == RecentShown) continue;
    if (shown++ == 0) CreatorUI::Overline(*recent_, "invites.send.recent");
    Box& row = CreatorUI::Row(*recent_, "Sent_" + one.toUsername, 10, 40);
    CreatorUI::Initials(row, one.RecipientName(), 30);
    Label& name = CreatorUI::Words(row, one.RecipientName());
    name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(name, 0, 24, 1);
    const Color tone = CreatorUI::C(ToneOf(one.status));
    CreatorUI::Pill(row, QueltLoc::Get("invites.status." + one.status), CreatorUI::Alpha(tone, 0.18f), tone);
    if (!one.IsPending()) continue;
    CreatorUI::IconButton(row, "Cancel", "close", "invites.cancel.tip", {this, [this, one] { Cancel(one).Forget(); }},
                          ControlSize::Small)
        .SetInteractable(!QueltInvites::Instance->IsBusy(one));
  }
  recent_->SetActive(shown > 0);
}

Task<> QueltInviteSendSheet::Cancel(SceneInvitation invitation) {
  const Ref<QueltInviteSendSheet> self(this);
  const QueltInvites::Result result =
      co_await QueltInvites::Instance->Answer(invitation, QueltInvites::Answering::Cancel);
  if (self && *open && !result.ok) Say(result);
}

}  // namespace Quelt::Invites
