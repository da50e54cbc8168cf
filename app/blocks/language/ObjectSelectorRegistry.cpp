/*
 * Gives each selectable thing a label that no other has, finds things by label, and fills the
 * dropdowns of things. Items enter and leave the registry as they are enabled and disabled, which
 * marks the labels stale; the next question rebuilds them in Labelled. A changed name is noticed
 * only when somebody asks, at most once a frame. Either way ItemsChanged follows a frame later and
 * passes the news on to the dropdowns.
 */
#include "app/blocks/language/ObjectSelectorRegistry.h"

#include <algorithm>

#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/QueltHiddenRecord.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

struct Items {
  std::vector<ObjectSelectorItem*> all;
  // As of the last look: names change without a word.
  std::vector<std::string> names, labels;
  // Holds positions in `all`, so it is good only until an item comes or goes: both set `stale`.
  std::map<std::string, size_t, std::less<>> byLabel;
  int64_t lookedIn = -1;
  bool stale = true, telling = false;
};
PerRun<Items> items;

// Many changes in one frame end in one event: the first call waits, the others return at once. The
// flag falls before the event, so a change that a listener makes is told as well.
Task<> TellSoon() {
  if (std::exchange(items->telling, true)) co_return;
  co_await NextFrame();
  items->telling = false;
  (*ObjectSelectorRegistry::ItemsChanged)();
}

const Items& Labelled() {
  Items& now = *items;
  if (!now.stale && now.lookedIn == Clock::Frame()) return now;
  now.lookedIn = Clock::Frame();
  bool same = !now.stale && std::ranges::equal(now.all, now.names, {},
                                               [](auto* item) -> const std::string& { return item->node().name; });
  if (same) return now;
  // Stale labels come from Register or Unregister, which have told already; only a changed name
  // still needs telling.
  if (!now.stale) TellSoon().Forget();
  now.stale = false;
  now.names.clear();
  now.labels.clear();
  now.byLabel.clear();
  std::map<std::string, int> last;  // the number of the last of that name
  for (size_t i = 0; i < now.all.size(); ++i) {
    const std::string& name = now.names.emplace_back(now.all[i]->node().name);
    std::string label = name;
    // Things named "Box", "Box" and "Box 2", in this order, get "Box", "Box 2" and "Box 2 2". The
    // loop goes on past numbers that another thing's own name has taken.
    for (int& number = last.try_emplace(name, 1).first->second; now.byLabel.contains(label);) {
      label = name + " " + std::to_string(++number);
    }
    now.byLabel[label] = i;
    now.labels.push_back(std::move(label));
  }
  return now;
}

constexpr std::pair<const char*, const char*> ElementLists[]{
    {"scene_objects.audio", "myaudio"}, {"scene_objects.video", "myvideo"}, {"scene_objects.image", "myimage"},
    {"scene_objects.text", "mytext"},   {"scene_objects.pdf", "PDF"},       {"scene_objects.light", "mylight"}};

}  // namespace

void ObjectSelectorItem::OnEnable() { ObjectSelectorRegistry::Register(*this); }

void ObjectSelectorItem::OnDisable() {
  // The highlight has a node of its own, which would stay behind when the item goes.
  SetHighlighted(false);
  ObjectSelectorRegistry::Unregister(*this);
}

void ObjectSelectorItem::SetHighlighted(bool on) {
  if (on && !highlight_) highlight_ = &QueltFocusHighlight::Show(node());
  if (!on && highlight_) Destroy(highlight_->node());
  if (!on) highlight_ = nullptr;
}

void ObjectSelectorRegistry::Register(ObjectSelectorItem& item) {
  items->all.push_back(&item);
  items->stale = true;
  TellSoon().Forget();
}

void ObjectSelectorRegistry::Unregister(ObjectSelectorItem& item) {
  std::erase(items->all, &item);
  items->stale = true;
  TellSoon().Forget();
}

std::vector<Node*> ObjectSelectorRegistry::GetAll() {
  std::vector<Node*> all;
  for (ObjectSelectorItem* item : items->all) all.push_back(&item->node());
  return all;
}

