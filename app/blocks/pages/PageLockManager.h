#pragma once
#include <map>

#include "base/Only.h"
#include "base/data/Json.h"
#include "base/data/Record.h"
#include "engine/scene/Component.h"
#include "rooms/wire/RoomValue.h"

// Who edits which page: each has one author at a time. The room keeps the table; a record that its holder doesn't
// renew lapses. Taking a page counts at once, and is taken back when the room has given it to somebody else.
class PageLockManager final : public Component {
 public:
  static constexpr double HeartbeatSeconds = 3, LockTimeoutSeconds = 10;
  static constexpr int MaxWriteRetries = 4;
  static constexpr std::string_view RoomPropertyKey = "cobblenew_locks";
  static inline Only<PageLockManager> Instance;
  double IdleReleaseSeconds = 30;  // without an edit; 0: never

  struct LockInfo {
    std::string UserId, UserName;
    int32_t HeartbeatMs = 0, ActorNumber = 0;
    FIELDS(Named("userId", UserId), Named("userName", UserName), Named("heartbeat", HeartbeatMs),
           Named("actorNumber", ActorNumber))
  };
  const LockInfo* GetLockHolder(const std::string& pageId) const;  // none if it is free
  bool IsLockedByMe(const std::string& pageId) const;
  bool Holds(const std::string& pageId) const { return held_.contains(pageId); }  // also while the line is down
  bool IsLockedByOther(const std::string& pageId) const { return GetLockHolder(pageId) && !IsLockedByMe(pageId); }
  bool IsLockHolder(const std::string& pageId, int32_t actor) const;  // his edits count; everybody's if it is free

  static bool Refuses(const std::string& pageId);  // somebody else has it, and the person hears so

  bool TryAcquireLock(const std::string& pageId);
  void TouchHeldLock(const std::string& pageId);  // it is being edited
  void ReleaseLock(const std::string& pageId);
  // The page that is open in the editor, for whoever begins to change something on it.
  static bool TryAcquireCurrentPage();
  static void TouchCurrentPage();

  Event<const std::string&> OnLockChanged;
  // It was ours, and is somebody else's now. The room has nothing of what we did since that time.
  Event<const std::string&, double> Lost;
  static bool StillHas(const std::string& pageId);  // nobody else has had it since our record was written

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  using Table = ByName<LockInfo>;
  struct Held {
    double touched = 0, written = 0;  // when it was last edited, and our last record made
    double heard = 0;                 // when the last one was made that the room has told back
    bool confirmed = false;           // the room has told it at all
    bool leaving = false;             // given up before the room has said whose it is
    int misses = 0;
  };
  static std::optional<Table> Read(const RoomTable& properties);  // none if it can't be read
  bool IsActive(const LockInfo& lock) const;
  bool IsMine(const LockInfo& lock) const;
  void Stamp(const std::string& pageId);
  void Write();
  void Compare();  // with the room's table
  void HearRoom(const RoomTable& changes);
  void HearPage(const std::string& before, const std::string&);

  std::map<std::string, LockInfo> locks_;  // as the room has them, with our own
  std::map<std::string, Held> held_;
  double beatAt_ = 0, compareAt_ = 0;
};
