/*
 * Lists events under foldable group heads, keeping row objects just for the entries in view.
 * Changes to events, language, search or folding merely set stale_, and the next late frame turns
 * them into one rebuild of entries_, which holds heads and events with their vertical positions.
 * Each late frame then works out which slice of entries_ meets the viewport and refills pooled
 * rows if the slice, the width or the data changed. Build has to come first, as the frame work
 * relies on view_ and rows_.
 */
#include "app/older/editor/EventsListView.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/older/editor/OlderEventWords.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "base/Text.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Events = QueltTriggerEventManager;

EventsListView& EventsListView::Build(Node& stage) {
  CreatorUI::List list = CreatorUI::Scroll(stage, "Events");
  Factory::Stretch(list.view.node().Need<Box>());
  Factory::Column(list.content, 0, {Margin, Margin, 14, 28}, Align::UpperCenter).SetExpand(false, false);
  Box& rows = Factory::Rect(list.content, "Rows");
  rows.node().Need<LayoutSize>().SetMinWidth(0).SetPreferredWidth(Width).SetFlexibleWidth(0).SetPriority(2);
  return list.view.node().Add<EventsListView>([&](EventsListView& made) {
    made.view_ = list.view;
    made.rows_ = rows;
    // Which event changed doesn't matter: everything is recomputed, but once per frame however
    // many changes arrive.
    Events::Changed->Listen(&made, [&made](const std::string&) { made.stale_ = true; });
    Events::Refilled->Listen(&made, &EventsListView::Refresh);
    QueltLoc::Changed().Listen(&made, &EventsListView::Refresh);
  });
}

void EventsListView::FilterTasksList(std::string_view text) {
  search_ = Text::Trim(text);
  stale_ = true;
}

void EventsListView::ToggleCollapse(const std::string& group) {
  // erase returns 0 if the group wasn't folded, so one call both folds and unfolds.
  if (!collapsed_.erase(group)) collapsed_.insert(group);
  stale_ = true;
}

// ---- what there is

bool EventsListView::Finds(const QueltEventTrigger& event) const {
  if (search_.empty()) return true;
  // The trigger is searched by its stored name and by its shown words; of the steps, the first
  // alone counts.
  std::vector<std::string> words{event.ShownName(), event.ShownDescription(), OlderEventWords::Group(event.Group()),
                                 event.trigger, OlderEventWords::Trigger(event.trigger)};
  if (!event.targetObjects.empty()) {
    words.push_back(event.targetObjects.front().kind);
    words.push_back(OlderEventWords::FirstStep(event));
  }
  return std::ranges::any_of(words, [&](const std::string& word) { return CreatorUI::Finds(word, search_); });
}

void EventsListView::BuildEntries() {
  struct Group {
    std::string name;
    std::vector<Entry> events;
    size_t size = 0;
  };
  std::vector<Group> groups;
  std::unordered_map<std::string_view, size_t> places;
  for (const auto& event : Events::queltEventsList()) {
    // For a known group emplace changes nothing and returns the old place. Events of groups A, B,
    // A get the indexes 0, 1, 0, so groups stand in the order of their first event.
    const auto [place, isNew] = places.emplace(event->Group(), groups.size());
    if (isNew) groups.push_back({event->Group()});
    Group& group = groups[place->second];
    ++group.size;
    // Events that the search drops are counted too: if only the third of a group matches, its
    // number is still 3.
    if (Finds(*event)) group.events.push_back({event, group.name, static_cast<int>(group.size)});
  }
  entries_.clear();
  sizes_.clear();
  float top = 0;
  // Tops only ever grow, which the binary searches in OnLateFrame need. An entry 40 high at 0 puts
  // the next one at 46.
  const auto add = [&](Entry entry) {
    entry.top = top;
    top += entry.Height() + Gap;
    entries_.push_back(std::move(entry));
  };
  for (Group& group : groups) {
    if (group.events.empty()) continue;
    // The number of a head is its index in sizes_, so the head is added before its size.
    add({nullptr, group.name, static_cast<int>(sizes_.size())});
    sizes_.push_back(group.size);
    if (collapsed_.contains(group.name)) continue;
    for (Entry& event : group.events) add(std::move(event));
  }
  rows_->node().Get<LayoutSize>()->SetPreferredHeight(top).SetMinHeight(top);
}

size_t EventsListView::ShownEvents() const {
  return static_cast<size_t>(
      std::ranges::count_if(Events::queltEventsList(), [this](const auto& event) { return Finds(*event); }));
}

// ---- what one sees of it

TasksListElement* EventsListView::RowOf(std::string_view event) const {
  for (const Ref<TasksListElement>& row : taskElementPool_)
    if (row->node().active() && row->eventId == event) return row.Get();
  return nullptr;
}

