#include "app/backend/client/ApiConnection.h"

#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/Online.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Waits.h"

using Quelt::Creator::ApiRequest;
using Quelt::Creator::QueltCreatorApi;

namespace {

constexpr std::string_view Name = "[API_CONNECTION] ";

// What these carry is nobody's business, not even the log's: passwords, and what stands for them.
bool CarriesSecrets(std::string_view route) {
  constexpr std::string_view Begin[] = {"/users/",        "/tps/checkpassword", "/tps/add",     "/tps/edit",
                                        "/scenes/unlock", "/scenes/add",        "/scenes/edit", "/avatars/sessions"};
  std::string lower = Text::Lower(route);
  return std::ranges::any_of(Begin, [&](std::string_view begin) { return lower.starts_with(begin); });
}

// The member "error" of a body that is a JSON object.
struct Refusal {
  explicit Refusal(std::string_view body) {
    Reading<Json> tree = ReadJson(body);
    if (!tree || !tree->is_object()) return;
    isObject = true;
    const Json& member = PartOf(*tree, "error");
    absent = member.is_null();
    if (member.is_string()) text = member.get<std::string>();
  }
  bool isObject = false, absent = false;
  std::optional<std::string> text;
};

}  // namespace

void ApiConnection::OnCreate() {
  if (ApiConnection* earlier = Instance.Get()) Destroy(earlier->node());
  Instance = this;
  Scenes::Keep(node());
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

bool ApiConnection::IsJsonString(std::string_view text) { return Refusal(text).isObject; }

void ApiConnection::TruncateLongStrings(Json& tree, size_t longest) {
  if (tree.is_string()) {
    auto& text = tree.get_ref<std::string&>();
    if (Text::Length(text) > longest) text = Text::Cut(text, longest);
  } else if (tree.is_structured()) {
    for (Json& part : tree) TruncateLongStrings(part, longest);
  }
}

void ApiConnection::DebugMessage(std::string_view text) const {
  if (!debugMode) return;
  size_t length = Text::Length(text);
  Log::Info(std::string(Name) + ": " +
            (length <= MaxLoggedChars ? std::string(text)
                                      : Text::Cut(text, MaxLoggedChars) + "… (" + std::to_string(length) + " chars)"));
}

void ApiConnection::Trace(std::string_view route, std::string_view text) const {
  if (debugMode && !CarriesSecrets(route)) DebugMessage(text);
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
  Task<> sending = request->Send(Online::Way());
  uint64_t moved = 0;
  double quietSince = Clock::RealTime();
  while (!request->Done()) {
    if (eachFrame) eachFrame();
    uint64_t now = request->Sent() + request->Received();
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

Task<ApiConnection::Answer> ApiConnection::Get(std::string route, std::string token, int timeout) {
  const auto answer = co_await QueltCreatorApi::Ask({.route = std::move(route),
                                                     .seconds = timeout > 0 ? timeout : DefaultTimeoutSeconds,
                                                     .token = std::move(token),
                                                     .accept = "*/*"});
  DebugMessage(answer->url);
  if (answer->error.empty()) {
    DebugMessage(answer->body);
    co_return answer->body;
  }
  Refusal refusal(answer->body);
  std::string reason = !refusal.isObject ? answer->error
                       : refusal.absent  ? "<no error field>"
                                         : refusal.text.value_or("");
  Log::Error(std::string(Name) + "GET " + answer->url + " failed: HTTP " + std::to_string(answer->status) + " — " +
             reason + " | body: " + Text::Cut(answer->body, MaxLoggedChars));
  if (!refusal.isObject) co_return Answer::Failed(answer->error);
  co_return Answer::Failed(refusal.text ? *refusal.text : refusal.absent ? "" : "Failed to get result");
}

Task<ApiConnection::RawAnswer> ApiConnection::PostRaw(std::string route, std::string record, std::string token,
                                                      double timeout, std::string base) {
  Trace(route, route);
  Trace(route, record);
  const auto answer = co_await QueltCreatorApi::Ask({.method = "POST",
                                                     .route = std::move(route),
                                                     .parts = {{"json", std::move(record), "", ""}},
                                                     .seconds = std::max(1, static_cast<int>(std::ceil(timeout))),
                                                     .token = std::move(token),
                                                     .base = std::move(base),
                                                     .accept = "*/*"});
  co_return RawAnswer{answer->status, answer->body, answer->error};
}

namespace {

std::string PostFailure(const std::string& body, const std::string& error) {
  Refusal refusal(body);
  return !refusal.isObject ? error : refusal.text ? *refusal.text : body;
}

}  // namespace

Task<ApiConnection::Answer> ApiConnection::PostForm(std::string route, std::string record, std::string token,
                                                    double timeout, std::string base) {
  RawAnswer answer = co_await PostRaw(route, std::move(record), std::move(token), timeout, std::move(base));
  if (answer.error.empty()) {
    Trace(route, answer.body);
    co_return std::move(answer.body);
  }
  if (!CarriesSecrets(route)) Log::Info(Text::Cut(answer.body, MaxLoggedChars));
  co_return Answer::Failed(PostFailure(answer.body, answer.error));
}

Task<ApiConnection::Answer> ApiConnection::PostFiles(std::string route, std::vector<UploadFile> files,
                                                     std::string record, Progress progress, std::string token) {
  Trace(route, route);
  Trace(route, record);
  uint64_t total = 0;
  ApiRequest request{
      .route = route, .parts = {{"json", std::move(record), "", ""}}, .token = std::move(token), .accept = "*/*"};
  for (UploadFile& file : files) {
    total += file.bytes.size();
    request.parts.push_back(
        {std::move(file.fieldName), std::move(file.bytes), std::move(file.fileName), std::move(file.mimeType)});
  }
  if (progress) request.progress = Action<float>([progress, total](float share) { progress(share, total); });
  const auto answer = co_await QueltCreatorApi::Upload(std::move(request));
  if (!answer->error.empty()) co_return Answer::Failed(PostFailure(answer->body, answer->error));
  Trace(route, answer->body);
  co_return answer->body;
}

Task<ApiConnection::Answer> ApiConnection::SendJson(std::string method, std::string route, std::string record,
                                                    std::string token) {
  const bool posted = method == "POST";
  Trace(route, route);
  if (posted) Trace(route, record);
  const auto answer = co_await QueltCreatorApi::Ask({.method = std::move(method),
                                                     .route = route,
                                                     .json = std::move(record),
                                                     .token = std::move(token),
                                                     .accept = posted ? "text/plain" : "*/*"});
  if (answer->error.empty()) {
    Trace(route, "Received: " + answer->body);
    co_return answer->body;
  }
  std::string line = "Error While Sending: " + answer->error;
  posted ? Log::Info(line) : Log::Error(line);
  Refusal refusal(answer->body);
  co_return Answer::Failed(posted && refusal.isObject ? refusal.text.value_or("") : answer->error);
}

Task<ApiConnection::Answer> ApiConnection::PostPicture(std::string route, std::string picture) {
  Trace(route, route);
  const auto answer = co_await QueltCreatorApi::Upload(
      {.route = route,
       .parts = {{"somefield", "somedata", "", ""}, {"file", std::move(picture), "hehe.png", "image/png"}},
       .token = "",
       .accept = "*/*"});
  if (!answer->error.empty()) co_return Answer::Failed(answer->error);
  Trace(route, answer->body);
  co_return answer->body;
}

Task<ApiConnection::Login> ApiConnection::ApiPostLogin(std::string route, User record) {
  RawAnswer answer = co_await PostRaw(std::move(route), Record::Write(record), "", DefaultTimeoutSeconds);
  if (answer.error.empty()) {
    Reading<User> user = Record::Read<User>(answer.body);
    if (user) co_return Login{std::move(*user)};
    Reading<UserError> wrong = Record::Read<UserError>(answer.body);
    if (wrong) co_return Login{.error = std::move(*wrong), .refused = true};
    Unreadable(wrong.why);
    co_return Login{};
  }
  if (answer.status != 400) {
    co_return Login{.error = {.error = answer.error}, .reason = TextOf(ReadJson(answer.body).OrDefault(), "reason")};
  }
  Reading<UserError> wrong = Record::Read<UserError>(answer.body);
  if (!wrong) co_return Login{.error = {.error = "failed to get response from server"}};
  co_return Login{.error = std::move(*wrong), .refused = true};
}

Task<Reading<std::string>> ApiConnection::ApiDelete(std::string route, std::string token) {
  const auto answer = co_await QueltCreatorApi::Ask(
      {.method = "DELETE", .route = std::move(route), .token = std::move(token), .accept = "*/*"});
  if (answer->error.empty()) co_return "deleted";
  if (answer->status == 404) {
    Log::Warning("Delete of something the server does not have: " + answer->error);
  } else {
    Log::Error("Error While Sending: " + answer->error);
  }
  co_return Answer::Failed(answer->error);
}

std::string ApiConnection::Unreadable(const std::string& why) {
  Log::Warning(std::string(Name) + "Could not read the reply: " + why);
  return "Failed to parse data " + why;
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

bool ApiConnection::LoginRefused() {
  UserData* user = UserData::Instance.Get();
  return user && !refusedToken.Get().empty() && user->token == refusedToken.Get();
}

void ApiConnection::NoteRefusal(int status, std::string_view error, const std::string& token) {
  if (status != 401 || token.empty() || !LooksExpired(error) || token == refusedToken.Get()) return;
  refusedToken = token;
  Log::Warning(std::string(Name) + "The server refused the sign-in as expired.");
  (*LoginExpired)();
}
