#pragma once
#include <vector>

#include "engine/scene/Node.h"

// What stands in a thing, or on it, goes along when somebody takes that, and stays with it where they put it.
class CarriedAlong {
 public:
  void Take(const Node& thing);    // before it is moved for the first time
  void Follow(const Node& thing);  // it has been moved
  void LetGo();
  bool Has(const Node& part) const;  // a piece of one of them

 private:
  struct Rider {
    Ref<Node> node;
    Vector3 place;  // in the space of the thing
    Quaternion turn;
    bool held = false;
  };
  std::vector<Rider> riders_;
};
