#pragma once

class Node;

namespace Quelt::UI {

void Repaint(Node& card);  // all that lies on it, after its ground has become another one

}  // namespace Quelt::UI
