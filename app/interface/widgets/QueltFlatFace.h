#pragma once
#include "engine/scene/Node.h"

namespace Quelt::UI {

// The side of a thing that is read: that of its panel, picture or words. Whoever puts it down wants to see that side.
class QueltFlatFace {
 public:
  static Node* Of(const Node& object);  // none: it looks well from everywhere
  // The rotation, turned half round if the face would look the wrong way. `away` points from the viewer to the object.
  static Quaternion Readable(const Node& object, Quaternion rotation, Vector3 away);
};

}  // namespace Quelt::UI
