/*
 * Builds requests to the backend, sends them and turns what comes back into something callers can
 * judge. Send and Insist reach the Ask that takes an ApiRequest through the one that takes a route
 * and a text; Upload goes there directly. That Ask yields a Raw, which Read turns into a Reply,
 * while As makes a record of it and takes its failure text from WhyNot or Unreadable. The token
 * and the visit are noted before the wait, since somebody else may be signed in when it ends.
 */
#include "app/backend/client/QueltCreatorApi.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/UploadNumbers.h"
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/UserData.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr size_t LargeAnswer = 32 << 10;  // bytes: reading it would be felt in a frame
constexpr int Attempts = 3;
constexpr size_t MostLogged = 1500;  // of an answer

// Answers to these routes hold passwords and keys, so they aren't logged.
bool CarriesSecrets(std::string_view route) {
  // Beginnings are compared with the route in lower case and without its leading slash, which Ask
  // has removed by then. An entry with a capital or a leading slash would match nothing.
  constexpr std::string_view Begin[] = {"users/",      "tps/checkpassword", "tps/add",
                                        "tps/edit",    "scenes/unlock",     "scenes/add",
                                        "scenes/edit", "avatars/sessions",  "photon/"};
  const std::string lower = Text::Lower(route);
  return std::ranges::any_of(Begin, [&](std::string_view begin) { return lower.starts_with(begin); });
}

}  // namespace

// A refusal with a JSON object, such as 400 or 403, is a real answer and not lost. The same 403
// with a page of HTML leaves the body null and counts as lost.
bool QueltCreatorApi::Reply::Lost() const {
  if (ok) return false;
  // A page of HTML comes from something that stands between, unless it says that there is no such route.
  return status == 0 || status >= 500 || status == 401 || status == 408 || status == 429 ||
         (body.is_null() && status != 404);
}

std::string QueltCreatorApi::Base() {
  ApiConnection* api = ApiConnection::Instance.Get();
  return api ? Text::Trim(api->Domain, "/") + api->api + "/" : "/API/v1/";
}

std::string QueltCreatorApi::Token() { return UserData::Instance ? UserData::Instance->token : std::string(); }

Task<QueltCreatorApi::Answer> QueltCreatorApi::Ask(std::string route, std::optional<std::string> json, std::string key,
                                                   int seconds) {
  // Zero or less falls back to the usual 20 seconds, so this form can't reach the branch without a
  // time limit.
  ApiRequest request{.route = std::move(route), .key = std::move(key), .seconds = seconds > 0 ? seconds : Seconds};
  if (json) {
    request.method = "POST";
    // The file name is empty, so Fill sends this as an ordinary form field called "json", not as a
    // request body of JSON.
    request.parts = {{"json", *std::move(json), "", ""}};
  }
  return Ask(std::move(request));
}

namespace {

void Fill(WebRequest& request, ApiRequest& asked) {
  const bool hasFiles = std::ranges::any_of(asked.parts, [](const auto& part) { return !part.fileName.empty(); });
  if (hasFiles) return request.SetParts(std::move(asked.parts));
  if (!asked.json.empty()) return request.SetJson(std::move(asked.json));
  if (asked.parts.empty()) return;
  WebRequest::Fields fields;
  for (WebRequest::Part& part : asked.parts) fields.emplace_back(std::move(part.name), std::move(part.data));
  request.SetForm(fields);
}

}  // namespace

Task<QueltCreatorApi::Answer> QueltCreatorApi::Ask(ApiRequest asked) {
  auto answer = std::make_shared<Raw>();
  ApiConnection* api = ApiConnection::Instance.Get();
  // Stands for the case without a connection: status 0 and connected false make Read say
  // "offline". Otherwise the whole Raw is replaced after the wait.
  answer->error = "There is no backend";
  if (!api) co_return answer;
  // Base() ends with a slash, so one at the front would be doubled. CarriesSecrets also relies on
  // this.
  asked.route.erase(0, asked.route.find_first_not_of('/'));
  // A token given as an empty text is kept as such, and the request goes out without
  // Authorization. The value is held across the wait, so that a refusal is noted against the token
  // that was really sent.
  const std::string token = asked.token.value_or(Token());
  auto request = Make<WebRequest>(asked.method, (asked.base.empty() ? Base() : asked.base + "/") + asked.route);
  request->headers = {{"Accept", asked.accept}, {"Accept-Language", UI::QueltLoc::Language()}};  // of letters, too
  if (!token.empty()) request->headers.emplace_back("Authorization", "Bearer " + token);
  if (!asked.key.empty()) request->headers.emplace_back("Idempotency-Key", asked.key);
  Fill(*request, asked);
  if (asked.seconds > 0) {
    co_await api->SendWithTimeout(request, asked.seconds);
  } else {
    // Without a time limit the request is watched instead: the callback reports progress and
    // aborts on a cancel or when the visit is no longer the one in which it began.
    const int visit = PersonMemory::Visit();
    co_await ApiConnection::SendWatched(request,
                                        [it = request.Get(), progress = asked.progress, cancel = asked.cancel, visit] {
                                          progress(it->UploadFraction());
                                          if (cancel.Requested() || visit != PersonMemory::Visit()) it->Abort();
                                        });
  }
  // A request with a base of its own went elsewhere, so its failure isn't noted here. This has to
  // come before the answer is filled, which moves the body out of the request.
  if (!request->error.empty() && asked.base.empty())
    ApiConnection::NoteRefusal(request->status, request->body.empty() ? request->error : request->body, token);
  *answer = {.method = request->method,
             .route = std::move(asked.route),
             .url = request->url,
             .body = std::move(request->body),
             .error = request->error,
             .status = request->status,
             .connected = request->result != WebRequest::Result::ConnectionError,
             .succeeded = request->result == WebRequest::Result::Success};
  if (api->debugMode && !CarriesSecrets(answer->route)) api->DebugMessage(answer->url + "\n" + answer->body);
  co_return answer;
}

