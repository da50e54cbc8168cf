#pragma once
#include <vector>

#include "app/blocks/pages/PageManager.h"
#include "base/Task.h"

// Starts several pages as one: each hears what the first scripts of the others send.
struct PagesTogether {
  static Task<> Start(std::vector<Own<PageData>> pages, bool validate = false);
};
