/*
 * Sends requests about people through QueltCreatorApi and refines the replies: Read turns general
 * failures into words by their HTTP status, and Send measures how far the service's clock is from
 * this device's. ServerNow applies that difference. The picture checks judge a link by its text
 * alone and ask nobody.
 */
#include "app/backend/client/QueltRest.h"

#include "app/backend/client/ApiConnection.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "rooms/web/Web.h"

namespace Quelt::Social {

using Creator::QueltCreatorApi;

namespace {

PerRun<Moment::duration> ahead{Moment::duration::zero()};  // the service's clock, of this device's

std::string HostOf(std::string_view address) {
  std::string host = Text::Lower(Web::Parse(std::string(address)).host);
  return host.starts_with("www.") ? host.substr(4) : host;
}

}  // namespace

Moment QueltRest::ServerNow() { return Dates::Now() + *ahead; }

Task<QueltRest::Reply> QueltRest::Send(std::string route, std::optional<std::string> json) {
  if (QueltCreatorApi::Token().empty()) {
    Reply nobody;
    nobody.reason = "signed_out";
    co_return nobody;
  }
  Reply reply = Read(co_await QueltCreatorApi::Send(std::move(route), std::move(json)));
  // If serverTime says 12:00:05 when it is 12:00:00 here, ahead becomes five seconds. A reply
  // without a readable time leaves the last difference in place.
  if (const auto now = Dates::Parse(TextOf(reply.body, "serverTime"))) ahead = *now - Dates::Now();
  co_return reply;
}

QueltRest::Reply QueltRest::Read(QueltCreatorApi::Reply answer) {
  Reply reply{std::move(answer)};
  reply.invitationStatus = TextOf(reply.body, "status");
  for (const char* name : {"retry_after", "retryAfter"}) {
    // Clamped before the cast, since a huge number wouldn't fit an int. If both spellings are
    // there, the second wins.
    if (const auto seconds = AsNumber(PartOf(reply.body, name)))
      reply.retryAfter = static_cast<int>(std::clamp(*seconds, 0.0, 1e6));
  }
  // The backend's own words are kept. A 404 becomes "not_found" only with a JSON object; with a
  // page of HTML it becomes "failed", while 401 and 429 count without a body.
  if (!reply.ok && (reply.reason == "failed" || reply.reason == "not_ready")) {
    constexpr std::pair<int, const char*> Words[] = {
        {401, "signed_out"}, {429, "slow_down"}, {403, "forbidden"}, {404, "not_found"}};
    reply.reason = "failed";
    for (const auto& [status, word] : Words) {
      if (reply.status == status && (reply.body.is_object() || status == 401 || status == 429)) reply.reason = word;
    }
  }
  return reply;
}

bool QueltRest::IsPicture(std::string_view link) {
  const std::string begins = Text::Lower(link.substr(0, 8));
  return link.size() < 2048 && (begins == "https://" || begins.starts_with("http://"));
}

bool QueltRest::IsPersonPicture(std::string_view link) {
  return IsPicture(link) && !Text::ContainsIgnoringCase(link, "defaultAvatar");
}

bool QueltRest::IsOwnPicture(std::string_view link) {
  const ApiConnection* api = ApiConnection::Instance.Get();
  if (!api || !IsPicture(link) || Text::Lower(link.substr(0, 8)) != "https://") return false;
  const std::string host = HostOf(link);
  return !host.empty() && (host == HostOf(api->Domain) || host == HostOf(api->ObjectsDomain));
}

}  // namespace Quelt::Social