// The topmost event in view stays where it is, whatever comes or goes above it.
void EventsListView::Rebuild() {
  // Shared ownership keeps the anchor alive when BuildEntries clears entries_.
  std::shared_ptr<const QueltEventTrigger> anchor;
  float before = 0;
  const size_t last = std::min(last_, entries_.size());
  for (size_t i = first_; i < last && !anchor; ++i) {
    anchor = entries_[i].event;
    before = entries_[i].top;
  }
  BuildEntries();
  Box& content = *view_->content();
  const Vector2 scrolled = content.anchoredPosition();
  // At the very top nothing is held in place, so entries added above come into view.
  if (!anchor || scrolled.y < 1) return;
  const auto now =
      std::ranges::find_if(entries_, [&](const Entry& entry) { return entry.event && entry.event->id == anchor->id; });
  if (now == entries_.end() || now->top == before) return;
  Layout::Rebuild(content);
  // An anchor that moved from 200 to 290 takes a scroll position of 210 to 300.
  content.SetAnchoredPosition({scrolled.x, std::max(scrolled.y + now->top - before, 0.0f)});
}

void EventsListView::OnLateFrame() {
  const bool changed = std::exchange(stale_, false);
  if (changed) Rebuild();
  // The new width is stored first, then the previous one is compared with it.
  const bool resized = std::exchange(width_, rows_->width()) != rows_->width();
  const Box& port = *view_->viewport();
  // Corners and heights may differ in scale. A side of 500 between corners at a height of 1000
  // gives 0.5, so a corner difference of 100 means 200 scrolled.
  const float scale =
      std::max(Distance(rows_->Corners()[1], rows_->Corners()[0]) / std::max(rows_->height(), 1.0f), 1e-6f);
  const float top = changed && rows_->height() < 1 ? 0 : (rows_->Corners()[1].y - port.Corners()[1].y) / scale;
  // From the first entry that ends at or below the upper edge to the first that starts at or below
  // the lower one. With entries 40 high, a top of 50 and a port of 100, that is 1 up to, but
  // without, 4.
  const auto begin = std::ranges::lower_bound(entries_, top, {}, [](const Entry& e) { return e.top + e.Height(); });
  const auto end = std::ranges::lower_bound(entries_, top + port.height(), {}, &Entry::top);
  const auto first = static_cast<size_t>(begin - entries_.begin()), last = static_cast<size_t>(end - entries_.begin());
  if (!changed && !resized && first == first_ && last == last_) return;
  first_ = first;
  last_ = std::max(first, last);
  ShowVisible();
}

// One that showed the same before keeps it: the pointer may be on it.
template <class Row, class Make>
Row& EventsListView::Take(std::vector<Ref<Row>>& pool, std::unordered_map<std::string, Row*>& used,
                          const std::string& key, Make make) {
  // Taking the row out of the map keeps it from serving two entries.
  if (const auto same = used.find(key); same != used.end()) {
    Row& row = *same->second;
    used.erase(same);
    return row;
  }
  // Inactive means free, so ShowVisible must switch off the rows out of view before it calls this.
  for (const Ref<Row>& row : pool) {
    if (row->node().active()) continue;
    row->node().SetActive(true);
    return *row;
  }
  pool.emplace_back(make());
  return *pool.back();
}

void EventsListView::ShowVisible() {
  std::unordered_map<std::string, TasksListElement*> rows;
  std::unordered_map<std::string, EventGroupHeaderUI*> heads;
  // These views point into entries_, which must not change before the function ends.
  std::set<std::string_view> events, groups;
  for (size_t i = first_; i < last_; ++i) {
    if (entries_[i].event)
      events.insert(entries_[i].event->id);
    else
      groups.insert(entries_[i].group);
  }
  // Rows out of view are free for others.
  for (const Ref<TasksListElement>& row : taskElementPool_) {
    if (!row->node().active()) continue;
    if (events.contains(row->eventId))
      rows.emplace(row->eventId, row.Get());
    else
      row->node().SetActive(false);
  }
  for (const Ref<EventGroupHeaderUI>& head : groupHeaderPool_) {
    if (!head->node().active()) continue;
    if (groups.contains(head->group()))
      heads.emplace(head->group(), head.Get());
    else
      head->node().SetActive(false);
  }
  const auto put = [this](Node& row, const Entry& entry) {
    Box& box = *row.Get<Box>();
    box.Place(0, 0, width_);
    box.Place(1, entry.top, entry.Height());
  };
  for (size_t i = first_; i < last_; ++i) {
    const Entry& entry = entries_[i];
    if (entry.event) {
      TasksListElement& row = Take(taskElementPool_, rows, entry.event->id,
                                   [&]() -> TasksListElement& { return TasksListElement::Build(*rows_); });
      row.SetData(*entry.event, entry.number);
      row.FitTo(width_);
      put(row.node(), entry);
    } else {
      EventGroupHeaderUI& head = Take(groupHeaderPool_, heads, entry.group, [&]() -> EventGroupHeaderUI& {
        return EventGroupHeaderUI::Build(*rows_, {this, &EventsListView::ToggleCollapse});
      });
      head.Setup(entry.group, sizes_[static_cast<size_t>(entry.number)], collapsed_.contains(entry.group));
      put(head.node(), entry);
    }
  }
}

}  // namespace Quelt::Creator
