#pragma once
class Node;

// The thing, from this node upwards, to which a click would do something now; none if there is none.
Node* ClickableThing(Node* node);
