#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Task.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Which files are on this device already: they come first in lists, and their pictures say so.
class QueltOnDevice {
 public:
  static constexpr const char* BadgeName = "OnDeviceBadge";

  static bool Has(const std::string& link);
  static bool Comes(const std::string& link);               // it is being fetched
  static Task<> WhenHere(std::string link, Action<> then);  // never, if fetching it fails
  // Answers whether that changed the order.
  template <class T, class F>
  static bool LocalFirst(std::vector<T>& items, F linkOf) {
    std::vector<T> here, others;
    bool moved = false;
    for (T& item : items) {
      const bool has = Has(linkOf(item));
      moved = moved || (has && !others.empty());
      (has ? here : others).push_back(std::move(item));
    }
    here.insert(here.end(), std::make_move_iterator(others.begin()), std::make_move_iterator(others.end()));
    items = std::move(here);
    return moved;
  }
  static void Mark(Box* picture, bool on);
};

}  // namespace Quelt::UI
