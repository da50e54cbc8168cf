#pragma once
#include <vector>

class Node;

namespace Quelt::Interactables {

// A thing of the lab and what goes along when somebody takes it: the tubes in a rack, the thermometer in a glass and
// the stopper on it.
class LabRiders {
 public:
  explicit LabRiders(const Node& carried);
  bool Has(const Node& part) const;  // a piece of any of them
  static void Boot();

 private:
  std::vector<const Node*> all_;
};

}  // namespace Quelt::Interactables
