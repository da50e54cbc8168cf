#pragma once

class Node;

namespace Quelt::Creator {

// Makes the buttons of a row as high as the field or the list beside them. Whoever adds one of these to a row calls it.
void FitRow(Node& row);

}  // namespace Quelt::Creator
