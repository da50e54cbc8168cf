#pragma once
#include <memory>

#include "app/interface/panels/CreatorUI.h"
#include "app/older/events/QueltEventTrigger.h"

namespace Quelt::Creator {

// The row of one event: what it is, and buttons that start, stop, change and delete it for the whole room. Rows are
// used again for other events.
class TasksListElement final : public Component {
 public:
  static constexpr float Height = 62;
  std::string eventId;

  static TasksListElement& Build(Node& parent);
  void SetData(const QueltEventTrigger& event, int number);
  void FitTo(float width);  // narrow rows have room for the name alone
  void UpdatePlayStopButton(bool started);

  void OnClickListTask() { ListTask(eventId); }
  void OnClickPlayBtn();
  void OnClickStopBtn();
  void OnClickEditEvent();

 private:
  std::vector<QueltContextMenu::Item> Menu();
  static void ListTask(const std::string& id);
  static Task<> AskToDelete(std::string id);
  Ref<Node> does_;
  Ref<Label> number_, taskName_, description_, trigger_, action_;
  Ref<QueltButton> playbtn_, stopbtn_, editBtn_;
};

// The head of a group: its name and size, and buttons that start, stop and fold it.
class EventGroupHeaderUI final : public Component {
 public:
  static constexpr float Height = 52;
  static EventGroupHeaderUI& Build(Node& parent, const Action<const std::string&>& toggle);
  void Setup(const std::string& group, size_t events, bool collapsed);
  const std::string& group() const { return group_; }

 private:
  void Run(bool start);
  std::string group_;
  Ref<Label> groupNameText_;
  Ref<QueltButton> playAllButton_, stopAllButton_, collapseButton_;
};

}  // namespace Quelt::Creator
