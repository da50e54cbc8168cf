#pragma once
#include <optional>

#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Record.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

namespace Quelt::Invites {

// Asks somebody to come into a scene, and if possible into the very room where the sender is.
struct SceneInvitation {
  std::string id, sceneTitle, sceneImage, mode, room, fromName, fromUsername, fromImage, toName, toUsername, status,
      message;
  int sceneId = 0, fromUserId = 0, toUserId = 0;
  bool alreadyPending = false;
  FIELDS(id, sceneTitle, sceneImage, mode, room, fromName, fromUsername, fromImage, toName, toUsername, status, message,
         sceneId, fromUserId, toUserId, alreadyPending)

  std::string SenderName() const { return fromName.empty() ? fromUsername : fromName; }
  std::string RecipientName() const { return toName.empty() ? toUsername : toName; }
  std::string SceneName() const;
  bool IsPending() const { return status == "pending"; }
  bool IsTraining() const { return mode == "training"; }
};

// The invitations of who is signed in: those that wait for an answer, and those that they sent.
class QueltInvites final : public Component {
 public:
  static constexpr double FirstRead = 1.5, Between = 15;  // seconds
  static constexpr size_t MaxMessage = 500, MaxTarget = 254;
  static inline Only<QueltInvites> Instance;

  std::vector<SceneInvitation> pending, sent;
  static inline PerRun<Event<const SceneInvitation&>> Received;  // one that wasn't there before
  static inline PerRun<Event<>> Changed;                         // either list

  struct Here {
    int scene = 0;
    std::string room, mode;
  };
  static std::optional<Here> WhereIAm();  // none where others can't come
  static bool CanInviteHere() { return WhereIAm().has_value(); }

  struct Result {
    bool ok = false;
    std::string reason, words;  // words: for the person
  };
  Task<Result> Send(std::string to, std::string message);  // `to`: a user name or an e-mail address
  enum class Answering { Accept, Refuse, Cancel };
  Task<Result> Answer(SceneInvitation invitation, Answering how);  // accepting also goes there
  bool IsBusy(const SceneInvitation& invitation) const {
    return std::ranges::find(busy_, invitation.id) != busy_.end();
  }
  Task<> Refresh();
  Task<> LoadSent();

  void OnFrame() override;

 private:
  static Result Failure(std::string reason);
  static void Join(const SceneInvitation& invitation);
  std::vector<std::string> busy_;  // ids with an answer on its way
  std::string token_;              // of whom this is about
  double nextRead_ = 0;
};

}  // namespace Quelt::Invites
