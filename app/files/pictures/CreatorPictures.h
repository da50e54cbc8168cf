#pragma once
#include <string>

#include "base/Task.h"
#include "engine/interface/graphics/Sprite.h"

namespace Quelt::Creator {

// Pictures by their links, for features that draw them their own way. Each is loaded once and shared by all.
// `Own<Sprite> picture = co_await CreatorPictures::Get(link);`
class CreatorPictures {
 public:
  static Task<Own<Sprite>> Get(std::string link);  // none where it can't be had: ask again later
  // For a place where people need it: asks again for a while, as long as there is the place.
  static Task<Own<Sprite>> GetFor(std::string link, Ref<Object> place);
  static void Keep(const std::string& link, const std::string& file);  // just uploaded: shown without a download
};

}  // namespace Quelt::Creator
