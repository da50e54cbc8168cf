#pragma once
#include "app/classroom/strokes/WhiteboardStroke.h"
#include "engine/scene/Node.h"

namespace Quelt::Whiteboard {

// The simple parts of pens and trays. Those of one colour share their material.
class WhiteboardShapes {
 public:
  static Node& Box(Node& parent, const char* name, Vector3 at, Vector3 size, Ink colour);
  static Node& Rod(Node& parent, const char* name, float along, float diameter, float length, Ink colour);  // along z
};

}  // namespace Quelt::Whiteboard
