/*
 * Runs the agent service inside the test, on one side called directly through Agents::Answer, on
 * the other reached by scripted programs over a real local port. A call that has to wait for a
 * program only ends while Until pumps the channels, so Send pumps them itself and a test can
 * simply read the outcome. Who sits where and which page is being edited are plain members, which
 * the service reads through two callbacks. Open has to come before Come or any request, and Shut
 * before the next Open.
 */
#pragma once
#include <thread>

#include "rooms/web/WebChannel.h"
#include "service/agents/Agents.h"
#include "tests/service/Visitor.h"
#include "tests/support/Patience.h"

// A program with its line to the service, as it says who it is and in which room.
struct Program final : Object {
  Program(Web& web, int port, const Visitor& person, std::string name, int place)
      : channel(Make<WebChannel>(web)), room(std::move(name)), actor(place) {
    // Each message is recorded before anything reacts to it, and the test's own hook comes last,
    // so that it already finds the message in heard.
    channel->Message.Listen(this, [this](const std::string& text) {
      heard.push_back(Json::parse(text));
      if (TextOf(heard.back(), "type") == "connected")
        Say({{"type", "hello"}, {"room", room}, {"actor", actor}, {"scene", "1"}, {"master", false}});
      if (TextOf(heard.back(), "type") == "ops" && acknowledges) Acknowledge(heard.back());
      then(heard.back());
    });
    // The token is copied, as the channel may open long after the constructor's person is out of
    // reach. Both listeners are in place before Open, so no event is missed.
    channel->Opened.Listen(this, [this, token = person.token] { Say({{"type", "auth"}, {"token", token}}); });
    channel->Open("ws://127.0.0.1:" + std::to_string(port) + AgentLines::Path);
  }
  void Say(const Json& message) { channel->Send(WriteJson(message)); }
  // The seq is repeated from the message it answers. The empty results name no change that failed.
  void Acknowledge(const Json& ops) { Say({{"type", "ack"}, {"seq", ops["seq"]}, {"results", Json::array()}}); }
  std::vector<Json> All(std::string_view type) const {
    std::vector<Json> found;
    std::ranges::copy_if(heard, std::back_inserter(found),
                         [&](const Json& one) { return TextOf(one, "type") == type; });
    return found;
  }
  std::vector<std::string> Ops() const {  // the kinds of all changes, in their order
    std::vector<std::string> kinds;
    // One message can carry several changes, and they are flattened here: a message of three
    // spawns and one of an update give four kinds.
    for (const Json& message : All("ops")) {
      for (const Json& op : message["ops"]) kinds.push_back(TextOf(op, "op"));
    }
    return kinds;
  }
  Own<WebChannel> channel;
  const std::string room;
  const int actor;
  bool acknowledges = true;
  // Runs after the built-in replies. The default does nothing, so the call above never meets an
  // empty function.
  std::function<void(const Json& message)> then = [](const Json&) {};
  std::vector<Json> heard;
};

// Ada has made a scene and a key for her agent. Bob, a learner, is in the same room.
struct AgentHouse : AdaAndBob {
  AgentHouse() {
    const std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
    // Room and actor numbers match those the tests give to Come. All is filled in before Open,
    // when no service reads it yet.
    seats = {{ada.id, {"quay", 1, ToNumber(scene)}}, {bob.id, {"quay", 2, ToNumber(scene)}}};
    Open();
    key = KeyOf(ada, "ada");
  }
  ~AgentHouse() override { Shut(); }
  void Open() {
    agents = std::make_unique<Agents>(
        backend, AgentTools::Rooms{[this](int64_t person) {
                                     // The seats are copied out under the lock, so the service
                                     // keeps no iterator into a map that a test may change.
                                     std::lock_guard hold(seatsLock);
                                     std::vector<RoomSeat> found;
                                     for (auto [seat, end] = seats.equal_range(person); seat != end; ++seat)
                                       found.push_back(seat->second);
                                     return found;
                                   },
                                   [this](int64_t, const std::string& page) { return page == edited; }});
    server = std::make_unique<Server>([this](const HttpRequest& request) { return agents->Answer(request); });
    agents->Serve(*server);
    EXPECT_EQ(server->Open({.folder = place.folder, .plain = true}), "");
  }
  // The server's handler calls agents, so agents goes last. Since the destructor comes here again
  // and needs agents, a test that calls Shut must call Open afterwards.
  void Shut() {
    programs.clear();
    agents->Close();
    server.reset();
    agents.reset();
  }

