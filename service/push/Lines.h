#pragma once
#include <unordered_map>
#include <unordered_set>

#include "base/data/Json.h"
#include "service/net/Server.h"
#include "service/push/DeviceLine.h"

// The lines on which people's devices hear at once what concerns them. A device says who it is with the key of its
// sign-in, and pings now and then. What is told goes out as `{"event":"friend_invite","data":{...}}`.
class Lines final {
 public:
  static constexpr const char* Path = "/ws";
  static constexpr size_t MostOfOne = 8, LargestMessage = 4 << 10, MostUnsent = 4 << 20;
  static constexpr double AskAgain = 600;  // seconds

  explicit Lines(DeviceLine::Holder holder) : holder_(std::move(holder)) {}
  ~Lines() { Close(); }
  void Serve(Server& server);
  void Close();

  // From any thread.
  void Tell(int64_t person, std::string_view event, const Json& data);  // on all lines of this person
  void SignedOut(int64_t person);                                       // ends the lines whose key is no longer good
  std::unordered_set<int64_t> People() const;                           // who has a line

 private:
  struct Line;
  void Begin(std::shared_ptr<Line> line, const HttpRequest& request);
  void Hear(Line& line, std::string_view text);
  void Greet(Line& line, const std::string& key);
  void End(Line& line, int code);  // 0: it has ended already
  void MakeRoom(int64_t person);
  void Look();

  const DeviceLine::Holder holder_;
  std::unordered_map<int64_t, std::vector<std::shared_ptr<Line>>> lines_;  // 0: who hasn't said who they are
  mutable std::mutex lock_;
  std::unordered_set<int64_t> people_;  // under the lock
  NetLoop loop_{"quelt-push"};
};
