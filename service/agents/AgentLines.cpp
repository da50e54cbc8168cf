/*
 * Holds the WebSocket lines to people's programs, passes them what agents changed and asks them
 * questions for agents. Public calls put their work on loop_, where the lines, rooms and questions
 * are used without locks. A line must send auth before anything else counts, and hello puts it
 * into a room. Send queues ops in each room of a scene; Pump gives them to one line, the carrier,
 * one message at a time, and OnAck goes on to the next. Where messages were lost, isBehind asks
 * for a merge instead, and Look, once a second, tries again what is stuck.
 */
#include "service/agents/AgentLines.h"

#include "service/accounts/Keys.h"
#include "service/net/Links.h"
#include "service/net/Reply.h"

// lines_ owns the lines. Rooms and questions only point at them, so End takes a line out of both
// before letting it go.
struct AgentLines::Line final : DeviceLine {
  Line(AgentLines& owner, std::shared_ptr<WebSocket> line, const HttpRequest& request, std::shared_ptr<void> asStranger)
      : DeviceLine(std::move(line), request, std::move(asStranger), {LargestOfStrangers, MostUnsent, AskAgain}),
        all(owner) {}
  void Send(const Json& message) { socket->Send(Links::Sent(WriteJson(message), own), WebFrames::Text); }
  void OnText(std::string_view text) override {
    // MakeRoom compares this time to find the line that was silent longest.
    heard = NetLoop::Now();
    if (NeverReads() || SaysMore(bytes_, text.size(), BytesPerSecond, BytesAtOnce)) return all.End(*this, TooMany);
    all.Hear(*this, text);
  }
  void OnClosed(int, std::string_view) override { all.End(*this, 0); }

  AgentLines& all;
  std::string room;
  int32_t actor = 0;
  int hellos = 0;  // a later one replaces one that still waits

  // For what makes the service ask its rooms and its database: programs say such things rarely.
  bool SaysMuch() { return SaysMore(messages_, 1, 2, 40); }

 private:
  // All of these lines have one thread, which reads what they say.
  static constexpr double BytesPerSecond = 2 << 20, BytesAtOnce = 64 << 20;
  struct Said {
    double much = 0, at = 0;
  };
  // A bucket that leaks: much falls by perSecond for each second since the last call, not below 0,
  // and then grows by more. With 2 and 40, as in SaysMuch, 40 messages at once pass and the 41st
  // is too much; ten quiet seconds make room for 20 again.
  static bool SaysMore(Said& said, size_t more, double perSecond, double atOnce) {
    const double now = NetLoop::Now();
    said.much = std::max(0.0, said.much - (now - std::exchange(said.at, now)) * perSecond) + static_cast<double>(more);
    return said.much > atOnce;
  }
  Said messages_, bytes_;
};

// A message to several rooms, until all of them have answered.
struct AgentLines::Delivery {
  explicit Delivery(Done work) : done(std::move(work)) {}
  Delivery(const Delivery&) = delete;
  // All messages of one Send share this object, so the work runs when the last of them is gone,
  // whether it was answered or dropped. It can't be copied, or the work would run twice.
  ~Delivery() { done(std::move(refused)); }
  Done done;
  Json refused = Json::array();
};

void AgentLines::Serve(Server& server) {
  server.Serve(
      Path, LargestOfStrangers,
      [this](std::shared_ptr<WebSocket> socket, const HttpRequest& request, const std::shared_ptr<void>& asStranger) {
        Begin(std::make_shared<Line>(*this, std::move(socket), request, asStranger));
      });
  loop_.Do([this] { Look(); });
}

void AgentLines::Close() {
  // The loop stops first because its work uses what is cleared next. Questions and rooms go before
  // the lines they point at. Clearing the rooms also ends the deliveries that still wait in them.
  loop_.Stop();
  questions_.clear();
  rooms_.clear();
  lines_.clear();
  loop_.Drop();
}

void AgentLines::Later(double seconds, std::function<void()> work) {
  loop_.Do([this, seconds, work = std::move(work)] { loop_.After(seconds, work); });
}

// ---- who is there

