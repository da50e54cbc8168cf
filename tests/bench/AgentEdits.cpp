/*
 * Measures how long an agent's edits and their undoing take to reach everyone in a shared room.
 * The agent speaks to the service over HTTP, the visitor's own program carries out the changes,
 * and the guests show when these have arrived. Everything moves by pumping, so each wait goes
 * through Until, which keeps all sides going. A step that fails or times out returns 1e9, which
 * can't pass for a good time.
 */
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/data/Json.h"
#include "rooms/web/WebRequest.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

namespace {

// Mila in her scene with nineteen others, and an agent that works for her.
class AgentClassroom {
 public:
  static constexpr int Others = 19;

  // The order matters: the web client must trust the service's certificate before MakeKey sends
  // its first request, and Use needs the key.
  bool Open() {
    if (!mila.EnterStudio()) return false;
    guests.web.Trust(Visitor::Service().address(), Visitor::Service().Certificate());
    MakeKey();
    // Until her program has said where it is.
    return Until([&] { return !Use("players", Json::object()).contains("error"); });
  }
  // Signs in and trades the account's tokens for an agent key. Each call replaces both stored
  // tokens, so whatever Use sends afterwards counts as the work of a new agent.
  void MakeKey() {
    const Json account = Send("POST", "/API/v1/users/connect", {{"Username", "mila"}, {"Password", "hello mila"}});
    signIn_ = TextOf(account, "token");
    const Json wanted{{"name", "Bench"}, {"refreshToken", TextOf(account, "refreshToken")}};
    key_ = TextOf(Send("POST", "/agents/keys", wanted, signIn_), "key");
  }
  bool LetOthersIn() {
    ServiceProcess& service = Visitor::Service();
    for (int i = 0; i < Others; ++i) {
      Guest& guest = guests.Add("watcher " + std::to_string(i));
      guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "watcher" + std::to_string(i)));
      // A guest can ask for the room only once its connection is ready.
      if (!guests.Until([&] { return guest.client->ready(); })) return false;
      guest.client->JoinByName(Multiplayer::Client().room()->name);
    }
    return guests.Until([&] { return std::ranges::all_of(guests, [](const auto& guest) { return guest->In(); }); });
  }
  // Pumps the guests and the web client before each check, within the visitor's own wait; without
  // that, the answers being waited for would never be handled. Returns false if the condition
  // doesn't come true in time.
  bool Until(const std::function<bool()>& holds) {
    return mila.Until(
        [&] {
          for (const Own<Guest>& guest : guests) guest->Pump();
          guests.web.Pump();
          return holds();
        },
        30);
  }
  Json Use(const std::string& tool, const Json& arguments) {
    const Json answer = Send("POST", "/agents/mcp",
                             {{"jsonrpc", "2.0"},
                              {"id", 1},
                              {"method", "tools/call"},
                              {"params", {{"name", tool}, {"arguments", arguments}}}},
                             key_);
    // The tool's outcome is JSON held as text inside the JSON answer, so it is read a second time.
    // If it carries a waiting number, the work isn't finished, and the method asks again with that
    // number until a real outcome comes.
    const Json outcome = ReadJson(TextOf(PartOf(PartOf(answer, "result"), "content")[0], "text")).OrDefault();
    const std::string number = TextOf(outcome, "waiting");
    return number.empty() ? outcome : Use("answer", {{"number", number}});
  }
  // Takes the last batch back.
  void Undo() {
    // Both lookups take the first entry of a list, so they rely on the newest key and the newest
    // batch coming first.
    const std::string key = "/agents/keys/" + TextOf(Send("GET", "/agents/keys", {}, signIn_)["keys"][0], "id");
    const Json batch = Send("GET", key + "/activity", {}, signIn_)["changes"][0]["id"];
    Send("POST", key + "/undo", {{"batch", batch}}, signIn_);
  }
  // Whoever hears the echo of hers has heard all that her program has told the room before.
  bool AllHaveHeard() {
    // Counts are cleared before the echo is sent, so one from an earlier round can't end this
    // wait.
    for (const Own<Guest>& guest : guests) guest->echoes = 0;
    Guest::SayEcho(Multiplayer::Client());
    return Until([&] { return std::ranges::all_of(guests, [](const auto& guest) { return guest->echoes > 0; }); });
  }

  Visitor mila;
  Guests guests;

 private:
  Json Send(const std::string& method, const std::string& path, const Json& body, const std::string& key = {}) {
    auto request = Make<WebRequest>(method, Visitor::Service().address() + path);
    if (!body.is_null()) request->SetJson(WriteJson(body));
    if (!key.empty()) request->headers = {{"Authorization", "Bearer " + key}};
    const Task<> done = request->Send(guests.web);
    // Keeps pumping while it waits, since the request can't finish otherwise.
    Until([&] { return done.Done(); });
    return ReadJson(request->body).OrDefault();
  }
  std::string signIn_, key_;
};

}  // namespace

