/*
 * Builds a canvas with a pointer tester on a node of its own, in the kept or the active scene. The
 * scaler has to be set before Adopt, which takes its reference as the size to divide by the user's
 * factor.
 */
#include "app/interface/screen/QueltOverlay.h"

#include "app/interface/screen/QueltUiScale.h"
#include "engine/interface/canvas/HitTester.h"

namespace Quelt::UI {

Canvas& MakeOverlay(std::string name, int order, bool keep) {
  Node& node = (keep ? Scenes::Kept() : Scenes::Active()).Add(std::move(name));
  Canvas& canvas = node.Add<Canvas>([&](Canvas& made) {
    made.SetScaler({Canvas::Scaling::Match, {1920, 1080}});
    made.SetOrder(order);
  });
  node.Add<PointerTester>();
  QueltUiScale::Adopt(&canvas);
  return canvas;
}

}  // namespace Quelt::UI
