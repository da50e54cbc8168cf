#pragma once
#include "app/blocks/language/PageDocument.h"

// Finds endless loops in which nothing takes time: they hold up whoever runs them.
struct ForeverWaitValidator {
  static std::vector<const UnifiedBlock*> Validate(const UnifiedPageDocument& page);
  // Tells the person why a page doesn't start. False: nothing speaks against it.
  static bool Refuse(const UnifiedPageDocument& page);
};
