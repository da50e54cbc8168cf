#pragma once
#include "base/Event.h"
#include "base/PerRun.h"

class RuntimeMadeObject;

// Tells what has the names of things in its own words that the maker here is about to give one another name. It has
// that once the room has heard of it: see RuntimeMadeObject::Authored.
struct Renaming {
  static inline PerRun<Event<RuntimeMadeObject&>> Begins;
};
