#pragma once
#include "app/interface/panels/Studio.h"
#include "app/older/events/QueltTriggerEventManager.h"

namespace Quelt::Creator {

class EventsListView;
struct QueltEventTriggerTimed;

// The window in which one changes events and tasks of a scene from before the scripts: all events by their groups, the
// tasks in their order, and beside them the form of one event. For those who may edit scenarios.
class QueltEventsScenariosUiManager final : public Object {
 public:
  static void Boot();
  static bool IsOffered();
  static bool IsOpen();
  static void Toggle();
  static QueltEventsScenariosUiManager& Ensure();

  void Open();
  void Close();
  Studio& studio() const { return *studio_; }
  EventsListView& list() const { return *list_; }

  // The time limit for the next task, in seconds; none where it isn't written, which is then marked.
  std::optional<int> CheckTimeField();
  // Events that are tasks aren't started: they have their turn.
  static void Run(const QueltTriggerEventManager::List& events, bool start);
  void OnClickStartEvents();
  void OnClickStopEvents();
  void OnClickSaveConfirm() { AskToSave().Forget(); }

 private:
  void Build();
  void ShowTab(const char* page);
  void BuildStrip();
  void RefreshGlobalButtonsPermissions();
  void ShowCounts();
  void OfferTasks();
  void RefreshEventsList();
  void AddTaskRow(Node& page, const QueltEventTriggerTimed& task, int number, bool last);
  void ShowSaved();
  Task<> AskToSave();
  Task<> Save();
  static Task<> AskToUnlist(std::string task);

  Own<Studio> studio_;
  Ref<EventsListView> list_;
  Ref<Box> tasks_;
  Ref<TextField> timeField_, tasksSearchField_;
  Ref<Label> totalEventsCountText_;
  Ref<Node> nothing_;
  Ref<QueltButton> startEventsBtn_, showInfoBtn_, launchAllGroupsBtn_, stopAllGroupsBtn_, saveBtn_, addTaskBtn_;
  std::string shownTasks_, seconds_;
  bool saving_ = false;
};

}  // namespace Quelt::Creator
