#pragma once
#include <string>

#include "app/backend/records/Spaces.h"
#include "app/interface/kit/QueltTheme.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Approval {

// One request to list a scene for everybody, and what became of it.
struct ApprovalEntry {
  int Id = 0;
  std::string Status, Message, Reason, CreatedAt, DecidedAt;  // dates as "yyyy-MM-dd HH:mm:ss"
  FIELDS(Id, Status, Message, Reason, CreatedAt, DecidedAt)
};
struct ApprovalState {
  int SceneId = 0, Approved = 0;
  std::string Status, Reason, Message;
  std::vector<ApprovalEntry> History;
  FIELDS(SceneId, Approved, Status, Reason, Message, History)
};

// Whether a scene has been approved for everybody, how that is shown, and how its owner asks for it.
class QueltSceneApproval {
 public:
  static constexpr std::string_view Draft = "draft", Sent = "sent", Approved = "approved", Rejected = "rejected",
                                    Revoked = "revoked";

  static std::string_view StateOf(
      const TPScene& scene [[clang::lifetimebound]]);  // as the backend says it, even a word that nobody knows here
  static bool IsListed(const TPScene& scene) { return StateOf(scene) == Approved; }

  static bool CanRequest(std::string_view state) { return state == Draft || state == Rejected || state == Revoked; }
  static void Apply(TPScene& scene, const ApprovalState& state);
  static std::string_view Known(std::string_view state);  // a draft for a word that nobody knows here

  static std::string BadgeWords(std::string_view state);
  static const char* BadgeIcon(std::string_view state);
  static UI::ColorRole BadgeRole(std::string_view state);
  static std::string EntryWords(std::string_view state);
  static UI::ColorRole EntryRole(std::string_view state);
  static std::string When(std::string_view date);  // as people read it

  static constexpr size_t MessageLimit = 1000;  // in characters as people see them
  struct Outcome {
    bool ok = false;
    std::optional<ApprovalState> state;
    std::string reason;
    int status = 0;  // 0: no answer
    std::string Words() const;
  };
  using Done = Action<const Outcome&>;
  static std::string_view ErrorKey(int status, std::string_view reason);
  static Outcome Read(int status, std::string_view text);
  static void Fetch(std::string_view sceneId, Done done);
  static void Request(std::string_view sceneId, std::string_view message, Done done);
  static inline PerRun<Event<const std::string&>> Changed;  // the state of this scene is known anew
};

}  // namespace Quelt::Approval
