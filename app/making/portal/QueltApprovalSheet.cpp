/*
 * Shows how the listing of a scene stands, fetches the latest state and sends the owner's request.
 * Open draws from the scene's own record first, then Load asks the backend. A successful answer
 * goes through Learn, which updates the scene and tells the caller; after that the sheet is drawn
 * again or, once a request is accepted, closed. Each drawing makes new controls, so what has to
 * last is kept in `state_`, `draft_` and the two flags. While `sending_` is set, the answer to
 * Load is ignored.
 */
#include "app/making/portal/QueltApprovalSheet.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CloseButton.h"
#include "app/making/portal/ApprovalParts.h"
#include "base/Text.h"
#include "base/words/Graphemes.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Approval {

using namespace ApprovalParts;
using Creator::ButtonVariant;
using Creator::QueltLoc;
using Factory = UI::QueltUIFactory;

namespace {
PerRun<Own<QueltApprovalSheet>> open;
}

void QueltApprovalSheet::Open(Scene scene, Action<> changed) {
  // Comes before the check for null, so Open with no scene still closes the sheet that was there.
  Close();
  if (!scene) return;
  auto sheet = Make<QueltApprovalSheet>();
  sheet->scene_ = std::move(scene);
  sheet->changed_ = std::move(changed);
  sheet->modal_ = CreatorUI::MakeModal("QueltApproval", "approval.title", Width, 0, true, Order);
  sheet->modal_->Closing.Listen(Action<>(&QueltApprovalSheet::Close));
  sheet->modal_->About(sheet->scene_->Titre.value_or(""));
  // Stored before anything is drawn or shown, so that Close and IsOpen already find this sheet.
  open = sheet;
  sheet->Draw();
  // Load hasn't run yet, so State() goes by the scene. A draft passes 0, any other state 250, the
  // height that DrawHistory gives to its scrolling list.
  sheet->modal_->HangInMiddle(sheet->State() == QueltSceneApproval::Draft ? 0 : HistoryHeight);
  sheet->modal_->Show(true);
  // Has to follow Draw, because it writes into the status line that Fill makes.
  sheet->Load();
}

// `open` is emptied before the sheet is let go at the end of the scope. The modal's Closing leads
// here too, and a second call then finds nothing left to close.
void QueltApprovalSheet::Close() { Own<QueltApprovalSheet> last = std::exchange(*open, nullptr); }
bool QueltApprovalSheet::IsOpen() { return *open && (*open)->modal_->IsShown(); }

std::string QueltApprovalSheet::State() const {
  // Until the backend has answered, the scene's own record decides.
  return state_ ? state_->Status : std::string(QueltSceneApproval::StateOf(*scene_));
}

// ---- what the backend knows

// Answers reach the sheet that asked, or nobody once it is closed.
void QueltApprovalSheet::Load() {
  loading_ = true;
  Say(status_, QueltLoc::Get("approval.loading"));
  QueltSceneApproval::Fetch(scene_->Id.value_or(""), {this, &QueltApprovalSheet::Heard});
}

void QueltApprovalSheet::Heard(const QueltSceneApproval::Outcome& outcome) {
  if (sending_) return;  // its answer will say more
  loading_ = false;
  // What was drawn from the scene stays, with the error in its status line.
  if (!outcome.ok) return Say(status_, QueltLoc::Get("approval.error.load"), ColorRole::Danger);
  Learn(*outcome.state);
  Draw();
}

void QueltApprovalSheet::Learn(const ApprovalState& state) {
  state_ = state;
  // The scene is brought up to date before `changed_` runs, so the caller can read the new state
  // from it.
  QueltSceneApproval::Apply(*scene_, state);
  changed_();
}

// ---- how it looks

void QueltApprovalSheet::Draw() { modal_->Refill({this, &QueltApprovalSheet::Fill}); }

