#include "agent/AgentClient.h"

#include <stdexcept>
#include <thread>

#include "base/Text.h"
#include "base/data/Files.h"
#include "rooms/web/WebRequest.h"

namespace {
// The account with which every local service begins.
constexpr const char *Name = "mila", *Password = "hello mila";
}  // namespace

AgentClient::AgentClient(const std::filesystem::path& service, std::string key)
    : address_(Text::Trim(Files::Read(service / "address").value_or(""))), key_(std::move(key)) {
  if (address_.empty()) throw std::runtime_error("Quelt has no service on this machine yet: start ./run first.");
  web_.Trust(address_, service / "certificate.pem");
  tools_ = address_ + "/agents/mcp";
  if (key_.empty()) MakeKey();
  Call("initialize", {{"protocolVersion", "2025-06-18"},
                      {"capabilities", Json::object()},
                      {"clientInfo", {{"name", "terminal"}, {"version", "1"}}}});
}

AgentClient::~AgentClient() {
  if (id_.empty()) return;
  try {
    Send("DELETE", address_ + "/agents/keys/" + id_, {}, signIn_);
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "The key stays: %s\n", failure.what());
  }
}

void AgentClient::MakeKey() {
  const Json account =
      Send("POST", address_ + "/API/v1/users/connect", {{"Username", Name}, {"Password", Password}}, "");
  signIn_ = TextOf(account, "token");
  const std::string keys = address_ + "/agents/keys";
  const Json made =
      Send("POST", keys, {{"name", "Terminal"}, {"refreshToken", TextOf(account, "refreshToken")}}, signIn_);
  key_ = TextOf(made, "key");
  if (key_.empty()) throw std::runtime_error("The service makes no key for " + std::string(Name) + ".");
  id_ = TextOf(Send("GET", keys, {}, signIn_)["keys"][0], "id");  // the newest
  tools_ = TextOf(made, "mcp");
}

Json AgentClient::Send(const std::string& method, const std::string& url, const Json& body, const std::string& key) {
  auto request = Make<WebRequest>(method, url);
  if (!body.is_null()) request->SetJson(WriteJson(body));
  if (!key.empty()) request->headers = {{"Authorization", "Bearer " + key}};
  request->timeout = 60;
  const Task<> done = request->Send(web_);
  while (!done.Done()) {
    web_.Pump();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  const Json answer = ReadJson(request->body).OrDefault();
  if (request->error.empty()) return answer;
  const std::string why = TextOf(answer, "error");
  throw std::runtime_error(why.empty() ? "The service does not answer: " + request->error : why);
}

Json AgentClient::Call(const std::string& method, const Json& with) {
  const Json answer =
      Send("POST", tools_, {{"jsonrpc", "2.0"}, {"id", ++calls_}, {"method", method}, {"params", with}}, key_);
  if (answer.contains("error")) throw std::runtime_error(TextOf(answer["error"], "message"));
  return PartOf(answer, "result");
}

Json AgentClient::Tools() { return PartOf(Call("tools/list", Json::object()), "tools"); }

Json AgentClient::Use(const std::string& tool, const Json& arguments) {
  const Json result = Call("tools/call", {{"name", tool}, {"arguments", arguments}});
  const Json& content = PartOf(result, "content");
  const Json outcome = content.empty() ? Json() : ReadJson(TextOf(content[0], "text")).OrDefault();
  if (FlagOf(result, "isError")) throw std::runtime_error(TextOf(outcome, "error"));
  const std::string waiting = TextOf(outcome, "waiting");
  return waiting.empty() ? outcome : Use("answer", {{"number", waiting}});
}
