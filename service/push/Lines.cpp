/*
 * Keeps the sockets of devices by person and sends them what concerns that person. A line begins
 * among the strangers under 0, moves to its person in Greet once its key is good, and leaves
 * through End. Only the loop's thread works on lines_ while it runs, so calls from other threads
 * hand their work to it. People is answered from people_, a copy of the known persons under a
 * lock.
 */
#include "service/push/Lines.h"

#include "base/Log.h"
#include "service/net/Reply.h"

struct Lines::Line final : DeviceLine {
  Line(Lines& owner, std::shared_ptr<WebSocket> line, const HttpRequest& request, std::shared_ptr<void> asStranger)
      : DeviceLine(std::move(line), request, std::move(asStranger), {LargestMessage, MostUnsent, AskAgain}),
        all(owner) {}
  void Send(std::string_view text) { socket->Send(text, WebFrames::Text); }
  void OnText(std::string_view text) override {
    heard = NetLoop::Now();
    // A device that writes but doesn't read would pile up answers here. After End the line is out
    // of the lists, so nothing more may be done with it.
    if (NeverReads()) return all.End(*this, TooMany);
    all.Hear(*this, text);
  }
  // With 0, as the socket is closed already and needs no code.
  void OnClosed(int, std::string_view) override { all.End(*this, 0); }

  Lines& all;
};

void Lines::Serve(Server& server) {
  server.Serve(
      Path, LargestMessage,
      [this](std::shared_ptr<WebSocket> socket, const HttpRequest& request, const std::shared_ptr<void>& asStranger) {
        Begin(std::make_shared<Line>(*this, std::move(socket), request, asStranger), request);
      });
  loop_.Do([this] { Look(); });
}

void Lines::Close() {
  // First of all, so that the loop no longer touches lines_ while it is cleared.
  loop_.Stop();
  lines_.clear();
  loop_.Drop();
}

void Lines::Begin(std::shared_ptr<Line> line, const HttpRequest& request) {
  constexpr std::string_view Bearer = "Bearer ";
  std::string key = request.Header("authorization");
  // "Bearer abc" gives "abc". Anything else gives an empty key, and the device has to send an auth
  // message instead.
  key = key.starts_with(Bearer) ? key.substr(Bearer.size()) : "";
  loop_.Do([this, line, key = std::move(key)] {
    // It may have closed while this waited for its turn.
    if (!line->socket->line().open()) return;
    // Listed before it joins the loop, since its callbacks can lead to End, which expects to find
    // it.
    lines_[0].push_back(line);
    line->socket->Join(loop_, *line);
    if (!key.empty() && line->socket->open()) Greet(*line, key);
  });
}

// What isn't a JSON object is passed over without an answer. Auth counts only while the line is a
// stranger's, so it can't change from one person to another.
void Lines::Hear(Line& line, std::string_view text) {
  const Reading<Json> message = ReadJson(text);
  if (!message || !message->is_object()) return;
  const std::string type = TextOf(*message, "type");
  if (type == "ping") line.Send(R"({"event":"pong"})");
  if (type == "auth" && !line.person) Greet(line, TextOf(*message, "token"));
}

// The line must still be among the strangers, for it is looked up there without a check.
void Lines::Greet(Line& line, const std::string& key) {
  const int64_t person = holder_(key);
  if (!person) {
    line.Send(R"({"event":"error","data":{"reason":"signed_out"}})");
    return End(line, Line::SignedOut);
  }
  auto& strangers = lines_[0];
  const auto at = std::ranges::find(strangers, &line, &std::shared_ptr<Line>::get);
  // Holds the line while it is in neither list.
  std::shared_ptr<Line> self = std::move(*at);
  strangers.erase(at);
  // Before the new line is added, so it can't be the one to go: of eight, one ends, and this
  // becomes the eighth.
  MakeRoom(person);
  line.Know(person, key);
  lines_[person].push_back(std::move(self));
  {
    std::lock_guard hold(lock_);
    people_.insert(person);
  }
  line.Send(WriteJson({{"event", "connected"}, {"data", {{"userId", person}}}}));
}

// The line that was silent longest is the likeliest to be dead.
void Lines::MakeRoom(int64_t person) {
  const auto found = lines_.find(person);
  if (found == lines_.end() || found->second.size() < MostOfOne) return;
  End(**std::ranges::min_element(found->second, {}, [](const auto& line) { return line->heard; }), Line::TooMany);
}

// Finds the line by its person, so that must always match the list it is in.
void Lines::End(Line& line, int code) {
  const auto found = lines_.find(line.person);
  const auto at = std::ranges::find(found->second, &line, &std::shared_ptr<Line>::get);
  if (code) line.socket->Close(code);
  // The line may be in the middle of its own callback, and is still read below, so it is handed to
  // the loop and not destroyed here.
  loop_.Bury(std::move(*at));
  found->second.erase(at);
  // The strangers' list stays even when empty; a person goes from both collections with their last
  // line.
  if (!found->second.empty() || !line.person) return;
  lines_.erase(found);
  std::lock_guard hold(lock_);
  people_.erase(line.person);
}

void Lines::Tell(int64_t person, std::string_view event, const Json& data) {
  // Written out before it is handed over, as the caller's event and data may be gone when the loop
  // gets to it.
  loop_.Do([this, person, text = WriteJson({{"event", event}, {"data", data}})] {
    const auto found = lines_.find(person);
    if (found == lines_.end()) return;
    // Goes through a copy, because End takes lines out of the list and, with the last, the list
    // itself.
    for (const auto& line : std::vector(found->second)) {
      line->Send(Links::Sent(text, line->own));
      if (line->NeverReads()) End(*line, Line::TooMany);
    }
  });
}

void Lines::SignedOut(int64_t person) {
  loop_.Do([this, person] {
    const auto found = lines_.find(person);
    if (found == lines_.end()) return;
    for (const auto& line : std::vector(found->second)) {
      // Each key is asked about anew, so this person's lines with other, valid keys stay.
      if (holder_(line->key) != person) End(*line, Line::SignedOut);
    }
  });
}

std::unordered_set<int64_t> Lines::People() const {
  std::lock_guard hold(lock_);
  return people_;
}

// Every few seconds: who is silent, and whose sign-in is over.
void Lines::Look() {
  constexpr double Every = 5;  // seconds
  loop_.After(Every, [this] { Look(); });
  // Collected first and ended afterwards: End changes the very lists that are being walked
  // through.
  std::vector<std::pair<std::shared_ptr<Line>, int>> ending;
  for (auto& [person, lines] : lines_) {
    for (auto& line : lines) {
      if (const int code = line->Ends(holder_)) ending.emplace_back(line, code);
    }
  }
  for (auto& [line, code] : ending) End(*line, code);
}