void QueltApprovalSheet::Fill() {
  Node& body = *modal_->body;
  Node& footer = *modal_->footer;
  // These belonged to the former contents. They stay null where no request can be made, and Typed
  // and Send test them for that.
  field_ = nullptr;
  counter_ = nullptr;
  sendButton_ = nullptr;
  const std::string current = State();
  const std::string_view known = QueltSceneApproval::Known(current);
  Box& row = CreatorUI::Row(body, "State", 10);
  StatePill(row, current);
  CreatorUI::Spring(row);
  CreatorUI::Label(body, "approval.line." + std::string(known), TextRole::Body, ColorRole::TextSecondary).SetWrap(true);
  // Both follow the same rule as State(): the fetched state if there is one, else the scene, never
  // a mixture.
  const std::string reason = state_ ? state_->Reason : scene_->ApprovalReason,
                    message = state_ ? state_->Message : scene_->ApprovalMessage;
  if ((current == QueltSceneApproval::Rejected || current == QueltSceneApproval::Revoked) && !reason.empty())
    Quote(body, "Reason", "approval.reason", reason, true);
  if (current == QueltSceneApproval::Sent && !message.empty())
    Quote(body, "YourMessage", "approval.yourMessage", message, false);
  // Decides over the form and the footer alike, so the field and its send button are there
  // together or not at all.
  const bool canAsk = QueltSceneApproval::CanRequest(current);
  if (canAsk) DrawRequest(body);
  status_ = Status(body);
  DrawHistory(body);

  CreatorUI::Spring(footer);
  const Action<> close(&QueltApprovalSheet::Close);
  if (canAsk) {
    CreatorUI::Button(footer, "common.cancel", ButtonVariant::Secondary, "", close);
    sendButton_ =
        CreatorUI::Button(footer, "approval.send", ButtonVariant::Primary, "send", {this, &QueltApprovalSheet::Send});
  } else {
    Creator::CloseButton(footer, close);
  }
  // Sets the counter and the send button for the kept draft, so it has to wait until both are
  // made. The draft is assigned to itself here, which std::string allows.
  Typed(draft_);
  // The status line was made anew and empty, so a load still under way has to be announced again.
  if (loading_) Say(status_, QueltLoc::Get("approval.loading"));
}

void QueltApprovalSheet::DrawRequest(Node& body) {
  CreatorUI::Overline(body, "approval.message.title");
  TextField& field = CreatorUI::Area(body, "approval.message.placeholder", draft_, {}, 120);
  // What the owner types is shown as written and not read as markup.
  field.label()->SetTags(false);
  field.limit = QueltSceneApproval::MessageLimit;
  field.changed.Listen(this, &QueltApprovalSheet::Typed);
  field_ = field;
  Box& under = CreatorUI::Row(body, "Under", 8);
  Factory::Size(CreatorUI::Hint(under, "approval.message.hint"), 0, -1, 1);
  Label& counter = CreatorUI::Words(under, "", TextRole::Caption, ColorRole::TextMuted);
  counter.SetAlign(AlignX::Right, AlignY::Middle).SetWrap(false);
  Factory::Size(counter, 90);
  counter_ = counter;
}

