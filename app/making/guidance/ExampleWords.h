#pragma once
#include <map>
#include <set>

#include "base/Event.h"
#include "base/PerRun.h"
#include "base/data/Json.h"

namespace Quelt::Creator {

// The sentences with which ready-made activities come. Whoever uses one may want others.
class ExampleWords {
 public:
  // How each sentence is said in the other languages.
  using Sentences = std::map<std::string, std::set<std::string, std::less<>>, std::less<>>;
  static constexpr size_t Least = 10;  // shorter ones may be anybody's
  static inline PerRun<Event<Sentences&>> Gathers;
  static bool Has(std::string_view text);
  static bool In(const Json& tree);  // any of its texts, at whatever depth
  // Languages in which a text is still the example's, while it has new words in another.
  static std::set<std::string> LeftBehind(const Json& tree);
};

}  // namespace Quelt::Creator