void AgentLines::Begin(std::shared_ptr<Line> line) {
  loop_.Do([this, line] {
    // The line may have closed before the loop came to it.
    if (!line->socket->line().open()) return;
    lines_.push_back(line);
    line->socket->Join(loop_, *line);
  });
}

void AgentLines::Hear(Line& line, std::string_view text) {
  const Reading<Json> message = ReadJson(Links::Kept(std::string(text), line.own));
  if (!message || !message->is_object()) return;
  const std::string type = TextOf(*message, "type");
  // These four are counted by SaysMuch. The other types only fall under the limit on bytes.
  const bool isWork = type == "auth" || type == "hello" || type == "stop" || type == "resume";
  if (isWork && line.SaysMuch()) return End(line, Line::TooMany);
  if (type == "auth") return Greet(line, TextOf(*message, "token"));
  if (!line.person) return;
  if (type == "ping") line.Send({{"type", "pong"}});
  if (type == "hello") {
    // Leaves the old room first, so that a line is in one room at most.
    Leave(line);
    ++line.hellos;
    Enter(line, *message, 0);
  }
  if (type == "leave") Leave(line);
  if (type == "ack") OnAck(line, *message);
  if (type == "stop") SetStopped(line, std::max(1, IntOf(*message, "minutes", 15)));
  if (type == "resume") SetStopped(line, 0);
  if (type == "answer") {
    const auto found = questions_.find(TextOf(*message, "id"));
    // Only the line that was asked may answer; an id from another line is ignored.
    if (found == questions_.end() || found->second.line != &line) return;
    const Done done = std::move(found->second.done);
    // Erased before done runs, so that a question is answered once.
    questions_.erase(found);
    done(PartOf(*message, "data"));
  }
}

void AgentLines::Greet(Line& line, const std::string& key) {
  const int64_t person = service_.holder(key);
  // A further auth may bring a new key of the same person. A wrong key, or one of somebody else,
  // ends the line.
  if (!person || (line.person && line.person != person)) return End(line, Line::SignedOut);
  if (line.person) {
    line.key = key;
    return;
  }
  // Before Know: otherwise the new line would count among the person's lines and could be ended
  // itself. Larger messages are allowed only once the person is known.
  MakeRoom(person);
  line.Know(person, key);
  line.socket->Allow(LargestMessage);
  line.Send({{"type", "connected"}});
}

// The line that was silent longest is the likeliest to be dead.
void AgentLines::MakeRoom(int64_t person) {
  std::vector<Line*> lines;
  for (const auto& line : lines_) {
    if (line->person == person) lines.push_back(line.get());
  }
  if (lines.size() >= MostOfOne) End(**std::ranges::min_element(lines, {}, &Line::heard), Line::TooMany);
}

// The line to the room may just have dropped: then it comes back soon.
void AgentLines::Enter(Line& line, const Json& hello, int tries) {
  constexpr int Tries = 5;
  const std::string name = TextOf(hello, "room");
  const int32_t actor = IntOf(hello, "actor");
  const std::vector<RoomSeat> seats = service_.seats(line.person);
  const auto seat = std::ranges::find_if(
      seats, [&](const RoomSeat& one) { return one.room == name && one.actor == actor && one.scene; });
  // Looks once at the hello and up to five times more, a second apart, before it says no.
  if (seat == seats.end()) {
    if (tries == Tries)
      return line.Send(
          {{"type", "hello"}, {"ok", false}, {"canEdit", false}, {"paused", false}, {"reason", "not there"}});
    // The line may be gone when this runs. The pointer is only compared until it is found in
    // lines_, and the weak one notices if another line has taken the same address. A later hello
    // or leave changes the number, and this try ends.
    loop_.After(1, [this, hello, tries, self = std::weak_ptr(line.socket), at = &line, number = line.hellos] {
      if (self.expired() || std::ranges::find(lines_, at, &std::shared_ptr<Line>::get) == lines_.end()) return;
      if (at->hellos == number) Enter(*at, hello, tries + 1);
    });
    return;
  }
  line.room = name;
  line.actor = actor;
  Room& room = rooms_[name];
  const bool isNew = room.lines.empty();
  room.scene = seat->scene;
  room.lines.push_back(&line);
  const int64_t stopped = service_.stoppedUntil(room.scene);
  if (stopped) stops_[room.scene] = stopped;
  line.Send({{"type", "hello"},
             {"ok", true},
             {"canEdit", service_.mayEdit(line.person, room.scene)},
             {"paused", stopped != 0}});
  if (const auto work = work_.find(room.scene); work != work_.end())
    line.Send({{"type", "agent"}, {"active", true}, {"name", work->second.agent}});
  // Nobody heard here what agents have changed while no line was up.
  if (isNew && service_.hasChanged(room.scene)) room.isBehind = true;
  Pump(room);
}

