#pragma once
#include <array>

#include "app/activity/conditions/TaskCondition.h"
#include "app/interface/kit/LocText.h"

namespace Quelt::Creator {

// How people are led to a task. Without aids they aren't.
struct TaskGuide {
  static constexpr const char* FromCondition = "fromCondition";  // where its condition leads
  static constexpr const char *Start = "start", *AsHint = "hint";
  std::string target = FromCondition;  // see GuideTargets
  std::vector<std::string> aids;       // see QueltGuide
  std::string when = Start;
  float after = 30;  // seconds, AsHint
  FIELDS(target, aids, when, after)
  bool ByCondition() const { return target.empty() || target == FromCondition; }
};

struct TaskHint {
  float after = 0;  // seconds since the task began; 0: never
  LocText text;
  FIELDS(after, text)
};

struct TaskTime {
  static constexpr const char *Missed = "missed", *Noted = "noted";  // it is over then; people are only told
  float limit = 0;                                                   // seconds since the task began; 0: none
  std::string then = Missed;
  FIELDS(limit, then)
  bool Ends() const { return limit > 0 && then != Noted; }
};

// A task, or a step of one. Who has steps is done when they are.
struct TaskDef {
  std::string id;
  LocText title, detail;
  TaskCondition done;
  TaskGuide guide;
  TaskHint hint;
  TaskTime time;
  bool optional = false;  // the list can end without it
  std::vector<TaskDef> steps;
  bool added = false;  // while people played: it belongs to their progress, not to the space
  FIELDS(id, title, detail, done, guide, hint, time, optional, steps, added)

  std::string Title() const;  // says so where it has none
  // Where people are led: to what its makers chose as long as that is there, else where its condition leads.
  std::string LeadsTo() const;
};

// The settings of a list of tasks.
struct ObjectiveBlock {
  static constexpr const char *OneAtATime = "oneAtATime", *Checklist = "checklist";
  static constexpr std::array<const char*, 2> Shows{OneAtATime, Checklist};
  static constexpr const char *Each = "person", *Team = "team", *Room = "room";
  static constexpr std::array<const char*, 3> Scopes{Each, Team, Room};
  static constexpr const char *StartsRoom = "room", *StartsScript = "script";
  static constexpr std::array<const char*, 2> Starts{StartsRoom, StartsScript};
  static constexpr const char *AnnounceHighlight = "highlight", *AnnounceQuiet = "quiet";
  static constexpr std::array<const char*, 2> Announces{AnnounceHighlight, AnnounceQuiet};
  // News of a task while something else has the screen: on its card as the next step, 4 s after it, right after it,
  // never, or at once.
  static constexpr const char *BusyCard = "card", *BusyAfter = "after", *BusyWait = "wait", *BusySkip = "skip",
                              *BusyNow = "now";
  static constexpr std::array<const char*, 5> Busies{BusyCard, BusyAfter, BusyWait, BusySkip, BusyNow};
  static constexpr const char *EndCard = "card", *EndToast = "toast", *EndNone = "none";
  static constexpr std::array<const char*, 3> Endings{EndCard, EndToast, EndNone};

  std::string name;
  LocText title;  // for the players; empty: the name
  std::string show = OneAtATime;
  std::string scope = Each;
  std::string starts = StartsRoom;
  std::string announce = AnnounceHighlight;
  std::string busy = BusyCard;
  std::string ending = EndCard;
  std::vector<TaskDef> tasks;
  FIELDS(name, title, show, scope, starts, announce, busy, ending, tasks)

  bool IsOneAtATime() const { return show == OneAtATime; }
  bool IsShared() const { return scope == Team || scope == Room; }

  // ---- its tasks. Steps stand one level deep.
  std::vector<const TaskDef*> All() const;  // each followed by its steps
  const TaskDef* Find(std::string_view id) const [[clang::lifetimebound]];
  const TaskDef* ParentOf(std::string_view id) const [[clang::lifetimebound]];  // none for a task of the list itself
  std::vector<TaskDef>* SiblingsOf(std::string_view id);  // the list in which it stands; null: it is gone
  TaskDef* Edit(std::string_view id);
  static std::string NewTaskId();  // none is ever given twice: progress may still name a task that was deleted
};

}  // namespace Quelt::Creator
