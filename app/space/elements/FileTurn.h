#pragma once
#include "app/space/elements/RuntimeMadeObject.h"

// The turn of an element that shows a file: a model, a picture or a sound. The file may be replaced meanwhile, or out
// of reach for a moment: then the element gets another turn.
//
//   const FileTurn turn(element);
//   ...
//   element.Built();
//   turn.End(found);
class FileTurn {
 public:
  explicit FileTurn(RuntimeMadeObject& element) : element_(element), link_(element.spawnedLink) {}
  bool IsStillWanted() const { return element_ && element_->spawnedLink == link_; }
  void End(bool found) const;

 private:
  Ref<RuntimeMadeObject> element_;
  std::string link_;
};