Task<QueltCreatorApi::Answer> QueltCreatorApi::Upload(ApiRequest request) {
  // The number is looked up before the request is changed and moved away. It travels as the
  // Idempotency-Key, by which a repeated upload is recognized.
  const std::string who = PersonMemory::Who(), number = UploadNumbers::For(who, request);
  const int visit = PersonMemory::Visit();
  request.method = "POST";
  // Zero selects the watched branch of Ask, so a large upload isn't cut off after 20 seconds.
  request.seconds = 0;
  request.key = number;
  const Answer answer = co_await Ask(std::move(request));
  // Nothing less settles it: a refusal now says nothing about an earlier try whose answer was lost. Whoever has signed
  // out hears of no answer either, and what they left to be sent is sent once more.
  if (Read(*answer).ok && visit == PersonMemory::Visit()) UploadNumbers::Answered(who, number);
  co_return answer;
}

Task<QueltCreatorApi::Reply> QueltCreatorApi::Send(std::string route, std::optional<std::string> json,
                                                   std::string key) {
  const Answer answer = co_await Ask(std::move(route), std::move(json), std::move(key));
  if (answer->body.size() < LargeAnswer) co_return Read(*answer);
  // From 32768 bytes on, the tree is built on a worker. The lambda shares ownership of the answer,
  // which keeps the text alive meanwhile.
  co_return co_await Workers::Run([answer] { return Read(*answer); });
}

Task<QueltCreatorApi::Reply> QueltCreatorApi::Insist(std::string route, std::optional<std::string> json,
                                                     std::string key) {
  // Waits 0.4 seconds after the first loss and 0.8 after the second; the third reply is returned
  // whatever it is. A 401 counts as lost but is returned at once. The arguments are copied each
  // round because the next one needs them, and the key stays the same.
  for (int attempt = 1;; ++attempt) {
    Reply reply = co_await Send(route, json, key);
    if (!reply.Lost() || reply.status == 401 || attempt == Attempts) co_return reply;
    co_await RealSeconds(0.4f * static_cast<float>(attempt));
  }
}

// Returns one text for the caller and logs another. For a GET, {"error":"Full"} gives "Full", an
// error that is no string gives "Failed to get result", and an object without an error gives an
// empty text. Other methods give the whole body unless the error is a string.
std::string QueltCreatorApi::WhyNot(const Raw& answer) {
  const bool asked = answer.method == "GET";
  std::string why = answer.error, said = why;
  if (const Reading<Json> tree = ReadJson(answer.body); tree && tree->is_object()) {
    const Json& error = PartOf(*tree, "error");
    why = !asked ? answer.body : error.is_null() ? "" : "Failed to get result";
    if (error.is_string()) why = error.get<std::string>();
    said = error.is_null() ? "<no error field>" : why;
  }
  std::string line = "[API_CONNECTION] " + answer.method + " " + answer.url + " failed: HTTP " +
                     std::to_string(answer.status) + " — " + said;
  if (!CarriesSecrets(answer.route)) line += " | body: " + Text::Cut(answer.body, MostLogged);
  asked ? Log::Error(line) : Log::Info(line);
  return why;
}

std::string QueltCreatorApi::Unreadable(const std::string& why) {
  Log::Warning("[API_CONNECTION] Could not read the reply: " + why);
  return "Failed to parse data " + why;
}

QueltCreatorApi::Reply QueltCreatorApi::Read(const Raw& answer) {
  Reply reply{.status = answer.status};
  const size_t begin = answer.body.find_first_not_of(" \t\r\n");
  // Looks at the first character that isn't blank, so empty answers and HTML pages are turned away
  // without parsing.
  Reading<Json> tree = begin != std::string::npos && answer.body[begin] == '{' ? ReadJson(answer.body)
                                                                               : Reading<Json>::Failed("no object");
  if (!tree || !tree->is_object()) {
    reply.reason = answer.connected ? "not_ready" : "offline";
    reply.error = answer.error;
    return reply;
  }
  reply.body = *std::move(tree);
  const Json &success = PartOf(reply.body, "success"), &error = PartOf(reply.body, "error");
  // The backend's "success" outranks the HTTP status. Without it, an error of true means failure
  // even with status 200, and otherwise the status decides. A success that can't be read as a flag
  // counts as false.
  if (success.is_null() && error == true) {
    Log::Warning("[QueltCreatorApi] The server failed on " + answer.url + ": " + TextOf(reply.body, "details"));
  } else {
    reply.ok = success.is_null() ? answer.succeeded : AsFlag(success).value_or(false);
  }
  // The data is moved, not copied: afterwards it is to be read from reply.data, no longer from
  // reply.body. No key is erased, so the reference to error stays valid below.
  if (auto data = reply.body.find("data"); data != reply.body.end()) reply.data = std::move(*data);
  reply.reason = TextOf(reply.body, "reason");
  reply.error = error.is_string() ? error.get<std::string>() : TextOf(reply.body, "message");
  if (!reply.ok && reply.reason.empty()) reply.reason = answer.status == 404 ? "not_ready" : "failed";
  return reply;
}

}  // namespace Quelt::Creator
