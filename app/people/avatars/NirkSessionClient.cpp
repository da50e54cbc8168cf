/*
 * Asks the studio's service for a session over HTTP and hands the outcome to one of two callbacks.
 * CreateSession checks its arguments, sends the JSON and reads the reply; a failed request goes
 * through DescribeFailure, which makes one readable text of it.
 */
#include "app/people/avatars/NirkSessionClient.h"

#include "app/backend/client/Online.h"
#include "base/Text.h"
#include "base/data/Settings.h"
#include "rooms/web/WebRequest.h"

std::string NirkSessionClient::DefaultBaseUrl() {
  return Settings::Text(BaseUrlKey, Online::Backend().address + "/API/v1");
}

// An unspecified gender gives no value, and the request then leaves out preset_gender altogether.
std::optional<std::string> NirkSessionClient::GenderToApiValue(NirkGender gender) {
  switch (gender) {
    case NirkGender::Male: return "male";
    case NirkGender::Female: return "female";
    case NirkGender::Neutral: return "neutral";
    default: return std::nullopt;
  }
}

std::string NirkSessionClient::DescribeFailure(const WebRequest& request, const std::string& body) {
  std::string detail = request.error;
  if (!body.empty()) {
    const Reading<NirkApiError> read = Record::Read<NirkApiError>(body);
    // An error record in the body replaces the transport's text: code "bad_key" and message
    // "Unknown" at status 401 end as "Session request failed (HTTP 401). bad_key: Unknown". Other
    // bodies are appended as they came.
    detail = read && read->Error ? read->Error->Code + ": " + read->Error->Message : detail + "\n" + body;
  }
  return "Session request failed (HTTP " + std::to_string(request.status) + "). " + detail;
}

// The callbacks are taken by value, as they are still needed after the wait, when the caller's own
// may be gone.
Task<> NirkSessionClient::CreateSession(std::string publishableKey, std::string userId, NirkGender gender,
                                        Action<const NirkSessionResponse&> onSuccess,
                                        Action<const std::string&> onError) {
  if (Text::IsBlank(publishableKey)) co_return onError("No API key provided.");
  if (Text::IsBlank(userId)) co_return onError("No user_id provided.");
  // Slashes at its end are cut off, so that the path below doesn't begin with two.
  std::string base = baseUrl;
  while (base.ends_with('/')) base.pop_back();
  const auto request = Make<WebRequest>("POST", base + "/nirk/v1/sessions");
  request->headers = {{"Accept", "application/json"}, {"X-API-Key", publishableKey}};
  if (!Text::IsBlank(originHeader)) request->headers.emplace_back("Origin", originHeader);
  request->SetJson(Record::Write(NirkSessionRequest{.UserId = userId, .PresetGender = GenderToApiValue(gender)}));
  request->timeout = timeoutSeconds;
  co_await request->Send(Online::Way());
  if (request->result != WebRequest::Result::Success) co_return onError(DescribeFailure(*request, request->body));
  const Reading<NirkSessionResponse> read = Record::Read<NirkSessionResponse>(request->body);
  if (!read) co_return onError("Could not parse session response: " + read.why + "\n" + request->body);
  // A reply can be well formed and still lack the link, without which there is nothing to open.
  if (read->StudioUrl.empty()) co_return onError("Session response contained no studio_url:\n" + request->body);
  onSuccess(*read);
}
