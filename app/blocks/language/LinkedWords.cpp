/*
 * Maps the name of a list to the function that words its options; adding the same list again
 * replaces the function.
 */
#include "app/blocks/language/LinkedWords.h"

#include <map>

#include "base/PerRun.h"

namespace {
PerRun<std::map<std::string, LinkedWords::Say, std::less<>>> words;
}

void LinkedWords::Add(std::string_view list, Say say) { (*words)[std::string(list)] = std::move(say); }

const LinkedWords::Say* LinkedWords::Of(std::string_view list) {
  const auto found = words->find(list);
  return found == words->end() ? nullptr : &found->second;
}
