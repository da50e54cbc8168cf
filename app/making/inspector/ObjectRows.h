#pragma once
#include <functional>

#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

// Rows below the looks of a thing, which lead to what is made for it elsewhere. The feature behind one adds it:
//
//   ObjectRows::Add({"Animate", "animation", "object.animate", &CanMove, {&AnimationPanel::Open}});
class ObjectRows {
 public:
  struct Row {
    std::string name, icon, key;  // `key` names its words; those under the key with ".tip" say what it does
    std::function<bool(const RuntimeMadeObject&)> fits;
    Action<RuntimeMadeObject&> press;
  };
  static void Add(Row row);                                  // one of the same name takes the place of the first
  static std::string Said(const RuntimeMadeObject& object);  // the names of those that fit
  static void Build(Node& page, RuntimeMadeObject& object);
};

}  // namespace Quelt::Creator