// With all false, only questions about a scene end, as when a line leaves its room; the others
// wait until the line itself ends. Each is erased before its work is called.
void AgentLines::DropQuestions(const Line& line, bool all) {
  for (auto question = questions_.begin(); question != questions_.end();) {
    if (question->second.line != &line || !(all || question->second.isOfRoom)) {
      ++question;
      continue;
    }
    const Done done = std::move(question->second.done);
    question = questions_.erase(question);
    done({{"error", "The person has left the scene, or the line to the program dropped."}});
  }
}

void AgentLines::Leave(Line& line) {
  // Stops a hello that is still being tried again.
  ++line.hellos;
  DropQuestions(line, false);
  const auto found = rooms_.find(std::exchange(line.room, ""));
  if (found == rooms_.end()) return;
  Room& room = found->second;
  std::erase(room.lines, &line);
  // The carrier leaves without having answered, so nobody knows whether its message was applied.
  // GiveUp drops the queue, and the Pump below sends a merge through another line.
  if (room.carrier == &line) {
    room.carrier = nullptr;
    if (room.sent) GiveUp(room);
  }
  if (room.lines.empty()) {
    rooms_.erase(found);
  } else {
    Pump(room);
  }
}

void AgentLines::End(Line& line, int code) {
  Leave(line);
  DropQuestions(line, true);
  const auto at = std::ranges::find(lines_, &line, &std::shared_ptr<Line>::get);
  // A line that was already ended isn't there any more, so a second End, such as from OnClosed,
  // does nothing.
  if (at == lines_.end()) return;
  if (code) line.socket->Close(code);
  // End can be called from the line's own OnText or OnClosed, so the loop takes the line over
  // instead of having it destroyed here.
  loop_.Bury(std::move(*at));
  lines_.erase(at);
}

// ---- what changed

void AgentLines::Send(int64_t scene, Json ops, By by, Done done) {
  loop_.Do([this, scene, ops = std::move(ops), by, delivery = std::make_shared<Delivery>(std::move(done))] {
    std::vector<Json> parts;
    size_t size = 0;
    for (const Json& op : ops) {
      Json one = op;
      size_t length = WriteJson(one).size();
      if (length > LargestOps) {  // programs fetch it themselves
        if (TextOf(one, "op") == "page") {
          one.erase("doc");
          one["fetch"] = true;
        } else {
          one = {{"op", "merge"}};
        }
        // What is left is short and counts as nothing.
        length = 0;
      }
      // Begins a new part when the next op would make it too long or it has MostOps already. Were
      // LargestOps 100, ops of 60, 50 and 30 would become one part with 60 and one with 50 and 30.
      if (parts.empty() || size + length > LargestOps || parts.back().size() == MostOps) {
        parts.push_back(Json::array());
        size = 0;
      }
      size += length;
      parts.back().push_back(std::move(one));
    }
    // Each room gets all parts, in order. When no room shows the scene, nothing holds the delivery
    // after this, and its work runs at once with an empty list.
    for (auto& [name, room] : rooms_) {
      if (room.scene != scene) continue;
      for (const Json& part : parts) room.waiting.push_back({part, by, delivery});
      Pump(room);
    }
  });
}

// This line may live on when the one to the room has dropped.
bool AgentLines::MayCarry(const Line& line, const Room& room) const {
  return service_.mayEdit(line.person, room.scene) &&
         std::ranges::any_of(service_.seats(line.person),
                             [&](const RoomSeat& seat) { return seat.room == line.room && seat.actor == line.actor; });
}

