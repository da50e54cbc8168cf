/*
 * Fades a mark by its distance from the eye: gone up to 2.5 metres, half there at 3.75, whole from
 * 5. Renderers are only touched when that share changes.
 */
#include "app/making/panels/FadesNear.h"

#include "app/space/nodes/ElementText.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

void FadesNear::OnLateFrame() {
  const Camera* view = Camera::Main();
  if (!view) return;
  const Vector3 eye = view->node().position();
  const float solid = Solid(away ? away(eye) : Distance(eye, node().position()));
  if (std::exchange(solid_, solid) == solid) return;
  for (Renderer* part : node().AllBelow<Renderer>()) {
    Overrides values = part->GetOverrides();
    values.Set("_Color", Color{1, 1, 1, solid});
    part->SetOverrides(values);
  }
  // Words don't fade: below 5 metres they are off.
  for (ElementText* words : node().AllBelow<ElementText>()) words->node().SetActive(solid == 1);
}

}  // namespace Quelt::Creator
