#pragma once
#include "engine/scene/Node.h"

// What an element shows of its file now: while another one is on its way, and for good if that can't be had.
class ShownFile final : public Component {
 public:
  bool built = false;
  Ref<Node> model;
  std::string link;  // of the model
  int misses = 0;    // times in a row that it couldn't be had
};
