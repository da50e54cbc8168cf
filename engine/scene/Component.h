#pragma once
#include <concepts>
#include <string>
#include <typeinfo>
#include <vector>

#include "engine/scene/Routine.h"

class Node;
struct ComponentType;

enum class Keep { World, Local };  // which pose stays when a node gets another parent

// Behaviour on a node. Only the handlers that a type overrides are ever called; keep them public.
class Component : public Object {
 public:
  Component() = default;
  Component(const Component& other) : Object(other), enabled_(other.enabled_) {}

  virtual void OnCreate() {}     // once, when its node is first active
  virtual void OnEnable() {}     // each time it becomes active and enabled
  virtual void OnStart() {}      // once, before its first frame
  virtual void OnFrame() {}      // each frame
  virtual void OnLateFrame() {}  // each frame, when animation has written its poses
  virtual void OnStep() {}       // each physics step
  virtual void OnDisable() {}
  virtual void OnDestroy() {}  // once, if it was created
  // Its node's pose in the world changed since it was last read: only make a note, it may change again.
  virtual void OnMoved() {}
  virtual void OnParentChanged(Keep) {}  // the node or one above it has a new parent
  virtual void OnChildrenChanged() {}    // the node's own children: added, removed, reordered, shown or hidden

  // Types that must come earlier or later than others in each frame say so: `static constexpr int Order = -500;`
  static constexpr int Order = 0;

  // The node may be on its way out of memory, but it is always there.
  Node& node() const { return *node_; }
  operator Node&() const { return *node_; }
  bool enabled() const { return enabled_; }
  void SetEnabled(bool enabled);
  bool ActiveAndEnabled() const { return awake_; }  // and nobody holds it with an `Off`
  const ComponentType& type() const { return *type_; }

  // A component that only works after a change rests, and has the change wake it:
  //   void OnCreate() override { label->rewritten.Listen(this, &Fit::Wake); }
  //   void OnLateFrame() override { Measure(), Rest(); }
  void Rest();  // no OnFrame and no OnLateFrame
  void Wake();  // until it rests again; shown anew, it is awake too. In time for the late frame under way

  // Runs the first step at once. On a hidden node nothing is started, and the answer is none.
  Ref<RunningRoutine> Run(Routine routine);
  void StopRoutines();

 private:
  friend class Node;
  friend class NodeCopy;
  friend class FrameList;
  friend class Off;
  friend void Destroy(Component& component);
  friend void DestroyNow(Component& component);
  void CountOff(int by);
  void Refresh();  // brings OnCreate, OnEnable and OnDisable up to date with the node
  void Finish();

  Node* node_ = nullptr;
  Own<Object> keptNode_;  // once it has ended
  const ComponentType* type_ = nullptr;
  std::vector<Own<RunningRoutine>> routines_;
  int32_t slots_[3] = {-1, -1, -1};
  int16_t offs_ = 0;  // that live now
  bool enabled_ = true, created_ = false, awake_ = false, started_ = false, dying_ = false;
};

// Common data of all components of one class.
struct ComponentType {
  enum Handler : uint32_t {
    Create = 1,
    Enable = 2,
    Start = 4,
    Frame = 8,
    LateFrame = 16,
    Step = 32,
    Disable = 64,
    Destroy = 128,
    Moved = 256,
    ParentChanged = 512,
    ChildrenChanged = 1024
  };
  uint32_t id;
  const std::type_info* info;
  size_t size;
  int order;
  uint32_t handlers;
  Component* (*copy)(void* where, const Component& from);

  bool Handles(Handler handler) const { return handlers & handler; }
  std::string Name() const;
  static uint32_t NextId();
  static void MakeRoom(std::vector<int32_t>& casts, uint32_t id);
  template <class T>
  static const ComponentType& Of();
};

// A type may also have something else by the name of Order.
template <class T>
consteval int OrderOf() {
  if constexpr (requires { requires std::same_as<decltype(T::Order), const int>; })
    return T::Order;
  else
    return Component::Order;
}

template <class T>
const ComponentType& ComponentType::Of() {
  static_assert(std::is_copy_constructible_v<T>, "Components are copied with their node: wrap what can't be in Live<>");
  static const ComponentType type = [] {
    ComponentType made{NextId(), &typeid(T), sizeof(T), OrderOf<T>(), 0, nullptr};
    auto note = [&]<class Method>(Handler handler, Method) {
      if constexpr (!std::is_same_v<Method, void (Component::*)()>) made.handlers |= handler;
    };
    note(Create, &T::OnCreate);
    note(Enable, &T::OnEnable);
    note(Start, &T::OnStart);
    note(Frame, &T::OnFrame);
    note(LateFrame, &T::OnLateFrame);
    note(Step, &T::OnStep);
    note(Disable, &T::OnDisable);
    note(Destroy, &T::OnDestroy);
    note(Moved, &T::OnMoved);
    note(ParentChanged, &T::OnParentChanged);
    note(ChildrenChanged, &T::OnChildrenChanged);
    made.copy = [](void* where, const Component& from) -> Component* {
      return new (where) T(static_cast<const T&>(from));
    };
    return made;
  }();
  return type;
}

// The component as a T: a class it derives from or an interface it offers. Quick: worked out once for each pair.
template <class T>
T* As(Component& component) {
  if constexpr (std::same_as<T, Component>) {
    return &component;
  } else {
    constexpr int32_t Unknown = 0, None = 1;  // what is known is even
    static std::vector<int32_t> known;
    uint32_t id = component.type().id;
    if (id >= known.size()) ComponentType::MakeRoom(known, id);
    if (known[id] == Unknown) {
      T* found = dynamic_cast<T*>(&component);
      auto offset = reinterpret_cast<char*>(found) - reinterpret_cast<char*>(&component);
      known[id] = found ? static_cast<int32_t>(offset) * 2 + 2 : None;
    }
    if (known[id] == None) return nullptr;
    return reinterpret_cast<T*>(reinterpret_cast<char*>(&component) + (known[id] - 2) / 2);
  }
}
