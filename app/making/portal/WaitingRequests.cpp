#include "app/making/portal/WaitingRequests.h"

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Replies.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "engine/input/Mouse.h"
#include "engine/scene/System.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

void WaitingRequests::AddTo(Node& topBar) {
  QueltButton& button =
      Quelt::Creator::CreatorUI::Button(topBar, "approval.waiting", ButtonVariant::Primary, "fact_check", {});
  button.node().SetIndex(0);
  button.node().SetActive(false);
  WaitingRequests& requests = topBar.Add<WaitingRequests>();
  requests.button_ = button.node();
  button.clicked.Listen(&requests, &WaitingRequests::Press);
}

// Somebody may decide in a browser meanwhile, or ask anew.
Task<> WaitingRequests::Follow() {
  constexpr float Every = 60;  // seconds
  for (; !Ended(); co_await RealSeconds(Every)) {
    if (!UserData::Instance || !UserData::Instance->isAdmin) continue;
    const auto reply = co_await QueltCreatorApi::Get<Reply<std::vector<Request>>>("/scenes/approvals");
    if (Ended()) co_return;
    if (!reply) continue;
    waiting_ = reply->data.value_or(std::vector<Request>{});
    Show();
  }
}

void WaitingRequests::Show() {
  const int count = static_cast<int>(waiting_.size());
  button_->SetActive(count > 0);
  LocalizedText::Say(button_->Get<QueltButton>()->label.Get(), QueltLoc::PluralKey("approval.waiting", count), {count});
}

void WaitingRequests::Press() {
  if (waiting_.size() == 1) return Decide(waiting_[0].Id).Forget();
  std::vector<QueltContextMenu::Item> menu;
  for (const Request& one : waiting_)
    menu.push_back(
        QueltContextMenu::Item::Literal(one.Titre, "open_in_new", Action<>([id = one.Id] { Decide(id).Forget(); })));
  QueltContextMenu::Open(Mouse::Pointer(), menu);
}

Task<> WaitingRequests::Decide(std::string id) {
  const auto reply = co_await QueltCreatorApi::Post<Reply<Page>>("/scenes/approvals/open", Json{{"Id", id}});
  if (!reply || !reply->data) co_return QueltToasts::ShowKey("approval.error.failed", ToastKind::Warning);
  if (System::OpenLink(reply->data->Link)) co_return;
  QueltClipboard::Copy(reply->data->Link);
  QueltToasts::ShowKey("approval.error.browser", ToastKind::Warning);
}