bool AgentLines::HasCarrier(Room& room) {
  const auto may = [&](const Line* line) { return MayCarry(*line, room); };
  // Keeps the carrier as long as it may carry; otherwise the first line of the room that may takes
  // over.
  if (room.carrier && may(room.carrier)) return true;
  const auto found = std::ranges::find_if(room.lines, may);
  room.carrier = found == room.lines.end() ? nullptr : *found;
  return room.carrier;
}

void AgentLines::Pump(Room& room) {
  // sent is the number of the message that waits for its ack, 0 for none. That message stays at
  // the front of waiting until then.
  if (room.sent || (room.waiting.empty() && !room.isBehind)) return;
  std::deque<Message> stopped;  // ends their deliveries once the room is in order
  if (service_.stoppedUntil(room.scene)) {
    // Agents are stopped here. A person's message still goes through: it takes back what they did.
    const auto agents = std::ranges::stable_partition(room.waiting, [](auto& one) { return one.by == By::Person; });
    std::ranges::move(agents, std::back_inserter(stopped));
    room.waiting.erase(agents.begin(), agents.end());
    // The dropped messages are made up for by a merge. It goes out when the stop is over, or
    // before it, ahead of a person's message.
    if (!stopped.empty()) room.isBehind = true;
    if (room.waiting.empty()) return;
  }
  if (!HasCarrier(room)) return GiveUp(room);
  // The merge goes before all that waits. Nobody waits for its answer, so its delivery does
  // nothing.
  if (std::exchange(room.isBehind, false)) {
    room.waiting.push_front(
        {Json::array({{{"op", "merge"}}}), By::Person, std::make_shared<Delivery>([](const Json&) {})});
  }
  // Questions take their ids from the same counter, which is raised before use, so sent can't be 0
  // here.
  room.sent = ++last_;
  room.sentAt = NetLoop::Now();
  room.carrier->Send({{"type", "ops"}, {"seq", room.sent}, {"ops", room.waiting.front().ops}});
}

void AgentLines::GiveUp(Room& room) {
  // An ack that still comes for the old message no longer fits and is ignored. A single merge
  // replaces everything that waited; with nothing waiting, isBehind stays as it was.
  room.sent = 0;
  if (!room.waiting.empty()) room.isBehind = true;
  const auto dropped = std::exchange(room.waiting, {});  // ends their deliveries once the room is in order
}

void AgentLines::OnAck(Line& line, const Json& ack) {
  const auto found = rooms_.find(line.room);
  if (found == rooms_.end() || found->second.carrier != &line) return;
  Room& room = found->second;
  // Only an ack for the message that is out counts, not a late one for a message that was given
  // up.
  if (!room.sent || WholeOf(ack, "seq") != room.sent) return;
  bool isMerged = true;
  for (const Json& result : PartOf(ack, "results")) {
    if (!result.is_object()) continue;
    // Results from all rooms gather in the shared delivery. A result for a merge means that it
    // wasn't done.
    room.waiting.front().delivery->refused.push_back(result);
    isMerged &= TextOf(result, "op") != "merge";
  }
  Finish(room);
  // Set after Finish, whose Pump would otherwise send the same merge again at once; Look does it
  // within about a second.
  if (!isMerged) room.isBehind = true;  // it is tried again in a moment
}

void AgentLines::Finish(Room& room) {
  // Taken out of the queue but alive until the end of this method, so the next message is on its
  // way before the delivery can end.
  const Message done = std::move(room.waiting.front());
  room.waiting.pop_front();
  room.sent = 0;
  Pump(room);
}

// ---- questions, and what everybody sees

void AgentLines::Ask(int64_t person, int64_t scene, Json question, Done done) {
  loop_.Do([this, person, scene, question = std::move(question), done = std::move(done)]() mutable {
    // With scene 0 any line of the person will do; otherwise it must be in a room of that scene.
    const auto isAsked = [&](const std::shared_ptr<Line>& line) {
      const auto room = rooms_.find(line->room);
      return line->person == person && (!scene || (room != rooms_.end() && room->second.scene == scene));
    };
    // The newest: an older line may be dead, and its program back on this one.
    const auto found = std::find_if(lines_.rbegin(), lines_.rend(), isAsked);
    if (found == lines_.rend())
      return done({{"error", "The person's program does not answer right now. Try again in a moment."}});
    const std::string id = std::to_string(++last_);
    question["type"] = "ask";
    question["id"] = id;
    questions_[id] = {found->get(), std::move(done), scene != 0};
    (*found)->Send(question);
  });
}

