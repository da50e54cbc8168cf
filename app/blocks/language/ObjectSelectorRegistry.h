#pragma once
#include <functional>

#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

class QueltFocusHighlight;

// Makes a thing of the space one that blocks can name. Every element has one.
class ObjectSelectorItem final : public Component {
 public:
  void SetHighlighted(bool on);  // while people pick one in the space
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<QueltFocusHighlight> highlight_;
};

// The things that blocks can name, each with a label of its own: Cube, Cube 2. Labels are those of this device alone:
// others are told a thing by its key (SceneTargets.h).
class ObjectSelectorRegistry {
 public:
  using Keep = std::function<bool(Node& thing)>;
  static std::vector<Node*> GetAll();  // in the order in which they came
  static std::vector<std::string> GetDisplayNames(const Keep& keep = {});
  static std::string LabelOf(const Node* thing);
  static std::string NumberOf(const Node& thing);  // what its label adds to its name: " 2", or nothing
  // As blocks keep a thing of this label: by its id in the backend, so that it may be renamed.
  static std::string KeyOf(const std::string& label);
  static Node* GetObject(std::string_view selector);  // by its label, its id in the backend, or its name
  static inline PerRun<Event<>> ItemsChanged;         // a frame after things came, went or were renamed

  // A list of those that have a component: `DynamicDropdownRegistry::Register("scene_objects.dice",
  // ObjectSelectorRegistry::ListOf([](Node& thing) { return thing.Get<DiceRoller>() != nullptr; }))`.
  static struct DropdownList ListOf(Keep keep);
  static void RegisterDropdowns();

 private:
  friend class ObjectSelectorItem;
  static void Register(ObjectSelectorItem& item);
  static void Unregister(ObjectSelectorItem& item);
};
