/*
 * Fills in the backend's addresses, completes links to stored files, sends prepared requests with
 * a limit, and judges from error texts what a failure means. Both ways of sending use the shared
 * Online::Way(): one relies on the request's own timeout, the other watches in each frame whether
 * bytes move. NoteRefusal remembers a token that was refused as expired, and LoginRefused compares
 * it with that of the present user.
 */
#include "app/backend/client/ApiConnection.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

namespace {

constexpr std::string_view Name = "[API_CONNECTION] ";

}  // namespace

void ApiConnection::OnCreate() {
  if (ApiConnection* earlier = Instance.Get()) Destroy(earlier->node());
  Instance = this;
  Scenes::Keep(node());
  // Domain comes first because ObjectsDomain is made from it. Values that are already set stay.
  if (Domain.empty()) Domain = Online::Backend().address;
  if (ObjectsDomain.empty()) ObjectsDomain = Domain + "/";
  if (!defaultImage) defaultImage = MissingPicture();
}

std::string ApiConnection::Link(std::string_view file) const {
  if (file.empty() || file.find("://") != std::string_view::npos) return std::string(file);
  std::string base = ObjectsDomain;
  if (base.ends_with('/')) base.pop_back();
  if (file.starts_with('/')) file.remove_prefix(1);
  return base + "/" + std::string(file);
}

void ApiConnection::DebugMessage(std::string_view text) const {
  if (!debugMode) return;
  size_t length = Text::Length(text);
  Log::Info(std::string(Name) + ": " +
            (length <= MaxLoggedChars ? std::string(text)
                                      : Text::Cut(text, MaxLoggedChars) + "… (" + std::to_string(length) + " chars)"));
}

// ---- sending

Task<> ApiConnection::SendWithTimeout(Own<WebRequest> request, int seconds) {
  request->timeout = seconds > 0 ? seconds : DefaultTimeoutSeconds;
  co_await request->Send(Online::Way());
  if (request->error.starts_with("timed out")) {
    Log::Error(std::string(Name) + request->method + " " + request->url + " timed out after " +
               std::to_string(request->timeout) + "s; aborting.");
  }
}

Task<> ApiConnection::SendWatched(Own<WebRequest> request, std::function<void()> eachFrame) {
  // The task is kept so that it can be awaited at the end, also after Abort: the request belongs
  // to this coroutine and must outlive its sending.
  Task<> sending = request->Send(Online::Way());
  uint64_t moved = 0;
  double quietSince = Clock::RealTime();
  while (!request->Done()) {
    if (eachFrame) eachFrame();
    uint64_t now = request->Sent() + request->Received();
    // Only silence counts, not the whole duration: 120 seconds during the upload, 300 once
    // everything is sent and the answer is awaited. A slow transfer may go on as long as something
    // moves.
    int patience = request->UploadFraction() < 1 ? 120 : 300;
    if (now != moved) {
      moved = now;
      quietSince = Clock::RealTime();
    } else if (Clock::RealTime() - quietSince > patience) {
      Log::Warning(std::string(Name) + request->method + " " + request->url + ": nothing moved for " +
                   std::to_string(patience) + "s; aborting.");
      request->Abort();
      break;
    }
    co_await NextFrame();
  }
  co_await sending;
}

// ---- what failures mean

bool ApiConnection::LooksOffline(std::string_view error) {
  if (!Web::HasNetwork()) return true;
  std::string lower = Text::Lower(error);
  return std::ranges::any_of(
      std::array{"cannot connect", "cannot resolve", "timeout", "timed out", "unable to", "network", "abort"},
      [&](const char* word) { return lower.find(word) != std::string::npos; });
}

bool ApiConnection::LooksExpired(std::string_view error) {
  return error.starts_with("401") || Text::ContainsIgnoringCase(error, "401 Unauthorized") ||
         Text::ContainsIgnoringCase(error, "Invalid or expired token");
}

// Becomes false by itself when the user gets another token.
bool ApiConnection::LoginRefused() {
  UserData* user = UserData::Instance.Get();
  return user && !refusedToken.Get().empty() && user->token == refusedToken.Get();
}

void ApiConnection::NoteRefusal(int status, std::string_view error, const std::string& token) {
  if (status != 401 || token.empty() || !LooksExpired(error) || token == refusedToken.Get()) return;
  if (const UserData* user = UserData::Instance.Get(); user && user->token != token) return;  // of who was here before
  // Stored before the event, so that its listeners already find LoginRefused true, and a second
  // 401 for the same token returns early above.
  refusedToken = token;
  Log::Warning(std::string(Name) + "The server refused the sign-in as expired.");
  (*LoginExpired)();
}
