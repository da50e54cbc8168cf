#pragma once
#include <deque>
#include <memory>

#include "base/Task.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Label.h"

// Who hears how a download ends. When the objects that would be told have ended, it is of no use to anybody.
struct DownloadAudience {
  Action<> done;
  Action<const std::string&> failed;
  bool any = done || failed;
  bool Gone() const { return any && !done && !failed; }
};

// Asks people before much is downloaded, one question at a time. The panel itself is never seen: the themed prompt asks
// in its place and presses its buttons.
class DownloadQuestions final : public Component {
 public:
  Ref<Node> additionObjectsToDownload;  // the panel
  Ref<Label> downloadTxt;
  Ref<Button> acceptBtn, denyBtn;

  // Ends with the answer. Nothing to download needs none; a question that nobody waits for any more counts as declined.
  Task<bool> Permission(int64_t bytes, std::string subject, DownloadAudience audience);
  void OnAcceptBtn() { Answer(true); }
  void OnDenyBtn() { Answer(false); }
  void ShowAcceptanceUi(bool show) { additionObjectsToDownload->SetActive(show); }
  void AbandonQuestions();  // as if all were declined

  void OnCreate() override;

 private:
  struct Ask {
    int64_t bytes = 0;
    std::string subject;
    DownloadAudience audience;
    bool answered = false, accepted = false;
    bool Open() const { return !answered && !audience.Gone(); }
  };
  Task<> AskInTurn();
  void Prepare(const Ask& ask);
  void Answer(bool accepted);
  void PutAway();

  std::deque<std::shared_ptr<Ask>> asking;
  std::shared_ptr<Ask> current;
  bool pumping_ = false;
};
