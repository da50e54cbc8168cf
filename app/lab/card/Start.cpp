#include "app/lab/card/LabCloseUp.h"
#include "app/lab/card/LabInput.h"
#include "app/lab/core/LabObject.h"
#include "app/space/elements/ApiObjectGrabbable.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

void StartLabCard(Start& start) {
  start.Loaded(&LabCloseUp::Boot);
  start.Loaded([] {
    LabObject::Woken->Listen(Action<LabObject&>([](LabObject& lab) { lab.node().Need<LabInput>(); }));
    ApiObjectGrabbable::Fixed->Add([](const Node& thing) {
      const auto* lab = thing.Get<LabObject>();
      return lab && !lab->PickUp();
    });
  });
}
