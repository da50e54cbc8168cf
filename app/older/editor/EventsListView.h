#pragma once
#include <set>
#include <unordered_map>

#include "app/older/editor/TasksListElement.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

// All events of the scene by their groups. Only the rows in view are built, and they are used again: a thousand events
// cost no more than a dozen. A change moves and refills rows in place, so what one is about to click stays where it is.
class EventsListView final : public Component {
 public:
  static constexpr float Width = 1010, Gap = 6, Margin = 24;
  static EventsListView& Build(Node& stage);

  void Refresh() { stale_ = true; }  // with the next frame
  void FilterTasksList(std::string_view text);
  void ToggleCollapse(const std::string& group);
  TasksListElement* RowOf(std::string_view event) const;  // if it is in view
  size_t ShownEvents() const;                             // that the search finds, also those of folded groups

  void OnLateFrame() override;

 private:
  struct Entry {
    std::shared_ptr<const QueltEventTrigger> event;  // none: the head of its group
    std::string group;
    int number = 0;  // of events: their place in the group
    float top = 0;
    float Height() const { return event ? TasksListElement::Height : EventGroupHeaderUI::Height; }
  };
  void Rebuild();
  void BuildEntries();
  void ShowVisible();
  bool Finds(const QueltEventTrigger& event) const;
  template <class Row, class Make>
  Row& Take(std::vector<Ref<Row>>& pool, std::unordered_map<std::string, Row*>& used, const std::string& key,
            Make make);

  Ref<ScrollView> view_;
  Ref<Box> rows_;
  std::vector<Entry> entries_;
  std::vector<size_t> sizes_;  // of the groups, in the order of their heads
  std::vector<Ref<TasksListElement>> taskElementPool_;
  std::vector<Ref<EventGroupHeaderUI>> groupHeaderPool_;
  std::set<std::string> collapsed_;
  std::string search_;
  size_t first_ = 0, last_ = 0;  // the entries that are in view
  float width_ = 0;
  bool stale_ = true;
};

}  // namespace Quelt::Creator
