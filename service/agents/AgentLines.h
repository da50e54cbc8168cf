#pragma once
#include <deque>
#include <unordered_map>

#include "base/data/Json.h"
#include "service/net/Server.h"
#include "service/push/DeviceLine.h"
#include "service/routing/WhatIsHere.h"

// The lines to the programs of people who are in a scene. In each room one program, whose person may edit, brings in
// what agents have changed; everybody's programs show that an agent is at work. Questions go to the program of the
// person for whom the agent works.
//
// A program says `auth` and then `hello` with its room. Which scene that is, and whether it is there at all, the rooms
// know. Changes go out as `{"type":"ops","seq":1,"ops":[...]}`, the next ones once an `ack` has come; questions as
// `{"type":"ask","id":"1","what":"players"}`, and come back as an `answer` with that id.
class AgentLines final {
 public:
  static constexpr const char* Path = "/agents/link";
  // A play-through brings a picture of each step.
  static constexpr size_t LargestMessage = 16 << 20, LargestOfStrangers = 8 << 10, LargestOps = 200 << 10, MostOps = 50,
                          MostOfOne = 8, MostUnsent = 16 << 20;
  static constexpr double AskAgain = 60, AckWithin = 60, ShowsWork = 10;  // seconds

  // Questions to the rest of the service, asked on its own thread.
  struct Service {
    DeviceLine::Holder holder;
    std::function<std::vector<RoomSeat>(int64_t person)> seats;  // where somebody is
    std::function<bool(int64_t person, int64_t scene)> mayEdit;  // at this moment
    std::function<int64_t(int64_t scene)> stoppedUntil;          // 0: agents may work
    std::function<void(int64_t scene, int64_t minutes)> stop;    // 0: they may go on
    std::function<bool(int64_t scene)> hasChanged;               // by an agent, not long ago
  };
  using Done = std::function<void(Json)>;

  explicit AgentLines(Service service) : service_(std::move(service)) {}
  ~AgentLines() { Close(); }
  void Serve(Server& server);
  void Close();

  // From any thread. `done` is called on its own thread, with what programs refused.
  enum class By { Agent, Person };  // an agent's changes wait while people have stopped agents
  void Send(int64_t scene, Json ops, By by, Done done);
  // `done` gets what the program answers, or {"error": ...}. Without a scene it is what concerns the person alone,
  // wherever she is.
  void Ask(int64_t person, int64_t scene, Json question, Done done);
  void ShowWork(int64_t scene, const std::string& agent);  // for some seconds
  void Later(double seconds, std::function<void()> work);  // on its own thread
  void Do(std::function<void()> work) { loop_.Do(std::move(work)); }

 private:
  struct Line;
  struct Delivery;
  struct Message {
    Json ops;
    By by;
    std::shared_ptr<Delivery> delivery;
  };
  struct Room {
    int64_t scene = 0;
    std::vector<Line*> lines;
    Line* carrier = nullptr;  // who brings changes in
    std::deque<Message> waiting;
    int64_t sent = 0;  // the first of those that wait is on its way, under this number
    double sentAt = 0;
    bool isBehind = false;  // something was saved that didn't get there
  };
  struct Question {
    Line* line;
    Done done;
    bool isOfRoom;  // it ends when the person leaves that
  };
  struct Work {
    std::string agent;
    double until;
  };

  void Begin(std::shared_ptr<Line> line);
  void Hear(Line& line, std::string_view text);
  void Greet(Line& line, const std::string& key);
  void MakeRoom(int64_t person);
  void Enter(Line& line, const Json& hello, int tries);
  void Leave(Line& line);
  void DropQuestions(const Line& line, bool all);
  void End(Line& line, int code);  // 0: it has ended already
  void OnAck(Line& line, const Json& ack);
  void Finish(Room& room);  // with the first of those that wait
  void Pump(Room& room);
  void GiveUp(Room& room);  // what waits: it is merged later
  bool HasCarrier(Room& room);
  bool MayCarry(const Line& line, const Room& room) const;
  void SetStopped(Line& line, int64_t minutes);
  void TellScene(int64_t scene, const Json& message);
  void Look();

  const Service service_;
  std::vector<std::shared_ptr<Line>> lines_;
  std::map<std::string, Room> rooms_;  // by name
  std::map<std::string, Question> questions_;
  std::map<int64_t, Work> work_;      // by scene
  std::map<int64_t, int64_t> stops_;  // scenes whose people know of a stop, and until when it lasts
  int64_t last_ = 0;
  NetLoop loop_{"quelt-agents"};
};
