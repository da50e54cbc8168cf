#pragma once
#include "app/activity/dialogues/GroupDecision.h"
#include "app/activity/lines/DialogueWalk.h"
#include "base/data/Json.h"

class RoomPlayer;

namespace Quelt::Creator {

class SharedRun;

// Leads a group through its dialogue, on the one device that does. It works from the run's record alone, so that any
// other can go on from there. What happens between two words happens within one frame, and reaches the room together
// with the next record: a driver that dies leaves no half step.
class SharedDriver {
 public:
  explicit SharedDriver(SharedRun& run) : run_(run) {}
  bool IsMine() const;
  void Tick();

  void TakeOver();  // from one that is gone
  void Join(int32_t actor);
  void Drop(int32_t actor, bool mayReturn = false);
  void End(const std::string& outcome, const std::string& tone);
  void Publish();
  void StopForAll();  // in the place of whoever drives it

  // The room tells back what was published here. What it says before that was written earlier, and counts no more.
  enum class Heard : uint8_t { Own, Earlier, Newer };
  Heard Sort(const std::string& text);
  void Returned() { unheard_ = false; }  // the line is up again, and the record was read anew

  static int32_t Now();
  static float SecondsSince(int32_t time);

 private:
  bool Rests();
  void Go(const DialogueStop& stop);
  void TickLine();
  void TickChoice();
  void TickPicked();
  void Take(const std::string& reply, int32_t by);
  void Clear();
  void Step(const char* phase);
  DialogueWalk Ways() const;
  void Act(const DialogueAction& action) const;
  GroupDecision Decision() const;
  void Record(const char* type, Json data) const;
  std::vector<RoomPlayer*> People() const;

  SharedRun& run_;
  std::string published_, passedOver_;
  bool unheard_ = false;  // the room hasn't told back what was published
  double publishedAt_ = 0;
  int32_t restsFrom_ = 0;  // nobody of the group is here; 0: somebody is
};

}  // namespace Quelt::Creator
