#pragma once
#include <string>
#include <vector>

namespace Quelt::Interactables {

// What the card of a lab object says of the substances in it. A component on the object's own node answers.
class ILabContents {
 public:
  virtual std::string ContentsWords() const = 0;             // a line below the readings; empty: none
  virtual std::vector<std::string> HazardCodes() const = 0;  // of the pictograms to show, each once

 protected:
  ~ILabContents() = default;
};

}  // namespace Quelt::Interactables
