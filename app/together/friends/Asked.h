#pragma once
#include <optional>
#include <set>

#include "app/backend/client/QueltRest.h"
#include "base/Event.h"
#include "base/data/Record.h"

namespace Quelt::Social {

// What somebody asks another: to be friends or, with a scene, to come there, if possible into the very same room.
struct Asked {
  std::string id, fromName, fromUsername, fromImage, toName, toUsername, toImage, status, message, createdAt, expiresAt;
  int fromUserId = 0, toUserId = 0;
  bool alreadyPending = false;  // it was asked before
  int sceneId = 0;
  std::string sceneTitle, sceneImage, mode, room;
  std::optional<bool> needsPassword;
  FIELDS(id, fromName, fromUsername, fromImage, toName, toUsername, toImage, status, message, createdAt, expiresAt,
         fromUserId, toUserId, alreadyPending, sceneId, sceneTitle, sceneImage, mode, room, needsPassword)

  bool IsPending() const { return status.empty() || status == "pending"; }
  bool IsExpired() const;
  bool IsTraining() const { return mode == "training"; }
  std::string SenderName() const;
  std::string RecipientName() const;
  std::string SceneName() const;
};
using FriendRequest = Asked;
using SceneInvitation = Asked;

// How an operation ended, for the person who wanted it.
struct SocialResult {
  bool ok = false;
  std::string reason, words;
  std::optional<Asked> asked;
  static SocialResult Success(std::string_view key, const std::string& name, Asked asked = {});
  static SocialResult Failure(const std::string& reason, int retryAfter = 0, std::string name = {},
                              bool aboutFriends = false);
  bool IsAboutName() const;  // another name may help
};

// Notes what was done or heard since a read began: that is newer than the read's reply.
template <class Key>
class NewsSinceRead {
 public:
  void Begin() { touched_.clear(); }
  void Touch(const Key& key) { touched_.insert(key); }
  bool Has(const Key& key) const { return touched_.contains(key); }

 private:
  std::set<Key> touched_;
};

// What one was asked and what one has asked, of one kind. It is fed by reads, by what the backend tells, and by what
// one does oneself.
class AskedList final : public Object {
 public:
  struct Kind {
    std::string route, idPrefix, event;  // "FriendInvitations/", "finv_", "friend_invite"
    bool ofFriends = false;
  };
  explicit AskedList(Kind kind);

  std::vector<Asked> received, sent;   // the newest first; received ones wait for an answer
  Event<> Changed;                     // either list, or what is on its way
  Event<const Asked&, bool> Received;  // true: just now; false: a read has found it
  Event<const Asked&> Closed;          // a received one: answered here or elsewhere, withdrawn, over
  Event<const Asked&> Answered;        // a sent one: by the other person
  Event<const Asked&> Accepted;        // either

  enum class Answering { Accept, Refuse, Cancel, Follow };  // the last: on the way there, and may still turn back
  Task<SocialResult> Answer(Asked one, Answering how);
  Task<QueltRest::Reply> Create(Json body);  // what comes of it is in `sent`
  void Keep(Asked one);                      // as the backend has just said it is
  bool IsBusy(std::string_view id) const { return busy_.contains(std::string(id)); }
  bool IsValidId(std::string_view id) const;

  static int MyId();

 private:
  void Read() { ReadBoth().Forget(); }
  Task<> ReadBoth();
  void TakeReceived(const std::vector<Asked>& all);
  void TakeSent(const std::vector<Asked>& all);
  void Heard(const std::string& event, const Json& data);
  void Close(const std::string& id);
  void Sweep();
  void Forget();
  static void Sort(std::vector<Asked>& list);

  const Kind kind_;
  std::set<std::string> busy_;
  NewsSinceRead<std::string> news_;
  bool reading_ = false, readAgain_ = false;
};

}  // namespace Quelt::Social
