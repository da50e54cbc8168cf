#include "app/files/downloads/DownloadQuestions.h"

#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/questions/QueltDownloadPrompt.h"
#include "engine/scene/Waits.h"

using namespace Quelt::UI;

Task<bool> DownloadQuestions::Permission(int64_t bytes, std::string subject, DownloadAudience audience) {
  auto ask = std::make_shared<Ask>(Ask{bytes, std::move(subject), std::move(audience)});
  ask->answered = ask->accepted = bytes <= 0;
  asking_.push_back(ask);
  if (!std::exchange(pumping_, true)) AskInTurn().Forget();
  while (ask->Open()) co_await NextFrame();
  co_return ask->accepted;
}

Task<> DownloadQuestions::AskInTurn() {
  while (!asking_.empty()) {
    const std::shared_ptr<Ask> ask = asking_.front();
    while (ask->Open()) {
      if (QueltPopup::IsOpen())  // others are not cut short
        co_await NextFrame();
      else
        co_await Say(ask);
    }
    std::erase(asking_, ask);
  }
  pumping_ = false;
}

// Ends unanswered when something else takes the question's place.
Task<> DownloadQuestions::Say(std::shared_ptr<Ask> ask) {
  const std::string size = QueltNumbers::Bytes(static_cast<double>(ask->bytes));
  Task<Answer> answer = QueltDownloadPrompt::Ask(size, ask->subject);
  onScreen_ = true;
  while (!answer.Done() && ask->Open()) co_await NextFrame();
  onScreen_ = false;
  if (!answer.Done()) {
    if (!ask->answered) QueltPopup::Close();
  } else if (ask->Open() && answer.Result() != Answer::Replaced) {
    ask->answered = true;
    ask->accepted = answer.Result() == Answer::Yes;
  }
}

void DownloadQuestions::AbandonQuestions() {
  for (const auto& ask : asking_) ask->answered = true;
  if (std::exchange(onScreen_, false)) QueltPopup::Close();
}
