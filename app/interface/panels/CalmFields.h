#pragma once

class Node;

namespace Quelt::Creator {

// For a row that has a plate already: its fields and drop-downs have an edge only while they are used.
void CalmFields(Node& row);

}  // namespace Quelt::Creator
