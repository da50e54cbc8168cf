/*
 * Keeps the tree of a scene: what hangs where, what is shown and where it stands. Link and Unlink
 * hang a node up and take it down, with its owner count, the tree sizes above it and Links::count;
 * Refresh then brings the shown flags and the components in line with the new place. World poses
 * are worked out when they are read, and MarkMoved makes them stale for a whole branch. An ending
 * node goes through Finish, which hides it, ends its components and children, and leaves its
 * memory to the Graveyard.
 */
#include "engine/scene/Node.h"

#include <algorithm>

#include "base/PerRun.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Moves.h"
#include "engine/scene/Scene.h"

namespace {
PerRun<uint32_t> lastId;
}

Node::Node(std::string name) : name(std::move(name)), id_(++*lastId) {}

// Parent, children, components and the shown flag are left out. told_ is copied because NodeCopy
// adds the components without Attach, which would gather their handlers.
Node::Node(const Node& other)
    : Object(other),
      name(other.name),
      tag(other.tag),
      layer(other.layer),
      position_(other.position_),
      scale_(other.scale_),
      rotation_(other.rotation_),
      active_(other.active_),
      id_(++*lastId),
      told_(other.told_) {}

Node::~Node() = default;

// ---- making

Node& Node::AddChild(std::string name) {
  Own<Node> child(new Node(std::move(name)));
  child->layer = layer;
  child->Link(*this);
  child->Refresh();
  return *child;
}

// Needs no Refresh: an inactive node is hidden under any parent.
Node& Node::AddHiddenChild(std::string name) {
  Node* child = new Node(std::move(name));
  child->active_ = false;
  child->layer = layer;
  child->Link(*this);
  return *child;
}

void Node::Attach(const Own<Component>& component) {
  components_.push_back(component);
  ++Links::count;
  told_ |= component->type().handlers;
  component->Refresh();
}

void Node::Detach(Component& component) {
  std::erase_if(components_, [&](const auto& own) { return own == &component; });
  ++Links::count;
  // Another component may have the same handler, so the mask is gathered anew instead of clearing
  // the bits of the one that goes.
  told_ = 0;
  for (const auto& own : components_) told_ |= own->type().handlers;
}

// ---- the tree

Node* Node::parent() const { return parent_ && !parent_->scene_ ? parent_ : nullptr; }

Scene& Node::scene() const {
  const Node* top = this;
  while (top->parent_) top = top->parent_;
  Expect(top->scene_, "A destroyed node has no scene: " + name);
  return *top->scene_;
}

// The tree becomes an owner here, until Unlink. A negative index appends, and one past the end is
// cut: 9 in a row of three becomes 3. shown_ stays as it was, so a caller whose node may be shown
// calls Refresh afterwards.
void Node::Link(Node& parent, int index) {
  AddOwner();
  parent_ = &parent;
  ++Links::count;
  size_t at =
      index < 0 ? parent.children_.size() : std::min<size_t>(static_cast<size_t>(index), parent.children_.size());
  parent.children_.insert(parent.children_.begin() + static_cast<ptrdiff_t>(at), this);
  for (Node* above = &parent; above; above = above->parent_) above->treeSize_ += treeSize_;
  MarkMoved();
  parent.TellChildrenChanged();
}

void Node::Unlink() {
  Node* parent = std::exchange(parent_, nullptr);
  if (!parent) return;
  ++Links::count;
  // Search from the end: whole rows are destroyed from their last node.
  auto own = std::find(parent->children_.rbegin(), parent->children_.rend(), this);
  // base() lies one behind the element that a reverse iterator means, hence the step back.
  parent->children_.erase(own.base() - 1);
  for (Node* above = parent; above; above = above->parent_) above->treeSize_ -= treeSize_;
  parent->TellChildrenChanged();
  // Comes last, since this may have been the last owner. Callers that go on using the node hold an
  // Own.
  RemoveOwner();
}