// Numbers are given across all things before `keep` chooses, so a filtered list can show "Box 2"
// without "Box".
std::vector<std::string> ObjectSelectorRegistry::GetDisplayNames(const Keep& keep) {
  const Items& now = Labelled();
  std::vector<std::string> labels;
  for (size_t i = 0; i < now.all.size(); ++i) {
    if (!keep || keep(now.all[i]->node())) labels.push_back(now.labels[i]);
  }
  return labels;
}

std::string ObjectSelectorRegistry::LabelOf(const Node* thing) {
  const Items& now = Labelled();
  const auto item = std::ranges::find(now.all, thing, [](auto* one) -> const Node* { return &one->node(); });
  return item == now.all.end() ? "" : now.labels[static_cast<size_t>(item - now.all.begin())];
}

// The end of the label after the name, with its space: " 2" for "Box 2". Empty for the first of a
// name and for a thing that isn't registered.
std::string ObjectSelectorRegistry::NumberOf(const Node& thing) {
  const std::string label = LabelOf(&thing);
  const Items& now = Labelled();  // the thing may have another name since
  return label.empty() ? "" : label.substr(now.names[now.byLabel.at(label)].size());
}

// Prefers the id, which GetObject also accepts and which doesn't shift when labels are numbered
// anew. Without a thing or an id the label comes back unchanged.
std::string ObjectSelectorRegistry::KeyOf(const std::string& label) {
  const Node* thing = GetObject(label);
  const auto* element = thing ? thing->Get<RuntimeMadeObject>() : nullptr;
  return element && !element->objectApiID.empty() ? element->objectApiID : label;
}

Node* ObjectSelectorRegistry::GetObject(std::string_view selector) {
  if (selector.empty()) return nullptr;
  const Items& now = Labelled();
  // Labels win over ids, and ids over plain names.
  if (auto found = now.byLabel.find(selector); found != now.byLabel.end()) return &now.all[found->second]->node();
  for (ObjectSelectorItem* item : now.all) {
    auto* element = item->node().Get<RuntimeMadeObject>();
    if (element && element->objectApiID == selector) return &item->node();
  }
  // Every name of the last look is itself a label, so this finds only a thing that was renamed
  // later in the same frame.
  for (ObjectSelectorItem* item : now.all) {
    if (item->node().name == selector) return &item->node();
  }
  return nullptr;
}

DropdownList ObjectSelectorRegistry::ListOf(Keep keep) {
  return {.options = [keep = std::move(keep)] { return GetDisplayNames(keep); }, .ofObjects = true};
}

void ObjectSelectorRegistry::RegisterDropdowns() {
  QueltHiddenRecord::Hidden->Listen([](Node& record) {
    // A disabled item leaves the registry through OnDisable, and with it every list.
    if (auto* item = record.Get<ObjectSelectorItem>()) item->SetEnabled(false);
  });
  // Points, paths and zones come after what people see.
  const auto marks = [](Node& thing) {
    const auto* element = thing.Get<RuntimeMadeObject>();
    return element && QueltRecords::HidesWords(*element);
  };
  const auto all = [marks] {
    std::vector<std::string> labels = GetDisplayNames([marks](Node& thing) { return !marks(thing); });
    std::ranges::move(GetDisplayNames(marks), std::back_inserter(labels));
    return labels;
  };
  DynamicDropdownRegistry::Register("scene_objects", {.options = all, .ofObjects = true});
  for (const auto& [list, kind] : ElementLists) {
    DynamicDropdownRegistry::Register(list, ListOf([kind](Node& thing) {
                                        auto* element = thing.Get<RuntimeMadeObject>();
                                        return element && element->mytype == kind;
                                      }));
  }
  ItemsChanged->Listen([] {
    DynamicDropdownRegistry::Changed("scene_objects");
    for (const auto& [list, kind] : ElementLists) DynamicDropdownRegistry::Changed(list);
  });
}
