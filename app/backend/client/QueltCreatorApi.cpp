#include "app/backend/client/QueltCreatorApi.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/session/UserData.h"
#include "base/Log.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "engine/scene/Waits.h"
#include "rooms/web/WebRequest.h"

namespace Quelt::Creator {

namespace {

constexpr size_t LargeAnswer = 32 << 10;  // bytes: reading it would be felt in a frame
constexpr int Attempts = 3;

}  // namespace

bool QueltCreatorApi::Reply::Lost() const {
  if (ok) return false;
  // A page of HTML comes from something that stands between, unless it says that there is no such route.
  return status == 0 || status >= 500 || status == 401 || status == 408 || status == 429 ||
         (body.is_null() && status != 404);
}

std::string QueltCreatorApi::Base() {
  ApiConnection* api = ApiConnection::Instance.Get();
  std::string domain = api ? api->Domain : std::string();
  while (domain.ends_with('/')) domain.pop_back();
  return domain + "/API/v1/";
}

std::string QueltCreatorApi::Token() { return UserData::Instance ? UserData::Instance->token : std::string(); }

Task<QueltCreatorApi::Answer> QueltCreatorApi::Ask(std::string route, std::optional<std::string> json,
                                                   std::string key) {
  auto answer = std::make_shared<Raw>();
  ApiConnection* api = ApiConnection::Instance.Get();
  answer->error = "There is no backend";
  if (!api) co_return answer;
  route.erase(0, route.find_first_not_of('/'));
  auto request = Make<WebRequest>(json ? "POST" : "GET", Base() + route);
  const std::string token = Token();
  if (!token.empty()) request->headers.emplace_back("Authorization", "Bearer " + token);
  if (!key.empty()) request->headers.emplace_back("Idempotency-Key", std::move(key));
  if (json) request->SetForm({{"json", *std::move(json)}});
  co_await api->SendWithTimeout(request, Seconds);
  if (!request->error.empty())
    ApiConnection::NoteRefusal(request->status, request->body.empty() ? request->error : request->body, token);
  *answer = {.url = request->url,
             .body = std::move(request->body),
             .error = request->error,
             .status = request->status,
             .connected = request->result != WebRequest::Result::ConnectionError,
             .succeeded = request->result == WebRequest::Result::Success};
  co_return answer;
}

Task<QueltCreatorApi::Reply> QueltCreatorApi::Send(std::string route, std::optional<std::string> json,
                                                   std::string key) {
  const Answer answer = co_await Ask(std::move(route), std::move(json), std::move(key));
  if (answer->body.size() < LargeAnswer) co_return Read(*answer);
  co_return co_await Workers::Run([answer] { return Read(*answer); });
}

Task<QueltCreatorApi::Reply> QueltCreatorApi::Insist(std::string route, std::optional<std::string> json,
                                                     std::string key) {
  for (int attempt = 1;; ++attempt) {
    Reply reply = co_await Send(route, json, key);
    if (!reply.Lost() || reply.status == 401 || attempt == Attempts) co_return reply;
    co_await RealSeconds(0.4f * static_cast<float>(attempt));
  }
}

QueltCreatorApi::Reply QueltCreatorApi::Read(const Raw& answer) {
  Reply reply{.status = answer.status};
  const size_t begin = answer.body.find_first_not_of(" \t\r\n");
  Reading<Json> tree = begin != std::string::npos && answer.body[begin] == '{' ? ReadJson(answer.body)
                                                                               : Reading<Json>::Failed("no object");
  if (!tree || !tree->is_object()) {
    reply.reason = answer.connected ? "not_ready" : "offline";
    reply.error = answer.error;
    return reply;
  }
  reply.body = *std::move(tree);
  const Json &success = PartOf(reply.body, "success"), &error = PartOf(reply.body, "error");
  if (success.is_null() && error == true) {
    Log::Warning("[QueltCreatorApi] The server failed on " + answer.url + ": " + TextOf(reply.body, "details"));
  } else {
    reply.ok = success.is_null() ? answer.succeeded : AsFlag(success).value_or(false);
  }
  if (auto data = reply.body.find("data"); data != reply.body.end()) reply.data = std::move(*data);
  reply.reason = TextOf(reply.body, "reason");
  reply.error = error.is_string() ? error.get<std::string>() : TextOf(reply.body, "message");
  if (!reply.ok && reply.reason.empty()) reply.reason = answer.status == 404 ? "not_ready" : "failed";
  return reply;
}

}  // namespace Quelt::Creator
