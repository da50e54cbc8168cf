#pragma once
#include <deque>
#include <memory>

#include "base/Task.h"
#include "engine/scene/Component.h"

// Who hears how a download ends. When the objects that would be told have ended, it is of no use to anybody.
struct DownloadAudience {
  Action<> done;
  Action<const std::string&> failed;
  bool any = done || failed;
  bool Gone() const { return any && !done && !failed; }
};

// Asks people before much is downloaded, one question at a time, when nothing else is asked.
class DownloadQuestions final : public Component {
 public:
  // Ends with the answer. Nothing to download needs none; a question that nobody waits for any more counts as declined.
  Task<bool> Permission(int64_t bytes, std::string subject, DownloadAudience audience);
  void AbandonQuestions();  // as if all were declined

 private:
  struct Ask {
    int64_t bytes = 0;
    std::string subject;
    DownloadAudience audience;
    bool answered = false, accepted = false;
    bool Open() const { return !answered && !audience.Gone(); }
  };
  Task<> AskInTurn();
  Task<> Say(std::shared_ptr<Ask> ask);

  std::deque<std::shared_ptr<Ask>> asking_;  // the first one now
  bool pumping_ = false, onScreen_ = false;
};
