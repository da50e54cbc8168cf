/*
 * Keeps a button in the top bar in step with the server's list of open requests, and shows that
 * list as cards to be answered. A loop asks for the list once a minute, and each decision gets a
 * fresh list back. Both hand it to Learn, which replaces the stored list, the count on the button
 * and the cards of an open dialog. The dialog is filled from the stored list, so opening it asks
 * the server nothing.
 */
#include "app/making/portal/WaitingRequests.h"

#include <algorithm>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Replies.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/making/sharing/SceneJoiner.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;
using Quelt::Creator::CreatorUI;

void WaitingRequests::AddTo(Node& topBar) {
  QueltButton& button = CreatorUI::Button(topBar, "approval.waiting", ButtonVariant::Secondary, "fact_check", {},
                                          ControlSize::Medium, "approval.waiting.tip");
  button.node().SetIndex(0);
  button.node().SetActive(false);
  // It sits on the bar and not on the button, because the button's node is switched off while
  // nothing waits.
  WaitingRequests& requests = topBar.Add<WaitingRequests>();
  requests.button_ = button.node();
  button.clicked.Listen(&requests, &WaitingRequests::Open);
}

// Others may decide meanwhile, or ask anew.
Task<> WaitingRequests::Follow() {
  constexpr float Every = 60;  // seconds
  // The first round asks at once, and `continue` also passes through the wait. So somebody who
  // becomes an administrator later gets the list within about a minute.
  for (; !Ended(); co_await RealSeconds(Every)) {
    if (!UserData::Instance || !UserData::Instance->isAdmin) continue;
    const auto reply = co_await QueltCreatorApi::Get<Reply<Requests>>("/scenes/approvals");
    if (Ended()) co_return;
    // A failed request leaves the old list standing; a reply without data counts as an empty list
    // and hides the button.
    if (reply) Learn(reply->data.value_or(Requests{}));
  }
}

void WaitingRequests::Learn(Requests waiting) {
  // Must run before waiting_ is replaced. With 4 and 7 known, a reply of 7 and 9 is new because of
  // 9, while 7 alone is not.
  const bool anyNew = std::ranges::any_of(
      waiting, [&](const Request& one) { return !std::ranges::count(waiting_, one.Id, &Request::Id); });
  waiting_ = std::move(waiting);
  const int count = static_cast<int>(waiting_.size());
  const std::string words = QueltLoc::PluralKey("approval.waiting", count);
  button_->SetActive(count > 0);
  LocalizedText::Say(button_->Get<QueltButton>()->label.Get(), words, {count});
  if (count == 0) return Close();
  // Whoever has the dialog open sees the new cards there, so no toast follows.
  if (modal_) return modal_->Refill({this, &WaitingRequests::Fill});
  // In most windows there is no room for the words of the button.
  constexpr float Seconds = 12;
  if (anyNew) {
    QueltToasts::ShowAction(QueltLoc::Get(words, {count}), "fact_check", QueltLoc::Get("common.open"),
                            {this, &WaitingRequests::Open}, Seconds);
  }
}

// ---- the dialog

void WaitingRequests::Open() {
  constexpr float Width = 600, MostHeight = 720;
  modal_ = CreatorUI::MakeModal("QueltWaiting", "approval.decide.title", Width, MostHeight);
  // Lets go of modal_ when the window closes, so that Learn goes back to toasts instead of
  // refilling it.
  modal_->Closing.Listen(this, &WaitingRequests::Close);
  Fill();
  modal_->Hug(0, MostHeight);
  modal_->Show(true);
}

void WaitingRequests::Fill() {
  for (const Request& request : waiting_) AddRequest(*modal_->body, request);
}

void WaitingRequests::AddRequest(Node& list, const Request& request) {
  Box& card = CreatorUI::Card(list, "Request_" + request.Id);
  CreatorUI::Words(card, request.Titre, TextRole::BodyStrong).SetWrap(true);
  CreatorUI::Words(card, request.TitreTp + " · " + request.Owner, TextRole::Caption, ColorRole::TextMuted);
  CreatorUI::Words(card, request.Message, TextRole::Body, ColorRole::TextSecondary).SetWrap(true);
  Box& row = CreatorUI::Row(card, "Answers", 8, 40);
  const auto button = [&](std::string_view key, ButtonVariant variant, std::string_view icon, auto press) {
    CreatorUI::Button(row, key, variant, icon, {this, std::move(press)}, ControlSize::Small);
  };
  // The handlers copy what they need: `request` refers into waiting_, which Learn replaces with
  // each list.
  button("approval.decide.look", ButtonVariant::Ghost, "visibility", [this, scene = request.SceneId] {
    if (SceneJoiner::instance) SceneJoiner::instance->JoinScene(DeepLinkRequest::LearningMode, scene);
    Close();
  });
  CreatorUI::Spring(row);
  button("approval.decide.decline", ButtonVariant::Secondary, "", [this, request] { AskWhy(request); });
  button("approval.decide.accept", ButtonVariant::Primary, "check",
         [this, id = request.Id] { Decide({.Id = id, .Accepted = true}).Forget(); });
}

void WaitingRequests::AskWhy(const Request& request) {
  constexpr int Longest = 1000;
  QueltPrompt::Ask(QueltLoc::Get("approval.decide.why", {request.Titre}), "",
                   {{.labelKey = "approval.reason",
                     .placeholderKey = "approval.decide.reason",
                     .multiline = true,
                     .limit = Longest}},
                   "approval.decide.decline", {},
                   Action<const QueltPrompt::Values&>(this, [this, id = request.Id](const QueltPrompt::Values& said) {
                     // Accepted keeps its default of false, which makes this a refusal; said[0] is
                     // the one field asked for above.
                     Decide({.Id = id, .Reason = said[0]}).Forget();
                   }));
}

Task<> WaitingRequests::Decide(Decision decision) {
  const auto reply = co_await QueltCreatorApi::Post<Reply<Requests>>("/scenes/approvals/decide", decision);
  if (Ended()) co_return;
  // Here a reply without a list is a failure too. The cards stay, so the decision can be tried
  // again.
  if (!reply || !reply->data) co_return QueltToasts::ShowKey("approval.error.failed", ToastKind::Warning);
  QueltToasts::ShowKey(decision.Accepted ? "approval.line.approved" : "approval.badge.rejected", ToastKind::Success);
  // The reply holds what still waits, so the answered card goes at once, and the dialog with the
  // last one.
  Learn(*reply->data);
}