void Node::SetParent(Node* parent, Keep keep) {
  Node* target = parent ? parent : &scene().top();
  if (target == parent_) return;
  Expect(!target->IsBelow(*this), "A node can't stand below itself: " + name);
  Own<Node> held(this);
  // The old pose has to be taken before Unlink: under the new parent the same calls give other
  // values.
  Matrix4 before = world();
  Quaternion turned = rotation();
  Vector3 size = worldScale();
  Unlink();
  Link(*target);
  if (keep == Keep::World) {
    Vector3 above = target->worldScale();
    // The local size is the world size divided by the parent's: 3 under a parent of 2 gives 1.5. A
    // parent flattened to 0 gives 0 instead of a division by zero.
    auto share = [](float own, float parents) { return parents == 0 ? 0 : own / parents; };
    SetLocalPose(target->world().Inverse().Point(before.place()), target->rotation().Inverse() * turned,
                 {share(size.x, above.x), share(size.y, above.y), share(size.z, above.z)});
  }
  Refresh();
  TellParentChanged(keep);
}

void Node::MoveTo(Scene& scene) {
  if (parent_ != &scene.top()) SetParent(&scene.top());
}

void Node::SetLayers(uint8_t number) {
  layer = number;
  for (Node* child : children_) child->SetLayers(number);
}

int Node::index() const {
  if (!parent_) return 0;
  return static_cast<int>(std::find(parent_->children_.begin(), parent_->children_.end(), this) -
                          parent_->children_.begin());
}

// Indexes outside the row are cut to its ends. The others keep their order: in A B C D, B set to 3
// gives A C D B, and D set to 1 gives A D B C.
void Node::SetIndex(int index) {
  if (!parent_) return;
  auto& row = parent_->children_;
  auto from = std::find(row.begin(), row.end(), this);
  auto to = row.begin() + std::clamp<ptrdiff_t>(index, 0, static_cast<ptrdiff_t>(row.size()) - 1);
  if (from == to) return;
  if (from < to) {
    std::rotate(from, from + 1, to + 1);
  } else {
    std::rotate(to, from, from + 1);
  }
  parent_->TellChildrenChanged();
}

bool Node::IsBelow(const Node& other) const {
  for (const Node* node = this; node; node = node->parent_) {
    if (node == &other) return true;
  }
  return false;
}

template <class F>
void Node::Tell(ComponentType::Handler handler, F tell) {
  if (!(told_ & handler)) return;
  // A handler may add or remove components, so the size is read at each turn, and the Own holds
  // the one being called.
  for (size_t i = 0; i < components_.size(); ++i) {
    Own<Component> component = components_[i];
    if (component->type().Handles(handler)) tell(*component);
  }
}

void Node::TellParentChanged(Keep keep) {
  Tell(ComponentType::ParentChanged, [keep](Component& component) { component.OnParentChanged(keep); });
  for (size_t i = 0; i < children_.size(); ++i) children_[i]->TellParentChanged(keep);
}

void Node::TellChildrenChanged() {
  Tell(ComponentType::ChildrenChanged, [](Component& component) { component.OnChildrenChanged(); });
}

// ---- shown or hidden

void Node::SetActive(bool active) {
  if (active == active_) return;
  active_ = active;
  Refresh();
  if (parent_) parent_->TellChildrenChanged();
}

// Stops at a node whose flag doesn't change, so a child that is inactive itself stays hidden when
// its parent is shown. The top node of a scene has no parent and counts as shown through scene_.
void Node::Refresh() {
  bool shown = active_ && !Ended() && (parent_ ? parent_->shown_ : scene_ != nullptr);
  if (shown == shown_) return;
  // First the whole tree, then its components: each of them finds the others in their new state.
  std::vector<Own<Component>> changed;
  auto mark = [&changed](auto& mark, Node& node, bool above) -> void {
    bool now = above && node.active_;
    if (now == node.shown_) return;
    node.shown_ = now;
    changed.insert(changed.end(), node.components_.begin(), node.components_.end());
    for (Node* child : node.children_) mark(mark, *child, now);
  };
  mark(mark, *this, shown);
  for (const Own<Component>& component : changed) {
    if (!component->Ended()) component->Refresh();
  }
}

// ---- ending

void Node::Finish() {
  if (Ended()) return;
  dying_ = true;
  active_ = false;
  // Hides the branch while it is still whole, so components that react to it find their neighbours
  // in place.
  Refresh();
  for (size_t i = 0; i < components_.size(); ++i) Own<Component>(components_[i])->Finish();
  // Goes from the back, where Unlink finds the child at once, and looks at the row anew each time,
  // as ending a child may change it.
  while (!children_.empty()) {
    Own<Node> child(children_.back());
    child->Finish();
    child->Unlink();
  }
  End();
  ++Moves::count;  // what hung on it hangs on nothing now
  components_.clear();
  Graveyard::Bury(Own<Node>(this));
}

