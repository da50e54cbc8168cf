#pragma once
#include <functional>
#include <vector>

#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

// Windows that come to everybody, such as a quiz or the results, take turns in the order of their kinds. They wait for
// a conversation or a film to end; windows that people have opened themselves close for them, unless a window lets them
// read first, as the last kind always does.
//
//   ScreenTurns::Ask({ScreenTurns::Briefing, {this, &X::Open}, &X::IsOpen});
class ScreenTurns final : public Component {
 public:
  // Ended: the results of a session that is over, before what the next one begins with.
  enum Kind : uint8_t { Film, Ended, Roles, Briefing, Quiz, Call, Results, AllDone };
  struct Window {
    Kind kind;
    Action<> open;                 // ends with its object, and the turn with it
    std::function<bool()> isOpen;  // once it was opened; the next one comes when it is closed
    std::function<bool()> holds;   // no longer: it has come too late. None: always
    bool letsRead = false;         // it waits for windows that people have opened, too
  };
  static void Ask(Window window);
  static void Drop(Kind kind);              // those that wait
  static inline PerRun<AnyOf<>> Held;       // none comes meanwhile
  static inline PerRun<Event<>> Begins;     // one's own windows close now
  static inline PerRun<Event<bool>> Aside;  // a film begins: what is open makes room. False: it comes back

  void OnFrame() override;

 private:
  std::vector<Window> waiting_;
  std::function<bool()> open_;
  bool cleared_ = false;
};
