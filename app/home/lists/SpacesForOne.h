#pragma once
#include <set>
#include <string>

#include "base/PerRun.h"

// Ready-made spaces in which everybody is alone: `SpacesForOne::Scenes->insert("practical")`.
struct SpacesForOne {
  static inline PerRun<std::set<std::string>> Scenes;
};
