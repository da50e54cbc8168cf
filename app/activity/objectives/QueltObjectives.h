#pragma once
#include <set>

#include "app/activity/conditions/TaskConditions.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/ObjectiveProgress.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/Absence.h"
#include "app/space/elements/PlacedFeature.h"

namespace Quelt::Creator {

// A list of tasks that people work through in a space: each alone, as a team or all together.
//
// One device keeps each progress: of somebody's own tasks theirs, of a team's or everybody's the one that decides. It
// also sees to time limits and to the end of the list. The others ask it, and show what changes.
class QueltObjectives final : public PlacedMarker<QueltObjectives, ObjectiveBlock> {
 public:
  static constexpr const char* Kind = "objectives";
  // "ob.17" is a person's or everybody's progress, "ob.17.red" a team's. A list that scripts have started stands as
  // "os.17" in the room, or with a person, until they play.
  static constexpr std::string_view ProgressKey = "ob.", StartedKey = "os.";
  static constexpr const char* TurnedToKey = "ol";  // the list that a person has pinned last, for who leads them
  static constexpr int64_t ShownAfterEnd = 15000;   // milliseconds

  std::string Title() const;

  // ---- what happens, told once in the room: by the device that keeps the progress. That one scores and runs scripts.
  struct News {
    QueltObjectives& list;
    const TaskDef* task;              // none: the list as a whole
    int32_t by;                       // who closed it, by their number in the room; 0: nobody, its time was up
    std::vector<RoomPlayer*> people;  // whose list it is
  };
  static inline PerRun<Event<const News&>> TaskStarted, TaskDone, TaskMissed, ListDone, HintShown;
  static inline PerRun<Event<>> Changed;     // lists came, went, or are others now
  static inline PerRun<Event<>> Progressed;  // as the player here sees them

  // ---- how far the player here is, alone or with others
  bool ForMe() const;  // they play
  const ObjectiveProgress& Progress() const { return *mine_->progress; }
  const ObjectiveView& View() const { return mine_->view; }  // good until the frame ends, as is the progress
  bool HintSeen(const TaskDef& task) const { return Progress().IsHinted(task.id); }
  bool Showing() const;
  static QueltObjectives* Pinned();  // the list that they are shown
  static void Pin(const std::string& id);
  static double PinnedAt() { return *pinnedAt_; }
  // One of their tasks asks for something: `AnOpenTaskAsks([&](const TaskCondition& done) { ... })`.
  template <class F>
  static bool AnOpenTaskAsks(F asks) {
    return std::ranges::any_of(Present(), [&](const QueltObjectives* list) {
      return list->ForMe() &&
             std::ranges::any_of(list->View().open, [&](const TaskDef* task) { return asks(task->done); });
    });
  }
  ObjectiveProgress ProgressOf(const RoomPlayer* player) const;  // somebody else's, or their team's
  static int64_t Now();                                          // milliseconds of the room's clock

  // ---- for the player here
  void Start();
  void Complete(const std::string& task);
  void Skip(const std::string& task);
  // ---- for others, as hosts and scripts do. No people: everybody, also those who come later.
  using People = std::optional<std::vector<RoomPlayer*>>;
  static void StartFor(const std::string& list, const People& people);
  // "17/task_1". `by`: who set it off, by their number; 0: nobody.
  static void CompleteFor(std::string_view listAndTask, const People& people, bool skip = false, int32_t by = 0);
  static void AddTaskFor(const std::string& list, std::string_view words, const People& people);
  struct Place {
    std::string_view list, task;
  };
  static std::optional<Place> Split(std::string_view listAndTask);

  static void Boot();
  static void UpdateAll();   // in each frame
  static void UpdateSoon();  // something has happened that tasks may wait for
  void OnBlock() override;
  void OnHidden() override;
  void OnDestroy() override;
  bool HidesMarker() const;  // it stands on words of its own, for its makers alone

 private:
  using Op = ObjectiveProgress::Op;
  using Shared = std::shared_ptr<const ObjectiveProgress>;
  struct Known {  // a progress, as this device has read it
    std::string text;
    Shared progress;  // none: not read yet
    ObjectiveView view;
    int64_t due = 0;  // when who keeps it has to look at it again
  };
  using AllKnown = std::map<std::string, Known, std::less<>>;  // by key
  friend struct ObjectiveMessages;

  // ---- keeping a progress: ObjectiveOps.cpp
  std::string KeyOf(const RoomPlayer* player) const;
  std::vector<RoomPlayer*> PeopleOf(const std::string& key) const;
  bool OwnsProgress() const { return !block().IsShared() || QueltCreatorNet::Decides(); }
  Known& LoadProgress(const std::string& key);
  void Request(Op op);
  void SendOp(const std::string& key, const Op& op, std::optional<int32_t> by = {}) const;
  template <class T>
  static void TellOthers(const std::string& id, const People& people, Op op, int32_t by, const char* notice,
                         const T& message);
  void ApplyOps(const std::string& key, const std::vector<Op>& ops = {});
  bool Advance(ObjectiveProgress& progress, std::vector<Op>& happened) const;
  int64_t DueAt(const Known& known) const;
  void RaiseEvents(const std::string& key, const ObjectiveProgress& progress, const std::vector<Op>& happened);
  static void Log(const News& news, const char* state, const ObjectiveProgress& progress);
  void ApplyDue();
  static bool IsNews(const TaskDef& hinted, const ObjectiveView& view, const ObjectiveProgress& progress);

  // ---- what the player here sees of it
  void Reset();
  void ShowChanges();
  void Announce();
  void ShowClosed(const ObjectiveProgress& before) const;
  void ShowHints(const ObjectiveProgress& before) const;
  static void OnRoomChanged(const RoomTable& changed);
  static void OnPlayerChanged(RoomPlayer* player, const RoomTable& changed);

  // ---- looking after it: ObjectiveUpdate.cpp
  void Update();
  void CheckTasks();
  void BeginTasks();
  void CheckClocks(const TaskDef& task, int64_t now);
  void LogTold(const char* what, const TaskDef& task) const;
  void Guide();
  void StopGuide();
  bool MayAsk(const std::string& what);
  static void ChoosePinned();

  static inline PerRun<std::string> pinned_;
  static inline PerRun<double> pinnedAt_{-1.0};
  static inline PerRun<QueltObjectives*> shown_{nullptr};

  AllKnown known_;
  std::string myKey_, sortsAs_;
  const Known* mine_ = &None();
  static const Known& None();
  Shared seen_;                                         // none: it begins afresh
  std::string announced_;                               // a task, or ObjectivesNews::WholeList
  std::set<std::string, std::less<>> overdue_, begun_;  // tasks that are late, and that were begun here
  std::map<std::string, double> asked_;
  double nextUpdate_ = 0;
  std::optional<Vector3> feet_;  // at the last look
  double closedAt_ = -1000;      // when the person here has done a task of it last
  Live<Own<GuideHandle>> guide_;
  Shared guidedFor_;
  int64_t guideDue_ = 0;
  Live<std::unique_ptr<Absence>> hidden_;  // the marker, while people play
};

}  // namespace Quelt::Creator
