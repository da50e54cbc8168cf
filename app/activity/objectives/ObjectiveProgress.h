#pragma once
#include <map>

#include "app/activity/objectives/ObjectiveBlock.h"

namespace Quelt::Creator {

// How far a person, a team or everybody is with a list of tasks. Times are milliseconds of the room's clock. A task is
// closed once, and stays so.
struct ObjectiveProgress {
  using Times = std::map<std::string, int64_t, std::less<>>;
  int64_t started = 0;                              // 0: it isn't
  Times done, missed;                               // by task
  std::vector<std::string> skipped;                 // in that order
  Times since;                                      // when it became the task of now, of lists that show one at a time
  std::map<std::string, int32_t, std::less<>> who;  // whose device closed it: an actor number, 0 for none
  std::vector<TaskDef> added;                       // while people played
  std::vector<std::string> hinted;                  // tasks whose hint was given
  int64_t finished = 0;
  FIELDS(Named("s", started), Named("d", done), Named("m", missed), Named("k", skipped), Named("c", since),
         Named("w", who), Named("a", added), Named("h", hinted), Named("f", finished))

  bool Started() const { return started > 0; }
  bool IsDone(std::string_view task) const { return done.contains(task); }
  bool IsClosed(std::string_view task) const;
  bool IsHinted(std::string_view task) const { return std::ranges::count(hinted, task) > 0; }
  int64_t Began(std::string_view task) const;  // from when its seconds count

  static ObjectiveProgress Read(std::string_view text);  // what can't be read hasn't started
  std::string Write() const;

  // One step further. False where nothing changes by it.
  struct Op {
    static constexpr const char *Start = "start", *Done = "done", *Missed = "missed", *Skip = "skip", *Since = "since",
                                *Finish = "finish", *Add = "add", *Hint = "hint";
    std::string op, task = {};
    int32_t by = 0;
    int64_t at = 0;
    const TaskDef* added = nullptr;
  };
  bool Apply(const Op& op);
};

// A list together with how far somebody is with it. Good as long as both live.
struct ObjectiveView {
  ObjectiveView() = default;
  ObjectiveView(const ObjectiveBlock& block, const ObjectiveProgress& progress);

  std::vector<const TaskDef*> tasks;   // of the list, then those that were added
  std::vector<const TaskDef*> leaves;  // what one really does: steps in place of their task
  std::vector<const TaskDef*> open;    // what one can do now, in order
  const TaskDef* Current() const { return open.empty() ? nullptr : open.front(); }
  const TaskDef* Find(std::string_view id) const;
  const TaskDef* ParentOf(const TaskDef& task) const;  // itself where it is no step
  // Whose time runs for this one: its own, or else that of the task whose step it is.
  const TaskDef& Timed(const TaskDef& leaf) const { return leaf.time.limit > 0 ? leaf : *ParentOf(leaf); }
  int64_t EndOf(const TaskDef& timed) const;  // of its time; with steps, it runs from the first one on
  bool IsOptional(const TaskDef& leaf) const { return leaf.optional || ParentOf(leaf)->optional; }
  // Of a checklist, but for optional ones; one by one, people do or skip those. Never, without any task.
  bool AllDone() const;

  enum class State : uint8_t { Open, Going, Done, Missed, Skipped };
  State StateOf(const TaskDef& task) const;
  int DoneCount() const;    // of `tasks`
  int ShownNumber() const;  // "2 / 5": the one that one works at, or how many are done
  int TaskCount() const { return static_cast<int>(tasks.size()); }

 private:
  const ObjectiveProgress* progress_ = nullptr;
  bool oneAtATime_ = false;
};

}  // namespace Quelt::Creator