void Destroy(Node& node) {
  // Only the first call gets through, so a node is listed once however often it is destroyed. One
  // that is already in Finish isn't listed.
  if (std::exchange(node.dying_, true)) return;
  Graveyard::EndLater(node);
}

void Destroy(Component& component) {
  if (std::exchange(component.dying_, true)) return;
  Graveyard::EndLater(component);
}

void DestroyNow(Node& node) {
  // Unlink gives up the tree's ownership; this one lasts until the function returns.
  Own<Node> keep(&node);
  node.Finish();
  node.Unlink();
}

void DestroyNow(Component& component) {
  Own<Component> keep(&component);
  component.Finish();
  component.node_->Detach(component);
}

// ---- finding

Node* Node::Child(std::string_view path) const {
  size_t slash = path.find('/');
  std::string_view first = path.substr(0, slash);
  for (Node* child : children_) {
    if (child->name != first) continue;
    if (slash == std::string_view::npos) return child;
    // If the rest of the path isn't below this child, the next one of the same name is tried: of
    // two nodes "Row", the one that has "Label" is found.
    if (Node* found = child->Child(path.substr(slash + 1))) return found;
  }
  return nullptr;
}

Node* Node::Find(std::string_view name) const {
  for (Node* child : children_) {
    if (child->name == name) return child;
    if (Node* found = child->Find(name)) return found;
  }
  return nullptr;
}

// A true from `visit` ends the whole walk: Below stops at its first find, AllBelow answers false
// to see everything. Nothing below a hidden node is shown, so its branch can be left out whole.
bool Node::Visit(bool hidden, const void* context, bool (*visit)(const void*, Component&)) const {
  if (!hidden && !shown_) return false;
  for (const Own<Component>& component : components_) {
    if (visit(context, *component)) return true;
  }
  for (const Node* child : children_) {
    if (child->Visit(hidden, context, visit)) return true;
  }
  return false;
}

// ---- the pose

void Node::Place() const {
  world_ = Matrix4::Pose(position_, rotation_, scale_);
  // A root skips the unseen top node. For others, the parent's world() makes those above fresh
  // first, which MarkMoved relies on.
  if (parent_ && !parent_->scene_) world_ = parent_->world() * world_;
  fresh_ = true;
}

void Node::SetLocalPose(Vector3 position, Quaternion rotation, Vector3 scale) {
  if (position == position_ && rotation == rotation_ && scale == scale_) return;
  position_ = position;
  rotation_ = rotation;
  scale_ = scale;
  MarkMoved();
}

// Reading a pose also reads those above it, so a node that is not fresh has no fresh ones below.
void Node::MarkMoved() {
  // Until the pose is read again, further changes neither count nor call OnMoved: ten moves in a
  // row without a reading are told once.
  if (!fresh_) return;
  fresh_ = false;
  ++Moves::count;
  if (told_ & ComponentType::Moved) {
    for (const Own<Component>& component : components_) {
      if (component->type().Handles(ComponentType::Moved)) component->OnMoved();
    }
  }
  for (Node* child : children_) child->MarkMoved();
}

Quaternion Node::rotation() const {
  Quaternion turned = rotation_;
  for (const Node* above = parent_; above && !above->scene_; above = above->parent_) {
    turned = above->rotation_ * turned;
  }
  return turned;
}

// Turning the axes back takes the rotation out: with scale (2, 1, 1) and a quarter turn about Up,
// the Right axis is 2 long in another direction, and turned back its x is 2. Reading one
// coordinate instead of the length keeps the sign of a mirrored axis.
Vector3 Node::worldScale() const {
  const Matrix4& matrix = world();
  Quaternion back = rotation().Inverse();
  return {(back * matrix.Direction(Right)).x, (back * matrix.Direction(Up)).y, (back * matrix.Direction(Forward)).z};
}

void Node::SetPosition(Vector3 position) {
  Node* above = parent();
  SetLocalPosition(above ? above->world().Inverse().Point(position) : position);
}

void Node::SetRotation(Quaternion rotation) {
  Node* above = parent();
  SetLocalRotation(above ? above->rotation().Inverse() * rotation : rotation);
}
