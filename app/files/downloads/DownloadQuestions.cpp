#include "app/files/downloads/DownloadQuestions.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/questions/QueltDownloadPrompt.h"
#include "app/interface/questions/QueltPopup.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

void DownloadQuestions::OnCreate() {
  Node& panel = node().AddHiddenChild(std::string(QueltDownloadPrompt::PanelName));
  additionObjectsToDownload = panel;
  downloadTxt = panel.AddChild("Message").Add<Label>();
  acceptBtn = panel.AddChild("Allow").Add<Button>();
  denyBtn = panel.AddChild("Deny").Add<Button>();
}

Task<bool> DownloadQuestions::Permission(int64_t bytes, std::string subject, DownloadAudience audience) {
  auto ask = std::make_shared<Ask>(Ask{bytes, std::move(subject), std::move(audience)});
  asking.push_back(ask);
  if (!std::exchange(pumping_, true)) AskInTurn().Forget();
  while (ask->Open()) co_await NextFrame();
  co_return ask->accepted;
}

Task<> DownloadQuestions::AskInTurn() {
  while (!asking.empty()) {
    const std::shared_ptr<Ask> ask = current = asking.front();
    asking.pop_front();
    if (ask->bytes <= 0)
      ask->answered = ask->accepted = true;
    else
      Prepare(*ask);
    while (ask->Open()) {
      // Other popups are not cut short. One that took the place of this question only puts it off.
      ShowAcceptanceUi(additionObjectsToDownload->active() == QueltPopup::IsOpen());
      co_await NextFrame();
    }
    if (current) PutAway();
  }
  pumping_ = false;
}

void DownloadQuestions::Prepare(const Ask& ask) {
  QueltDownloadPrompt::Announce(ask.bytes, ask.subject);
  const std::string size = QueltNumbers::Bytes(static_cast<double>(ask.bytes));
  downloadTxt->SetText(ask.subject.empty() ? QueltLoc::Get("download.message", {size})
                                           : QueltLoc::Get("download.model", {ask.subject, size}));
  acceptBtn->clicked.Clear();
  denyBtn->clicked.Clear();
  acceptBtn->clicked.Listen(this, &DownloadQuestions::OnAcceptBtn);
  denyBtn->clicked.Listen(this, &DownloadQuestions::OnDenyBtn);
  QueltDownloadPrompt::Watch(additionObjectsToDownload.Get());
}

void DownloadQuestions::Answer(bool accepted) {
  if (current && !std::exchange(current->answered, true)) current->accepted = accepted;
}

void DownloadQuestions::PutAway() {
  current = nullptr;
  ShowAcceptanceUi(false);
  QueltDownloadPrompt::Announce(0);
}

void DownloadQuestions::AbandonQuestions() {
  for (const auto& ask : asking) ask->answered = true;
  asking.clear();
  if (!current) return;
  const bool onScreen = additionObjectsToDownload->active() && QueltPopup::IsOpen();
  current->answered = true;
  PutAway();
  if (onScreen) QueltPopup::Close();
}
