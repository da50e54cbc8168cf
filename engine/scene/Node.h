#pragma once
#include <span>
#include <string_view>

#include "base/Math.h"
#include "engine/scene/Component.h"

class Scene;

// A thing in a scene: a name, a place, children, and components that make it do something.
class Node final : public Object {
 public:
  std::string name, tag;
  uint8_t layer = 0;
  void SetLayers(uint8_t number);  // its own, and that of all below

  // ---- making
  // A new component wakes inside the call if the node is active; `fill` sets what it needs first.
  template <std::derived_from<Component> T>
  T& Add();
  template <std::derived_from<Component> T, std::invocable<T&> F>
  T& Add(F fill);
  Node& AddChild(std::string name);
  Node& AddHiddenChild(std::string name);  // inactive: to be filled in before it wakes
  // The copy takes over components, values and children; references within the tree point into the copy.
  // Without a parent it becomes a root of the active scene.
  Node& Copy(Node* parent = nullptr) const;
  Node& CopyHidden(Node* parent = nullptr) const;

  // ---- the tree
  Node* parent() const;
  Scene& scene() const;
  std::span<Node* const> children() const { return children_; }
  void SetParent(Node* parent, Keep keep = Keep::World);  // none makes it a root of its scene
  void MoveTo(Scene& scene);                              // as one of its roots
  int index() const;                                      // among the parent's children
  void SetIndex(int index);
  int TreeSize() const { return treeSize_; }  // itself included
  bool IsBelow(const Node& other) const;      // or is it
  uint32_t id() const { return id_; }         // unique in the run, rising

  // ---- shown or hidden
  bool active() const { return active_; }
  bool shown() const { return shown_; }  // it and everything above it is active
  void SetActive(bool active);

  // ---- finding; a node comes before its children, hidden ones are found too unless said otherwise
  Node* Child(std::string_view path) const;  // "Row/Label"
  Node* Find(std::string_view name) const;   // anywhere below
  template <class T>
  T* Get() const;
  template <class T>
  T& Need();  // gets it or adds it
  template <class T>
  T* Above(bool hidden = true) const;  // on the node itself or above
  template <class T>
  T* Below(bool hidden = true) const;  // on the node itself or below
  template <class T>
  std::vector<T*> AllBelow(bool hidden = true) const;
  std::span<const Own<Component>> components() const { return components_; }

  // ---- the pose
  Vector3 localPosition() const { return position_; }
  Quaternion localRotation() const { return rotation_; }
  Vector3 localScale() const { return scale_; }
  void SetLocalPosition(Vector3 position) { SetLocalPose(position, rotation_, scale_); }
  void SetLocalRotation(Quaternion rotation) { SetLocalPose(position_, rotation, scale_); }
  void SetLocalScale(Vector3 scale) { SetLocalPose(position_, rotation_, scale); }
  void SetLocalPose(Vector3 position, Quaternion rotation, Vector3 scale);
  const Matrix4& world() const {
    if (!fresh_) Place();
    return world_;
  }
  Vector3 position() const { return world().place(); }
  Quaternion rotation() const;
  Vector3 worldScale() const;  // per axis, as far as turned and stretched parents let one say so
  void SetPosition(Vector3 position);
  void SetRotation(Quaternion rotation);
  Vector3 forward() const { return rotation() * Forward; }

  ~Node() override;

 private:
  friend class Component;
  friend class NodeCopy;
  friend class Scene;
  friend class Scenes;
  friend void Destroy(Node& node);
  friend void DestroyNow(Node& node);
  friend void DestroyNow(Component& component);

  explicit Node(std::string name);
  Node(const Node& other);
  void Attach(const Own<Component>& component);
  void Detach(Component& component);
  void Link(Node& parent, int index = -1);
  void Unlink();
  void Refresh();  // shows or hides the tree as the parent and its own flag say
  void Finish();
  void MarkMoved();
  void Place() const;
  template <class F>
  void Tell(ComponentType::Handler handler, F tell);  // its own components
  void TellParentChanged(Keep keep);                  // and to all below
  void TellChildrenChanged();
  bool Visit(bool hidden, const void* context, bool (*visit)(const void*, Component&)) const;

  Node* parent_ = nullptr;
  std::vector<Node*> children_;
  std::vector<Own<Component>> components_;
  Scene* scene_ = nullptr;  // set on the topmost, unseen node of a scene
  Vector3 position_, scale_ = One;
  Quaternion rotation_;
  mutable Matrix4 world_;
  mutable bool fresh_ = false;
  bool active_ = true, shown_ = false, dying_ = false;
  uint32_t id_;
  uint32_t told_ = 0;  // the handlers that any of its components has
  int treeSize_ = 1;
};

// Takes effect when the frame ends: until then it still exists, is listed and found. Hide it first where that
// would be seen.
void Destroy(Node& node);
void Destroy(Component& component);
// Every reference to it reads as none when the call returns.
void DestroyNow(Node& node);
void DestroyNow(Component& component);

template <std::derived_from<Component> T>
T& Node::Add() {
  return Add<T>([](T&) {});
}

template <std::derived_from<Component> T, std::invocable<T&> F>
T& Node::Add(F fill) {
  auto component = Make<T>();
  component->node_ = this;
  component->type_ = &ComponentType::Of<T>();
  fill(*component);
  Attach(component);
  return *component;
}

template <class T>
T* Node::Get() const {
  for (const Own<Component>& component : components_) {
    if (T* found = As<T>(*component)) return found;
  }
  return nullptr;
}

template <class T>
T& Node::Need() {
  T* found = Get<T>();
  return found ? *found : Add<T>();
}

template <class T>
T* Node::Above(bool hidden) const {
  for (const Node* node = this; node; node = node->parent_) {
    if (!hidden && !node->shown_) continue;
    if (T* found = node->Get<T>()) return found;
  }
  return nullptr;
}

template <class T>
T* Node::Below(bool hidden) const {
  T* found = nullptr;
  auto visit = [&found](Component& component) { return (found = As<T>(component)) != nullptr; };
  Visit(hidden, &visit, [](const void* context, Component& component) {
    return (*static_cast<const decltype(visit)*>(context))(component);
  });
  return found;
}

template <class T>
std::vector<T*> Node::AllBelow(bool hidden) const {
  std::vector<T*> all;
  auto visit = [&all](Component& component) {
    if (T* found = As<T>(component)) all.push_back(found);
    return false;
  };
  Visit(hidden, &visit, [](const void* context, Component& component) {
    return (*static_cast<const decltype(visit)*>(context))(component);
  });
  return all;
}
