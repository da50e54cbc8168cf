/*
 * Answers requests under the agents' address and gives the lines to the agents what they need from
 * the database. Answer splits the path: one branch goes to AnswerAgent, which finds the holder of
 * the key and passes the call to Mcp with the tools; the other goes to AnswerPerson, where a
 * person lists, makes and ends keys, looks at their activity or undoes a batch. Both report
 * trouble mostly by throwing, and Answer turns Refusals and database failures into responses.
 * Admit judges a request by its head and length alone.
 */
#include "service/agents/Agents.h"

#include "base/Log.h"
#include "base/Text.h"
#include "service/accounts/Keys.h"
#include "service/agents/AgentBatches.h"
#include "service/agents/AgentStops.h"
#include "service/agents/Mcp.h"
#include "service/net/Form.h"
#include "service/net/Links.h"
#include "service/routing/Backend.h"
#include "service/spaces/Rights.h"

namespace {

HttpResponse Refused(const Refusal& refusal) {
  HttpResponse response = Reply::Refused(refusal);
  // A 401 has to name the way to sign in, which for HTTP is this header.
  if (refusal.status == 401) response.headers.emplace_back("WWW-Authenticate", "Bearer");
  return response;
}

}  // namespace

void Agents::AddTables(Backend& backend) {
  AgentKeys::AddTables(backend.storage);
  AgentBatches::AddTables(backend.storage);
  AgentStops::AddTables(backend.storage);
  // Batches hang on keys and not on persons, so the bytes that count towards a person's storage
  // are summed over the keys that she holds.
  backend.storageUse.Count(
      "SELECT sum(bytes) FROM agentKeys JOIN agentBatches ON agentKey = agentKeys.id WHERE person = ?");
}

// Asked takes a copy of `rooms`, and `lines_` is declared before `tools_`, so the copy is made
// before the rooms are moved away. The same order lets `tools_` refer to lines that outlive it.
Agents::Agents(Backend& backend, AgentTools::Rooms rooms)
    : backend_(backend), lines_(Asked(rooms)), tools_(backend, lines_, std::move(rooms)) {}

AgentLines::Service Agents::Asked(AgentTools::Rooms rooms) {
  const auto read = [this](const auto& work) { return backend_.storage.Read(work); };
  return {.holder =
              [read, this](const std::string& key) {
                // The bare key is dressed up as a request, so that the same `asker` decides here
                // as for HTTP calls. A refusal becomes person 0.
                const HttpRequest asks{.headers = {{"authorization", "Bearer " + key}}};
                try {
                  return read([&](Database& database) { return backend_.routes.asker(database, asks).id; });
                } catch (const Refusal&) {
                  return int64_t{0};
                }
              },
          .seats = rooms.seats,
          .mayEdit =
              [read](int64_t person, int64_t scene) {
                try {
                  // The scene itself isn't needed: that SceneToEdit doesn't throw is the answer.
                  read([&](Database& database) { SceneToEdit(database, Keys::PersonOf(database, person), scene); });
                  return true;
                } catch (const Refusal&) {
                  return false;
                }
              },
          .stoppedUntil =
              [read](int64_t scene) {
                return read([&](Database& database) { return AgentStops::Until(database, scene); });
              },
          .stop =
              [this](int64_t scene, int64_t minutes) {
                try {
                  backend_.storage.Write([&](Database& database) {
                    // Zero minutes lift the stop.
                    minutes ? AgentStops::Stop(database, scene, minutes) : AgentStops::Resume(database, scene);
                  });
                } catch (const DatabaseFailure& failure) {  // then no agent can change anything either
                  Log::Error(std::string("[Agents] A stop could not be written: ") + failure.what());
                }
              },
          .hasChanged =
              [read](int64_t scene) {
                constexpr int64_t Day = 24 * 3600 * 1000;
                return read([&](Database& database) {
                  // True if the last change is less than 24 hours old, counted back from now and
                  // not from midnight.
                  return AgentBatches::LastChange(database, scene) > AgentKeys::Milliseconds() - Day;
                });
              }};
}

Server::Admission Agents::Admit(const HttpRequest& head, size_t length) {
  // The length is checked before the database is touched. Exactly LargestRequest, 2 MiB, still
  // passes.
  if (length > LargestRequest)
    return {Reply::Refused({413, "too_large", "This is more than the service takes at once."})};
  try {
    return backend_.LetIn(backend_.storage.Read([&](Database& database) {
      return AgentKeys::Holder(database, head, backend_.localAccounts).person;
    }),
                          length);
  } catch (const Refusal& refusal) {
    return {Refused(refusal)};
  }
}

