#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "app/network/hub/ForPeople.h"
#include "base/AnyOf.h"
#include "base/Math.h"
#include "base/Object.h"
#include "base/PerRoom.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// A way that is shown to the player here. Whoever has it shows it for as long as it lives, or until it is stopped.
class GuideHandle final : public Object {
 public:
  std::string target;             // see GuideTargets
  std::vector<std::string> aids;  // see QueltGuide
  Color colour;
  std::string key;    // whose it is: QueltGuide::Task or Script
  std::string until;  // a task, as "17/task_1", after which nobody needs it; empty: it is stopped
  bool Has(std::string_view aid) const;
};

// Leads people to something in the space, with up to four aids. Each player sees it alone.
//
//   guide_ = QueltGuide::Show("char:17", {"arrow", "line"}, colour, QueltGuide::Task);   // until guide_ is given up
//   QueltGuide::ShowFor("item:apple", {}, players);                                      // as scripts do
class QueltGuide {
 public:
  static constexpr const char *Arrow = "arrow", *Line = "line", *Highlight = "highlight", *Beacon = "beacon";
  static constexpr std::array<const char*, 4> Aids{Arrow, Line, Highlight, Beacon};
  static constexpr std::array<const char*, 4> AidIcons{"navigation_fill", "route", "center_focus_strong",
                                                       "my_location"};
  static constexpr const char *Task = "task", *Script = "script";
  using AidNames = std::vector<std::string>;
  static AidNames AllAids() { return {Aids.begin(), Aids.end()}; }

  static Own<GuideHandle> Show(std::string target, AidNames aids, std::optional<Color> colour, std::string key);
  static const std::vector<Ref<GuideHandle>>& Active() { return active_.Get(); }

  // ---- as scripts and hosts do. People keep it until it is stopped, also when they leave and come back.
  // With a task, it ends once that is closed for them.
  static void ShowFor(const std::string& target, const AidNames& aids, const ForPeople::People& people,
                      const std::string& untilTask = {});
  static void StopFor(const ForPeople::People& people);
  static inline PerRun<AnyOf<const std::string&>> TaskIsOver;  // for the player here
  static void EndWhatIsOver();
  static void Boot();

 private:
  static inline PerRun<std::vector<Ref<GuideHandle>>> active_;
  static inline PerRoom<std::vector<Own<GuideHandle>>> byScripts_;
};

}  // namespace Quelt::Creator
