#pragma once
#include <deque>
#include <map>

#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "base/data/Json.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// What must reach the backend. It waits on this device until the backend has answered: while the line is down, while
// somebody else is signed in, and after the program has ended. What goes to one route arrives in its order.
//
//   Outbox::Post("Sessions/reading/" + session, body);
//   Outbox::Add("Sessions/events/" + session, "events", event);  // many in one request: {"events": [...]}
class Outbox final : public Component {
 public:
  static constexpr double Every = 8, LongestPause = 15, LastWord = 1;  // seconds
  static constexpr size_t MostAtOnce = 200;

  static void Post(const std::string& route, Json body);
  static void Add(const std::string& route, const std::string& list, Json item);
  // Sends what waits for a route now. False if some of it still waits.
  static Task<bool> Flush(std::string route);
  static inline PerRun<Event<const std::string&>> Refused;  // what went to this route was not taken, and is gone

  // A route may lead to something whose id isn't known yet: "Sessions/events/{session:scene-7-a1}". Whoever writes such
  // routes says how to find it, perhaps in a later run. No answer: not now. An empty one: there is none, so give up.
  using Finder = Task<std::optional<std::string>> (*)(std::string what);
  static void Find(const std::string& kind, Finder finder);

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override { WriteFiles(); }

 private:
  struct Letter {
    std::string file, route, list, key;  // with a list, the body is an array of its items
    Json body;
    std::string unwritten;  // lines for its file: hundreds may come in a frame
    bool closed = false;    // it has been sent: nothing is added any more
  };
  struct Line {  // to one route
    std::deque<std::shared_ptr<Letter>> letters;
    double dueAt = 0;
    int failures = 0;
    bool sending = false;
  };
  using SharedLine = std::shared_ptr<Line>;
  enum class Outcome { Answered, Later };

  static Outbox* Mine();  // none while nobody is signed in
  void Open();            // reads what earlier runs left of whoever is signed in
  void Read(const std::string& file);
  void WriteFiles();
  Letter& Begin(const std::string& route, const std::string& list, Json body);
  Task<Outcome> Send(SharedLine line);
  Task<std::optional<std::string>> Resolve(std::string route);
  bool HasNews() const;  // something that wasn't tried yet, or went well so far
  static Task<bool> SendNews();

  static inline Only<Outbox> Instance;
  std::map<std::string, SharedLine> lines_;
  std::map<std::string, Finder> finders_;
  std::string folder_;  // of whoever is signed in; empty: nobody is
  int visit_ = -1;
  int64_t last_ = 0;  // the number of the newest letter
  bool toWrite_ = false, closing_ = false;
};

}  // namespace Quelt::Creator
