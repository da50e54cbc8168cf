/*
 * Fits a thin trigger box to a text so that it can be clicked. The first call creates the child
 * that holds the box; later calls find it by name and only refit it, so Fit must run again when
 * the words change.
 */
#include "app/space/nodes/ClickPlate.h"

#include "app/interface/screen/VisualArea.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/ElementText.h"
#include "engine/physics/Collider.h"

void ClickPlate::Fit(ElementText& words) {
  constexpr float Thick = 4;  // 2 cm, in the units of the words
  Node* place = words.node().Child("Clicks");
  if (!place) {
    place = &words.node().AddChild("Clicks");
    place->Add<ClickPlate>();
    place->Add<EditExcludeFromBounds>();
    place->Add<Collider>().SetTrigger(true);
  }
  const Rect area = VisualArea(*words.label);
  Vector3 size{area.width, area.height, Thick};
  const Node* background = words.node().Child("TextBackground");
  // Takes the larger extent on each axis, so clicks on the background count as well.
  if (background && background->active()) size = Max(size, background->localScale());
  auto& plate = *place->Get<Collider>();
  plate.SetBox({area.center().x, area.center().y, 0}, size);
  // Hidden or empty words take no clicks.
  plate.SetEnabled(words.Visible() && area.width > 0);
}
