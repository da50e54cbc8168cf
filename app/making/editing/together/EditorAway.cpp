#include "app/making/editing/together/EditorAway.h"

#include "app/making/editing/QueltEditPresenter.h"

EditorAway::EditorAway() {
  if (!QueltEditPresenter::Instance) return;
  for (Renderer* handle : QueltEditPresenter::Instance->node().AllBelow<Renderer>()) handles_.emplace_back(*handle);
}
