#pragma once
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/people/pointing/QueltInteractable.h"
#include "base/AnyOf.h"

namespace Quelt::Interactables {

class LabObject;

// Lets people open the card of a lab object: by the prompt above it as they come near, or by a click.
class LabInput final : public Component {
 public:
  // Whether a use means something else, such as the glass into which somebody wants to pour.
  static inline PerRun<AnyOf<LabObject&>> taken;
  static inline PerRun<AnyOf<LabObject&>> idle;  // a use would do nothing, as with the glass that is poured from

  void OnStart() override;
  void OnDestroy() override;
  void Use();
  void Area(Bounds& area);                         // of the object, in the world
  bool OnlyStands() const { return onlyStands_; }  // one can only read its card, and put it somewhere

 private:
  void Available(bool& may);
  void Say();
  bool GivesWay() const;

  bool onlyStands_ = false;
  Ref<QueltInteractable> prompt_;
  Ref<WorldPointerListener> click_;
  Ref<Node> spot_;
  struct Measured {
    Bounds area;
    Vector3 at;
    Quaternion turn;
    double until = 0;
  };
  Live<Measured> measured_;
  Live<double> nextSay_;
};

}  // namespace Quelt::Interactables
