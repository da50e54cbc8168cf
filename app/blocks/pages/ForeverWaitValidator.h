#pragma once
#include "app/blocks/language/PageDocument.h"

// Finds endless loops in which nothing takes time: they hold up whoever runs them.
struct ForeverWaitValidator {
  static std::vector<const UnifiedBlock*> Validate(const UnifiedPageDocument& page);
  static void Tell(const std::vector<const UnifiedBlock*>& loops);  // the person, why a page doesn't start
};
