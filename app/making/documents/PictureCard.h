#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A card of the library for what one knows by its picture. The picture reaches the card's edges; its name and a line
// about it stand below.
struct PictureCard {
  Box& card;
  Image& picture;  // a lit stage, for whatever the section shows on it
  static PictureCard Build(Node& place, std::string name, std::string_view title, std::string_view line);
  // An image on the stage. It has no colour until its picture is there.
  Image& AddImage(float margin = 0) const;
};

}  // namespace Quelt::Creator
