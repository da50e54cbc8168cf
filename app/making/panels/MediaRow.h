#pragma once
#include <string>

#include "base/Action.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// A picture or a film in a list of such: how it looks, its number, and a button that takes it out.
class MediaRow {
 public:
  static void Add(Node& list, const std::string& link, bool film, int number, std::string_view removeTip,
                  const Action<>& remove);
};

}  // namespace Quelt::Creator
