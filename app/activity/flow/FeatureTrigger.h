#pragma once
#include <functional>

#include "app/blocks/language/EventCommand.h"

namespace Quelt::Creator {

// The head of a script that listens to events of a feature, from the page's start to its end. Each event runs the
// script, also while an earlier run goes on.
//
//   class ItemTakenTrigger final : public FeatureTrigger {
//    public:
//     explicit ItemTakenTrigger(BlockParameters& inputs) : item_(inputs.GetDropdown("item")) {}
//    private:
//     void Hook() override { Hear(*QueltItems::Taken, &ItemTakenTrigger::OnTaken); }
//     void OnTaken(const std::string& item) { if (item == item_) Fire(); }
//     std::string item_;
//   };
//
// Which call fits depends on who hears of the event:
//   Fire()                        only the device of the person who did it, or whom it happened to
//   FireForRoom(what, cause)      every device: the script runs once in the room, on the device that decides
//   if (FirstTime(what)) Fire()   news that come again when somebody returns: their role, their badges
// For a room's event, `cause` says whom it is about: `ScriptRun::About(player)`, or `About(players)` for a team or the
// people of a shared conversation. Blocks below mean them by "User who triggered event", and everybody if there is
// none.
class FeatureTrigger : public EventCommand {
 public:
  Task<> OnEnterAsync(ScriptRun) final { return Hold(); }

 protected:
  virtual void Hook() = 0;  // begins to listen
  // Calls the handler until the page stops.
  template <class T, class... Args, class... P>
  void Hear(Event<Args...>& event, void (T::*handler)(P...)) {
    event.Listen(static_cast<T*>(this), handler);
    unhook_.push_back([this, &event] { event.Stop(this); });
  }
  void Fire();
  // For what somebody may do to and fro, as pacing at the edge of a zone: at most every three seconds. What comes
  // sooner is looked at again then, so that the last word is never lost.
  void FireCalmly(std::function<bool()> still);

 private:
  Task<> Hold();
  Task<> LookAgain(float seconds, std::function<bool()> still);
  std::vector<std::function<void()>> unhook_;
  double firedAt_ = -1000;
  bool looksAgain_ = false;
};

}  // namespace Quelt::Creator
