#pragma once
class Node;

// The thing, from this node upwards, to which a click would do something now; none if there is none.
Node* ClickableThing(Node* node);

// A component whose thing does something when it is clicked from near enough.
class ClickedFromNearby {
 public:
  virtual bool OpensFromNearer() = 0;  // now, if one stood nearer

 protected:
  ~ClickedFromNearby() = default;
};
bool ClickableFromNearer(const Node* node);  // or what it is a part of