void QueltApprovalSheet::DrawHistory(Node& body) {
  if (!state_ || state_->History.empty()) return;
  CreatorUI::Overline(body, "approval.history");
  Node* place = &body;
  // One or two entries stand in the body itself. From the third on they go into a scrolling list,
  // so that a long history doesn't stretch the dialog.
  if (state_->History.size() > 2) {
    CreatorUI::List list = CreatorUI::Scroll(body, "History");
    Factory::Size(list.view, -1, HistoryHeight, 1);
    list.content.node().Get<ColumnLayout>()->SetSpacing(8);
    place = &list.content.node();
  }
  for (const ApprovalEntry& entry : state_->History) {
    Box& card = CreatorUI::Card(*place, "Entry", ColorRole::SurfaceSunken, 12, 12, 6);
    Box& top = CreatorUI::Row(card, "Top", 8);
    TintedPill(top, QueltSceneApproval::EntryWords(entry.Status), QueltSceneApproval::EntryRole(entry.Status));
    CreatorUI::Spring(top);
    std::string when = QueltSceneApproval::When(entry.CreatedAt);
    // A decided entry shows both dates and a waiting one only the first. A revoked entry also
    // shows just the first, even if it carries a DecidedAt.
    if (!entry.DecidedAt.empty() && entry.Status != QueltSceneApproval::Revoked)
      when = QueltLoc::Get("approval.entry.dates", {when, QueltSceneApproval::When(entry.DecidedAt)});
    CreatorUI::Words(top, when, TextRole::Caption, ColorRole::TextMuted).SetWrap(false);
    if (!entry.Message.empty())
      CreatorUI::Words(card, entry.Message, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
    if (!entry.Reason.empty())
      CreatorUI::Words(card, QueltLoc::Get("approval.entry.reason", {entry.Reason}), TextRole::BodySmall,
                       ColorRole::Danger)
          .SetWrap(true);
  }
}

// ---- asking

void QueltApprovalSheet::Typed(const std::string& text) {
  draft_ = text;
  // Counts what a reader sees as characters, without the blanks at the ends: an accented letter
  // made of two code points counts as 1, and a text of spaces as 0, which keeps the button off. A
  // text of exactly MessageLimit can still be sent.
  const size_t length = Text::Graphemes(Text::Trim(draft_));
  if (counter_) counter_->SetText(std::to_string(length) + " / " + std::to_string(QueltSceneApproval::MessageLimit));
  if (sendButton_) sendButton_->SetInteractable(!sending_ && length > 0 && length <= QueltSceneApproval::MessageLimit);
}

void QueltApprovalSheet::Send() {
  // Stops a second request while one is under way, and does nothing where the sheet has no form.
  if (sending_ || !field_) return;
  const std::string message = Text::Trim(field_->text());
  if (message.empty()) return Say(status_, QueltLoc::Get("approval.error.messageRequired"), ColorRole::Danger);
  sending_ = true;
  // Heard drops the answer to Load from now on and would no longer reset this.
  loading_ = false;
  // Called for its effect on the button, which goes off now that `sending_` is set.
  Typed(draft_);
  Say(status_, QueltLoc::Get("approval.sending"));
  QueltSceneApproval::Request(scene_->Id.value_or(""), message, {this, &QueltApprovalSheet::Answered});
}

void QueltApprovalSheet::Answered(const QueltSceneApproval::Outcome& outcome) {
  sending_ = false;
  if (outcome.ok) {
    // Close gives up the sheet's owner, so this one keeps the object alive until the method is
    // done.
    Own<QueltApprovalSheet> keep(this);
    Learn(*outcome.state);
    UI::QueltToasts::ShowKey("approval.sent.toast", UI::ToastKind::Success);
    return Close();
  }
  // Turns the send button on again, since `sending_` is false by now, and the draft can be sent
  // once more.
  Typed(draft_);
  Say(status_, outcome.Words(), ColorRole::Danger);
  // For other failures the form stays as it is. With these two reasons the state shown is out of
  // date, so it is fetched and drawn anew. The words are copied into the callback because
  // `outcome` is only a reference.
  if (outcome.reason != "already_pending" && outcome.reason != "already_approved") return;
  // Somebody else, or another device, was first.
  QueltSceneApproval::Fetch(scene_->Id.value_or(""),
                            {this, [this, words = outcome.Words()](const QueltSceneApproval::Outcome& now) {
                               if (!now.ok) return;
                               Learn(*now.state);
                               Draw();
                               // Said after Draw, which replaces the status line and would lose
                               // them.
                               Say(status_, words, ColorRole::Warning);
                             }});
}

}  // namespace Quelt::Approval
