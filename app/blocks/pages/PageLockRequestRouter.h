#pragma once
#include <set>

#include "base/Only.h"
#include "engine/scene/Component.h"
#include "rooms/RoomView.h"

// Asks whoever holds a page to let somebody else have it, and brings him the answer.
class PageLockRequestRouter final : public Component {
 public:
  static constexpr double RequestTimeoutSeconds = 30;
  static inline Only<PageLockRequestRouter> Instance;
  void RequestEditAccess(const std::string& pageId);

  void OnCreate() override;

 private:
  struct Request {
    std::string pageId, user, name;
    int32_t actor = 0;
    double until = 0;
  };
  void RPC_AccessRequested(const std::string& pageId, const std::string& user, const std::string&, const SentBy& by);
  void RPC_AccessGranted(const std::string& pageId, const std::string& user, const SentBy& by);
  void RPC_AccessDenied(const std::string& pageId, const std::string& user, const SentBy& by);
  bool WasAsked(const std::string& pageId, const SentBy& by);
  Routine Ask();
  void Answer(const Request& request, bool granted);

  std::optional<Request> waiting_;  // somebody, for an answer from here
  bool asking_ = false;
  std::map<std::string, int32_t> asked_;  // whom we asked for which page
};
