#pragma once
#include "app/blocks/pages/EditDeltas.h"
#include "app/blocks/workspace/canvas/BlockEdit.h"

// Changes of a page, as others hear of them.
struct EditPayloads {
  static BatchPayload Of(const BlockEdit& edit);
  static std::vector<std::string> Blocks(const BatchPayload& batch);  // that it changes, or hangs something on
};
