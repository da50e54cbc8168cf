#pragma once
#include <memory>

#include "app/activity/conditions/TaskCondition.h"
#include "app/making/panels/CreatorPick.h"
#include "app/people/pointing/Presence.h"
#include "base/Math.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

class QueltObjectives;

// For whom and when a task is looked at.
struct ObjectiveCheck {
  const QueltObjectives& list;
  std::optional<Vector3> from, to;  // the way of the player here since the last look, from feet to feet
};

// One way in which tasks are done, as "talk to somebody". A feature registers its own in its `Start.cpp`:
//
//   start.Loaded([] { TaskConditions::Register<ReadCondition>(); });
//
// There is one of each: what a task says of it stands in its TaskCondition. Tasks look four times a second whether it
// holds now, for the person who plays here.
class ITaskCondition {
 public:
  virtual ~ITaskCondition() = default;
  virtual std::string_view Id() const = 0;
  virtual std::string_view Icon() const = 0;
  virtual std::string LabelKey() const { return "objectives.cond." + std::string(Id()); }
  // Its rows in the editor of a task. They write into the condition, then call `changed`: the rows are built anew.
  virtual void BuildFields(Node& page, TaskCondition& condition, const Action<>& changed) const = 0;
  virtual bool Met(const TaskCondition& condition, const ObjectiveCheck& check) const = 0;
  // This person can't do it any more, as they may not take a quiz again. No player: who plays here.
  virtual bool Lost(const TaskCondition&, const RoomPlayer* /*player*/) const { return false; }
  virtual std::string TargetOf(const TaskCondition&) const { return {}; }  // where to go for it: see GuideTargets
  virtual std::string Summary(const TaskCondition& condition) const = 0;   // one line
  virtual void Defaults(TaskCondition&) const {}                           // when a task gets this kind
  // The task begins for who plays here: hands them what it takes, as a camera. `isOnly`: no other task is open, so that
  // a quiz may open by itself.
  virtual void Begin(const TaskCondition&, bool /*isOnly*/) const {}
  // A button with this name stands in the task, and opens what it takes. Empty: there is nothing to open.
  virtual std::string OpenKey(const TaskCondition&) const { return {}; }
  virtual void Open(const TaskCondition&) const {}
  // Else the task may say with this text for what, or whom, one has to wait.
  virtual std::string WaitsKey(const TaskCondition&) const { return {}; }
  // Why nobody can do it, as the key of a text for its makers. Empty: they can, as far as one knows.
  virtual std::string Problem(const TaskCondition&) const { return {}; }
  // How much of what it leads to has to be there: one can stand beside a thing that is hidden, but not use it.
  virtual Presence::Is Needs() const { return Presence::Here; }
  virtual Action<> Mend(const TaskCondition&) const { return {}; }  // puts that right; none: in the editor of the task
};

// All ways in which tasks are done, and what their editors are made of.
class TaskConditions {
 public:
  template <std::derived_from<ITaskCondition> T>
  static void Register() {
    Register(std::make_shared<T>());
  }
  static void Register(std::shared_ptr<const ITaskCondition> kind);  // in place of one with the same id
  static const ITaskCondition& Get(std::string_view id);             // "script" for one that isn't known
  static std::vector<const ITaskCondition*> All();                   // as editors offer them

  // ---- rows of editors
  using Options = CreatorPick::Options;
  // What a row asks for. `list` is where its options come from, such as "quizzes": while there are none, the row leads
  // to the tool that makes them.
  struct Field {
    Field(const char* label, std::string_view from = {}) : labelKey(label), list(from) {}
    std::string_view labelKey, list;
  };
  // `noneKey`: one may also choose none, which this text names.
  static void Pick(Node& page, const Field& asked, Options options, const std::string& now,
                   Action<const std::string&> choose, std::string_view noneKey = {});
  // A number of at least 0; what is no number is passed over.
  static void Number(Node& page, std::string_view labelKey, float now, Action<float> typed,
                     std::string_view unitKey = {});
  static std::string NameOf(const Options& options, std::string_view id);  // for summaries
  static void SortByName(Options& options);
  // What is chosen stays among them, though it can't be chosen anew.
  static void Keep(Options& options, std::string_view chosen, const std::string& name);
  // Most `Defaults` use this: what isn't there becomes the first with which people can do it, as `ProblemOf` says; one
  // of this space, if there is any.
  static void Choose(TaskCondition& condition, std::optional<std::string> TaskCondition::* field,
                     const Options& options);
  static constexpr const char* Gone = "check.task.gone";  // the usual problem: it isn't chosen what, or that is gone
  // Why nobody can do it: what its kind says, or that what it leads to stays hidden. Empty: they can.
  static std::string ProblemOf(const TaskCondition& condition);

  // The title that learners read until a maker writes another: "Take a photo of the warning sign". Empty while the
  // target isn't chosen, and where a script says when the task is done.
  static std::string TitleFor(const TaskCondition& condition, std::string_view language);

 private:
  static inline PerRun<std::vector<std::shared_ptr<const ITaskCondition>>> kinds_;
};

}  // namespace Quelt::Creator