HttpResponse Agents::Answer(const HttpRequest& request) {
  if (std::optional<HttpResponse> trouble = backend_.Trouble()) return *trouble;
  std::vector<std::string> path;
  // Needs a path that Owns has accepted, since Base is cut off by its length alone. Empty parts
  // are dropped, so doubled slashes and one at the end make no difference.
  for (std::string& part : Text::Split(request.path.substr(Base.size()), "/")) {
    if (!part.empty()) path.push_back(std::move(part));
  }
  try {
    if (path == std::vector<std::string>{"mcp"}) return AnswerAgent(request);
    // Requests marked as from a browser get the same 404 as unknown addresses, so the keys don't
    // show there.
    if (path.empty() || path[0] != "keys" || request.fromBrowser)
      throw Refusal{404, "not_found", "There is no such address."};
    return Reply::Text(Links::Sent(WriteJson(AnswerPerson(request, path)), Links::Own(request)));
  } catch (const Refusal& refusal) {
    return Refused(refusal);
  } catch (const DatabaseFailure& failure) {
    Log::Error("[Agents] " + request.method + " " + request.path + ": " + failure.what());
    // A full disk gets its own answer; other failures are logged in detail but told to the caller
    // in general words.
    return Reply::Refused(failure.Full() ? DiskFull() : Refusal{500, "failed", "The service could not do this."});
  }
}

HttpResponse Agents::AnswerAgent(const HttpRequest& request) {
  // Comes before the method and the key, so a foreign page learns nothing about either.
  if (!Mcp::IsFromHere(request))
    throw Refusal{403, "foreign_page", "Pages of other places may not call agents' tools."};
  if (request.method != "POST") {
    // Returned instead of thrown, because Refused in this file adds a header to a 401 only, and a
    // 405 has to carry Allow.
    HttpResponse response = Reply::Refused({405, "bad_method", "Tools are called by POST."});
    response.headers.emplace_back("Allow", "POST");
    return response;
  }
  // Looked up anew for each request, so nothing about a key is remembered here between calls.
  const AgentKey key = backend_.storage.Read(
      [&](Database& database) { return AgentKeys::Holder(database, request, backend_.localAccounts); });
  return Mcp::Answer(tools_, request, key);
}

// Outside tools don't know the certificate of a service on this machine.
std::string Agents::ToolAddress(const HttpRequest& request) const {
  const bool isHere = backend_.address.starts_with("http://127.0.0.1:");
  // The slash is added to the first address only; Links::Own has to bring its own.
  return (isHere ? backend_.address + "/" : Links::Own(request)) + "agents/mcp";
}

Json Agents::AnswerPerson(const HttpRequest& request, const std::vector<std::string>& path) {
  // `last` is compared only when there are three parts: in "keys/7/undo" it is "undo". With two
  // parts the second is an id, and it is left to the branch.
  const auto is = [&](const char* method, size_t parts, const char* last = "") {
    return request.method == method && path.size() == parts && (parts < 3 || path[2] == last);
  };
  const auto asker = [&](Database& database) { return backend_.routes.asker(database, request); };
  // Other methods leave the body null, so only the POST branches may read from it.
  const Json body = request.method == "POST" ? ReadForm(request, Links::Own(request)).json : Json();
  if (is("GET", 1)) {
    Json keys = backend_.storage.Read([&](Database& database) { return AgentKeys::List(database, asker(database)); });
    return {{"keys", std::move(keys)}, {"mcp", ToolAddress(request)}};
  }
  if (is("POST", 1)) {
    constexpr size_t LongestName = 60;
    const std::string name = Text::Trim(TextUpTo(body, "name", LongestName)), proof = TextOf(body, "refreshToken");
    // Checked after trimming, so a name of mere spaces is refused too.
    if (name.empty()) throw Refusal{400, "name_required", "The key needs a name."};
    // The proof is checked and the key made within one Write, and the proof must belong to the
    // person who asks, not just to somebody.
    const std::string key = backend_.storage.Write([&](Database& database) {
      const Person person = asker(database);
      // A lasting key needs a fresh sign-in, so that a stolen one isn't enough. That proof isn't kept.
      if (proof.empty() || Keys::Holder(database, Keys::Kind::Refresh, proof) != person.id)
        throw Refusal{403, "forbidden", "Please sign in again to make a key."};
      return AgentKeys::Make(database, person, name);
    });
    return {{"key", key}, {"mcp", ToolAddress(request)}};
  }
  if (is("DELETE", 2)) {
    // The id from the path is looked up together with the asker, as it is for the activity below.
    backend_.storage.Write(
        [&](Database& database) { AgentKeys::End(database, AgentKeys::Own(database, asker(database), path[1])); });
    return {{"deleted", true}};
  }
  if (is("GET", 3, "activity")) {
    return backend_.storage.Read([&](Database& database) -> Json {
      const AgentKey key = AgentKeys::Own(database, asker(database), path[1]);
      return {{"changes", AgentBatches::List(database, key)}, {"calls", AgentKeys::Calls(database, key)}};
    });
  }
  if (is("POST", 3, "undo")) return tools_.Undo(request, path[1], TextOf(body, "batch"));
  throw Refusal{404, "not_found", "There is no such address."};
}
