/*
 * Tells whether a visual can appear at all: its canvas and those above must be enabled, its group
 * not faded out, and no box from it upwards offstage.
 */
#include "engine/interface/canvas/Seen.h"

#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/canvas/Visual.h"

bool IsSeen(const Visual& visual) {
  const Canvas* canvas = visual.canvas();
  if (!canvas || Quiet::Hides(*canvas) || Group::Of(visual.node()).alpha <= 0) return false;
  for (; canvas; canvas = canvas->Above()) {
    if (!canvas->ActiveAndEnabled()) return false;
  }
  for (const Node* at = &visual.node(); at; at = at->parent()) {
    if (const Box* box = at->Get<Box>(); box && box->offstage()) return false;
  }
  return true;
}
