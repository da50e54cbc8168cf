#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Pictures to choose from, each above its name. Whoever uses it says which one is marked.
class QueltLookGallery final : public Component {
 public:
  struct Entry {
    std::string key, labelKey, thumb;  // a picture's path among what comes with the program; none: a plain tile
  };
  struct Size {
    Vector2 cell{108, 88};
    float picture = 60;
  };
  static QueltLookGallery& Build(Node& parent, const std::vector<Entry>& entries, Size size,
                                 Action<const std::string&> picked);
  void Choose(std::string_view key);  // one that no tile has leaves all unmarked

 private:
  std::vector<std::pair<std::string, Ref<Node>>> tiles_;
};

}  // namespace Quelt::Creator