  Json Person(const Visitor& who, const std::string& method, const std::string& path, const Json& body = {}) {
    return Send(who.token, method, "/agents/keys" + path, body);
  }
  // A token alone makes no key, so this signs in anew for the refresh token that has to go with
  // it.
  std::string KeyOf(const Visitor& who, const std::string& name) {
    const Json signedIn = who.Post("/users/connect", {{"Username", name}, {"Password", "secret of " + name}});
    return TextOf(Person(who, "POST", "", {{"name", "Helper"}, {"refreshToken", TextOf(signedIn, "refreshToken")}}),
                  "key");
  }
  // A tool's outcome. Programs go on meanwhile.
  Json Use(const std::string& with, const std::string& tool, const Json& arguments = Json::object()) {
    const Json answer = Send(with, "POST", "/agents/mcp",
                             {{"jsonrpc", "2.0"},
                              {"id", 1},
                              {"method", "tools/call"},
                              {"params", {{"name", tool}, {"arguments", arguments}}}});
    // An answer without a result is handed on whole, for tests that look for an error or at
    // status. Otherwise the outcome is JSON within a text, hence the second parse.
    if (!answer.contains("result")) return answer;
    return Json::parse(TextOf(answer["result"]["content"][0], "text"));
  }
  // Nobody waits for the outcome.
  void Start(const std::string& tool, const Json& arguments) {
    const Json call{{"id", 1}, {"method", "tools/call"}, {"params", {{"name", tool}, {"arguments", arguments}}}};
    // The response is dropped and nothing is pumped: status stays as it was, and programs notice
    // the call at the next Until.
    agents->Answer({.method = "POST",
                    .path = "/agents/mcp",
                    .headers = {{"authorization", "Bearer " + key}},
                    .body = WriteJson(call)});
  }
  Json Send(const std::string& token, const std::string& method, const std::string& path, const Json& body,
            const std::string& origin = "") {
    HttpRequest request{.method = method, .path = path};
    request.headers = {{"host", "localhost:8443"}, {"content-type", "application/json"}};
    if (!token.empty()) request.headers["authorization"] = "Bearer " + token;
    if (!origin.empty()) request.headers["origin"] = origin;
    if (!body.is_null()) request.body = WriteJson(body);
    HttpResponse response = agents->Answer(request);
    if (response.later) {
      // Shared with the callback, so that an answer after the wait has been given up still has a
      // place to go. The response is stored before the flag is set, and so is whole once the flag
      // is seen.
      auto given = std::make_shared<std::pair<std::atomic<bool>, HttpResponse>>();
      response.later->Then([given](HttpResponse whole) {
        given->second = std::move(whole);
        given->first = true;
      });
      EXPECT_TRUE(Until([&] { return given->first.load(); }));
      response = given->second;
    }
    status = response.status;
    return ReadJson(response.body).OrDefault();
  }
  Program& Come(const Visitor& person, int actor) {
    // The reference is to the program itself, not to its place in the vector, and so outlasts a
    // later Come.
    Program& program = *programs.emplace_back(Make<Program>(web, server->port(), person, "quay", actor));
    EXPECT_TRUE(Until([&] { return !program.All("hello").empty(); }));
    return program;
  }
  // The condition is tried again after every round of pumping, so it must bear being called many
  // times.
  bool Until(const std::function<bool()>& holds) {
    for (Patience patience(30); patience.Lasts();) {
      for (auto& program : programs) program->channel->Pump();
      if (holds()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
    return false;
  }
  // As the scene's page shows them, by their texts.
  std::map<std::string, Json> Texts() const {
    // Things with the same text would fall into one entry, so tests give each its own.
    std::map<std::string, Json> found;
    const Json details = ada.Post("/scenes/detailsScene/" + scene, {{"limit", 1000}});
    for (const Json& text : details["data"]["Textes"]) found[TextOf(text, "Text")] = text;
    return found;
  }

  std::string scene, key, edited;
  std::mutex seatsLock;
  std::multimap<int64_t, RoomSeat> seats;
  std::unique_ptr<Agents> agents;
  std::unique_ptr<Server> server;
  Web web;
  std::vector<Own<Program>> programs;
  int status = 0;
};
