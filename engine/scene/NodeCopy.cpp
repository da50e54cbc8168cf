/*
 * Copies a node with everything below it and hangs the copy into a tree. Reserve lists the pieces,
 * Make runs their copy constructors, and Assemble walks the original again to tie the copies
 * together by their place in that list. The original tree must therefore keep its shape from the
 * first step to the last. Copy and CopyHidden then link the result, which keeps its local pose and
 * layer.
 */
#include "engine/scene/Node.h"
#include "engine/scene/Scene.h"

// Copies a tree in two steps: first the memory and the life of every copy, then the copies themselves. So a
// reference can be turned to the copy of what it means while it is copied, whichever comes first.
class NodeCopy {
 public:
  explicit NodeCopy(const Node& original) { Reserve(original); }

  Node& Make(const Node& original, bool hidden) {
    {
      Copying copying;
      for (Piece& piece : pieces_) {
        if (piece.component) {
          piece.component->type().copy(piece.memory, *piece.component);
        } else {
          new (piece.memory) Node(*piece.node);
        }
      }
    }
    // The marks stay until all constructors have run, since a piece may refer to one later in the
    // list.
    for (Piece& piece : pieces_) piece.original->life().copy = nullptr;
    Node& copy = Assemble(original);
    if (hidden) copy.active_ = false;
    return copy;
  }

 private:
  struct Piece {
    const Object* original;
    const Node* node;
    const Component* component;
    void* memory;
  };

  // The Object part need not lie at the start of a component. If it lies 16 bytes in, the life of
  // the copy gets memory + 16, though nothing is built there yet.
  void Prepare(const Object& original, const Node* node, const Component* component, size_t size) {
    void* memory = Pool::Take(size);
    auto offset =
        reinterpret_cast<const char*>(&original) - static_cast<const char*>(dynamic_cast<const void*>(&original));
    Life& life = original.life();
    life.copy = Life::Begin(reinterpret_cast<Object*>(static_cast<char*>(memory) + offset));
    pieces_.push_back({&original, node, component, memory});
  }

  void Reserve(const Node& node) {
    // An estimate: 3 components and 2 children make room for 1 + 3 + 4 = 8 more pieces. The list
    // may still grow.
    pieces_.reserve(pieces_.size() + 1 + node.components_.size() + node.children_.size() * 2);
    Prepare(node, &node, nullptr, sizeof(Node));
    for (const Own<Component>& component : node.components_) {
      Prepare(*component, nullptr, component.Get(), component->type().size);
    }
    for (const Node* child : node.children_) Reserve(*child);
  }

  // Takes the pieces in the order in which they were reserved.
  Node& Assemble(const Node& original) {
    Node& node = *static_cast<Node*>(pieces_[next_++].memory);
    // Set by hand, as the children below are hung up without Link, which would add up the sizes.
    node.treeSize_ = original.treeSize_;
    node.components_.reserve(original.components_.size());
    for (const Own<Component>& from : original.components_) {
      const Piece& piece = pieces_[next_++];
      auto offset =
          reinterpret_cast<const char*>(from.Get()) - static_cast<const char*>(dynamic_cast<const void*>(from.Get()));
      auto* component = reinterpret_cast<Component*>(static_cast<char*>(piece.memory) + offset);
      component->node_ = &node;
      component->type_ = &from->type();
      node.components_.push_back(Own<Component>(component));
    }
    node.children_.reserve(original.children_.size());
    for (const Node* from : original.children_) {
      Node& child = Assemble(*from);
      // Stands for the ownership that Link would take and that Unlink gives back.
      child.AddOwner();
      child.parent_ = &node;
      node.children_.push_back(&child);
    }
    return node;
  }

  std::vector<Piece> pieces_;
  size_t next_ = 0;
};

Node& Node::Copy(Node* parent) const {
  Own<Node> copy(NodeCopy(*this).Make(*this, false));
  copy->Link(parent ? *parent : Scenes::Active().top());
  // Components wake only now, when the whole copy is tied and linked.
  copy->Refresh();
  return *copy;
}

Node& Node::CopyHidden(Node* parent) const {
  Own<Node> copy(NodeCopy(*this).Make(*this, true));
  copy->Link(parent ? *parent : Scenes::Active().top());
  return *copy;
}
