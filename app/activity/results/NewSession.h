#pragma once
#include "app/network/hub/QueltCreatorNet.h"
#include "base/Only.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Lets an activity begin from the start, as its makers left it: for everybody once a session has ended, and for one
// person when a host wishes it. Whoever was away begins anew after their return.
//
// The room keeps the number of its start, and each person that of the start to which their values belong. A device that
// sees another one in the room drops what its player has, as if they had left the room and come again.
class NewSession final : public Component {
 public:
  static void ForAll();    // asked of the device that decides
  static void ForTrial();  // the same for a maker alone, whose session goes on
  static void For(RoomPlayer& player);
  static void StartScripts();  // those that begin by themselves and don't run yet, as in a new activity
  // A page was added: who is here sees how it begins, each once they don't edit.
  static void GreetOnceMade(const std::string& page);
  static inline PerRun<Event<>> Begins;      // here: what there is belongs to what is over, and goes now
  static inline PerRun<Event<>> RoomBegins;  // for everybody, on the device that decides

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  static void HearAll(RoomPlayer*, const std::string& why);
  static void HearOne(RoomPlayer* by, const std::string& actor);
  static void HearGreeting(RoomPlayer*, const std::string& page);
  static void HearMine(RoomPlayer* by, const std::string& why);
  static void HearAgain(RoomPlayer*, const std::string&);
  static void HearSettled(RoomPlayer*, const std::string&);
  static bool IsOld();
  void HearRoom(bool in);
  void HearChanges(const RoomTable& changes);
  void Begin(bool alone);
  static inline Only<NewSession> instance_;
  double at_ = -1;        // when it begins here; below 0: it doesn't
  bool came_ = false;     // it is because they came just now
  bool settles_ = false;  // begins once the room has answered what was done before
};

}  // namespace Quelt::Creator
