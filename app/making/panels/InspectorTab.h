#pragma once
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

// A page of the object panel: something that the chosen thing is or does. Those of features with a block of their own
// derive from `FeatureTab`.
class InspectorTab : public Object {
 public:
  static constexpr float LabelWidth = 120;  // of what stands beside its fields: they begin at one edge on all pages

  virtual std::string_view Id() const = 0;
  virtual std::string_view TitleKey() const = 0;
  virtual bool Applies(const RuntimeMadeObject& object) const = 0;
  static constexpr int Below = 200;          // from this place on, they stand below those that every object has
  virtual int Place() const { return 100; }  // among the tabs: "place" 0, "physics" 10, "look" 20
  virtual bool OpensFirst(const RuntimeMadeObject& object) const { return false; }
  virtual bool HidesPhysics(const RuntimeMadeObject& object) const { return false; }
  virtual void Build(Node& page, RuntimeMadeObject& object) = 0;
  virtual void Tick(RuntimeMadeObject& object) {}  // four times a second, while it is open
  // Everything that the page shows of the object. When this text changes, the page is built anew, but never under a
  // field in use.
  virtual std::string Said(const RuntimeMadeObject& object) const { return {}; }
};

}  // namespace Quelt::Creator