void AgentLines::ShowWork(int64_t scene, const std::string& agent) {
  loop_.Do([this, scene, agent] {
    const auto [work, isNew] = work_.try_emplace(scene, Work{agent, 0});
    work->second.until = NetLoop::Now() + ShowsWork;
    // The same agent only has its time extended; rooms hear of it when it begins or another takes
    // its place.
    if (!isNew && work->second.agent == agent) return;
    work->second.agent = agent;
    TellScene(scene, {{"type", "agent"}, {"active", true}, {"name", agent}});
  });
}

void AgentLines::SetStopped(Line& line, int64_t minutes) {
  const auto found = rooms_.find(line.room);
  if (found == rooms_.end() || !service_.mayEdit(line.person, found->second.scene)) return;
  const int64_t scene = found->second.scene;
  service_.stop(scene, minutes);
  // Asks for the time that holds now, so stops_ agrees with what Pump goes by.
  const int64_t until = service_.stoppedUntil(scene);
  if (until) {
    stops_[scene] = until;
  } else {
    stops_.erase(scene);
  }
  TellScene(scene, {{"type", "stopped"}, {"ok", until != 0}});
  // After a stop, this drops the agents' messages that wait; after a resume, it sends the merge
  // for them.
  for (auto& [name, room] : rooms_) {
    if (room.scene == scene) Pump(room);
  }
}

void AgentLines::TellScene(int64_t scene, const Json& message) {
  for (auto& [name, room] : rooms_) {
    if (room.scene != scene) continue;
    for (Line* line : room.lines) line->Send(message);
  }
}

void AgentLines::Look() {
  // Each run orders the next, so Serve starts it just once.
  loop_.After(1, [this] { Look(); });
  const double now = NetLoop::Now();
  // It is at work as long as somebody thinks about its question, or its changes come in.
  const auto goesOn = [&](int64_t scene) {
    // Only lengthens the time. It must run before the loop that ends work, or work with an open
    // question or an unanswered message would be shown as over.
    if (const auto work = work_.find(scene); work != work_.end())
      work->second.until = std::max(work->second.until, now + 1);
  };
  for (const auto& [id, question] : questions_) {
    if (const auto room = rooms_.find(question.line->room); room != rooms_.end()) goesOn(room->second.scene);
  }
  for (const auto& [name, room] : rooms_) {
    if (room.sent) goesOn(room.scene);
  }
  for (auto work = work_.begin(); work != work_.end();) {
    if (now < work->second.until) {
      ++work;
      continue;
    }
    // Copied, as the erase destroys the key.
    const int64_t scene = work->first;
    work = work_.erase(work);
    TellScene(scene, {{"type", "agent"}, {"active", false}, {"name", ""}});
  }
  // No message comes when a stop simply runs out, so the rooms are told here, and Pump sends the
  // merge that was held back.
  for (auto stop = stops_.begin(); stop != stops_.end();) {
    const int64_t scene = stop->first;
    const bool isOver = stop->second <= Keys::Now();
    stop = isOver ? stops_.erase(stop) : std::next(stop);
    if (!isOver) continue;
    TellScene(scene, {{"type", "stopped"}, {"ok", false}});
    for (auto& [name, room] : rooms_) {
      if (room.scene == scene) Pump(room);
    }
  }
  for (auto& [name, room] : rooms_) {
    // The carrier may be gone before its line here ends. Whoever is slow gets a merge after what it still has to do.
    if (room.sent && (now - room.sentAt > AckWithin || !MayCarry(*room.carrier, room))) GiveUp(room);
    if (room.isBehind) Pump(room);
  }
  // Collected first, since End removes lines from lines_, over which the loop below runs. The
  // shared pointers keep them alive until then.
  std::vector<std::pair<std::shared_ptr<Line>, int>> ending;
  for (auto& line : lines_) {
    if (const int code = line->Ends(service_.holder)) ending.emplace_back(line, code);
  }
  for (auto& [line, code] : ending) End(*line, code);
}
