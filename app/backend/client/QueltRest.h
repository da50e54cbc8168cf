#pragma once
#include "app/backend/client/QueltCreatorApi.h"
#include "base/words/Dates.h"

namespace Quelt::Social {

// Requests about people: friends, invitations. Every failure comes as a word, and the service's clock is known, since
// both sides compare dates.
class QueltRest {
 public:
  struct Reply : Creator::QueltCreatorApi::Reply {
    int retryAfter = 0;            // seconds
    std::string invitationStatus;  // how what was asked stands now, in a refusal
  };
  static Task<Reply> Get(std::string route) { return Send(std::move(route), {}); }
  static Task<Reply> Post(std::string route, const Json& body) { return Send(std::move(route), WriteJson(body)); }
  static Moment ServerNow();
  // "signed_out", "slow_down", "forbidden", "not_found", "offline", "failed", or the service's own word.
  static Reply Read(Creator::QueltCreatorApi::Reply reply);

  static bool IsPicture(std::string_view link);
  static bool IsPersonPicture(std::string_view link);  // not the one that stands for everybody
  static bool IsOwnPicture(std::string_view link);     // of our own service

 private:
  static Task<Reply> Send(std::string route, std::optional<std::string> json);
};

}  // namespace Quelt::Social
