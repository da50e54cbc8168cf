#pragma once
#include <deque>

#include "base/Json.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Tells the backend what people do in a room, for reports on the session: a card was read, a question answered. What
// happens goes out a few at a time, and is sent until it has arrived; each stays with the room in which it happened.
class QueltSessions final : public Component {
 public:
  struct Happening {
    std::string sys, type, ref;  // the feature, what happened, and to what
    int ver = 0;                 // of that
    std::string run;
    std::optional<Json> data;
    bool anonymous = false;
  };
  static constexpr double Every = 8, RetryAfter = 10;  // seconds
  static constexpr size_t MostAtOnce = 200;

  static void Record(const Happening& happening);  // only in rooms of a scene
  static int SceneOf(std::string_view room);       // from its name; 0 where it is none of a scene
  void OnFrame() override;

 private:
  struct Kept {
    std::string room, id;
    Json event;
  };
  Task<> Send();
  Task<int> Post(std::string route, Json body);  // the status; its answer is in `answer_`
  void Drop(const std::string& room);

  Live<std::deque<Kept>> waiting_;
  Live<std::map<std::string, std::string>> sessions_;  // by room
  Json answer_;
  double next_ = 0;
  bool sending_ = false;
};

}  // namespace Quelt::Creator
