#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// Fills a box with the picture behind a link, whole and in its own shape, or so that it covers all of the box. Until
// that is here, and if it never comes, an icon stands in its place.
class CreatorPicture {
 public:
  struct Look {
    float inset = 0, icon = 0;  // icon 0: none
    int longest = 640;          // pixels; 0: as large as it is
    bool covers = false;
  };
  static Image& Show(Node& frame, const std::string& link, const Look& look);
};

}  // namespace Quelt::Creator
