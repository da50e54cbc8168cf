/*
 * Collects once, at construction, what is to go out of sight: renderers below the edit presenter,
 * outline shells on root nodes, and renderers below roots with a highlight cage. The members hold
 * the hiding for as long as the object lives, so what appears later is not included.
 */
#include "app/making/editing/together/EditorAway.h"

#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/marks/EditHighlightCage.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "engine/scene/Scene.h"

EditorAway::EditorAway() {
  if (!QueltEditPresenter::Instance) return;
  for (Renderer* handle : QueltEditPresenter::Instance->node().AllBelow<Renderer>()) handles_.emplace_back(*handle);
  for (Node* top : Scenes::Active().roots()) {
    if (auto* outline = top->Get<QueltOutlineShell>()) outlines_.emplace_back(*outline);
    if (!top->Get<Quelt::Editing::EditHighlightCage>()) continue;
    for (Renderer* edge : top->AllBelow<Renderer>()) handles_.emplace_back(*edge);
  }
}