// From the agent's call until all 20 have heard of it, and the agent its outcome: 99 of 100 within so long.
MEASURE("agents.edit", "ms") {
  AgentClassroom room;
  if (!room.Open() || !room.LetOthersIn()) return 1e9;
  // Starts at "0" and the loop counts from 1, so each update really changes the text.
  const Json placed = room.Use("spawn", {{"things", {{{"text", "0"}, {"pos", {0, 2, 0}}}}}});
  const std::string id = placed["done"][0];
  std::vector<double> took;
  for (int i = 1; i <= 100; ++i) {
    const double began = NetLoop::Now();
    room.Use("update", {{"things", {{{"id", id}, {"text", std::to_string(i)}}}}});
    if (!room.AllHaveHeard()) return 1e9;
    took.push_back(NetLoop::Now() - began);
  }
  std::ranges::sort(took);
  // Now counts in seconds, hence the factor 1000.
  return took[took.size() * 99 / 100] * 1000;
}

// 500 things of which an agent has changed the words.
MEASURE("agents.undo", "s") {
  // Ten calls of 50 things make the 500.
  constexpr size_t Calls = 10, Things = 50;
  AgentClassroom room;
  if (!room.Open()) return 1e9;
  // Counts matching texts in the visitor's own program, which shows that a change has been carried
  // out there and not merely accepted by the service.
  const auto with = [](const char* words) {
    return static_cast<size_t>(std::ranges::count_if(*RuntimeMadeObject::All, [&](const RuntimeMadeObject* element) {
      const auto* text = dynamic_cast<const TPTexte*>(element->objectData.get());
      return text && text->Text == words;
    }));
  };
  std::vector<Json> changes;
  for (size_t call = 0; call < Calls; ++call) {
    Json things = Json::array(), changed = Json::array();
    // Whole-number division lays the things out on a grid: thing 49 of call 9 lands at x 9 and y
    // 4.
    for (size_t i = 0; i < Things; ++i) things.push_back({{"text", "Before"}, {"pos", {i / 5, call / 2, 3}}});
    const Json placed = room.Use("spawn", {{"things", things}});
    // The ids exist only once the things are placed, so the updates are prepared here and sent
    // later, outside the measured time.
    for (const Json& id : PartOf(placed, "done")) changed.push_back({{"id", id}, {"text", "After"}});
    changes.push_back({{"things", changed}});
  }
  if (!room.Until([&] { return with("Before") == Calls * Things; }) || !room.LetOthersIn()) return 1e9;
  room.MakeKey();  // what another agent does is taken back by itself
  for (const Json& change : changes) room.Use("update", change);
  // All 500 must have changed before the clock starts, or undoing would overlap with edits still
  // on their way.
  if (!room.Until([&] { return with("After") == Calls * Things; })) return 1e9;
  const double began = NetLoop::Now();
  room.Undo();
  // The guests are asked only after the visitor's program has all 500 old texts back, so the echo
  // follows the undone changes.
  const bool isBack = room.Until([&] { return with("Before") == Calls * Things; }) && room.AllHaveHeard();
  return isBack ? NetLoop::Now() - began : 1e9;
}
