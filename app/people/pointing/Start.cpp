/*
 * Sets up pointing when the program starts. Players from the `PC/Player` template get
 * `ThroughOneself`, and before the first scene the other parts boot and answers are registered for
 * the focus and for `InTheWay`. Those answers read the focused interactable and the `Wanted` list
 * anew at each call, so nothing has to be registered again when these change.
 */
#include "app/interface/panels/CreatorModal.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/pointing/InteractableFocus.h"
#include "app/people/pointing/MeantInView.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/Readable.h"
#include "app/people/pointing/ThroughOneself.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartPeoplePointing(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<ThroughOneself>(); }); });
  start.BeforeFirstScene(Readable::Boot);
  start.BeforeFirstScene(MeantInView::Boot);
  start.BeforeFirstScene(QueltOutlineShell::Boot);
  start.BeforeFirstScene([] {
    // A prompt would stick out from behind the window. In a headset, windows hang beside what one uses.
    InteractableFocus::Elsewhere->Add(
        [] { return !DeviceManager::IsHeadset() && Quelt::Creator::CreatorModal::AnyInPlay(); });
    // A thing also counts when what is offered or wanted lies below it in the scene, as a table
    // does for a button on it.
    InTheWay::IsMeant->Add([](const Node& thing) {
      const QueltInteractable* offered = QueltInteractable::Focused();
      return (offered && (offered->Target().IsBelow(thing) || offered->node().IsBelow(thing))) ||
             std::ranges::any_of(*QueltInteractable::Wanted,
                                 [&](const Ref<Node>& wanted) { return wanted && wanted->IsBelow(thing); });
    });
    InTheWay::FeetAsked->Listen(Action<std::vector<Vector3>&>([](std::vector<Vector3>& feet) {
      // A thing's feet are the middle of its drawn area, at its lowest height: from (1, 0.5, 4) to
      // (3, 2, 6) that gives (2, 0.5, 5). An empty area adds none.
      const auto add = [&](const Node& thing) {
        const Bounds area = QueltSight::DrawnArea(&thing);
        const Vector3 middle = area.center();
        if (!area.Empty()) feet.push_back({middle.x, area.min.y, middle.z});
      };
      if (const QueltInteractable* offered = QueltInteractable::Focused()) add(offered->Target());
      for (const Ref<Node>& wanted : *QueltInteractable::Wanted) {
        if (wanted && wanted->shown()) add(*wanted);
      }
    }));
  });
}
