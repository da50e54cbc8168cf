/*
 * Puts together what nested groups say about fading, use and hits. Of walks up the tree at each
 * call and nothing is stored, so a change need only be announced, to the canvas and to the
 * handlers below.
 */
#include "engine/interface/canvas/Group.h"

#include "engine/interface/canvas/Canvas.h"

void Group::OnEnable() {
  if (Canvas* canvas = Canvas::Of(node())) canvas->MarkTrees();
  Changed();
}

void Group::SetAlpha(float alpha) {
  if (alpha == alpha_) return;
  alpha_ = alpha;
  if (!ActiveAndEnabled()) return;
  if (Canvas* canvas = Canvas::Of(node())) canvas->MarkShades();
}

void Group::SetInteractable(bool interactable) {
  if (interactable == interactable_) return;
  interactable_ = interactable;
  if (ActiveAndEnabled()) Changed();
}

// Nobody is told: the search for hits reads it afresh each time.
void Group::SetBlocksHits(bool blocks) { blocksHits_ = blocks; }

void Group::SetIgnoresParents(bool ignores) {
  if (ignores == ignoresParents_) return;
  ignoresParents_ = ignores;
  if (ActiveAndEnabled()) Changed();
}

Group::Sum Group::Of(const Node& node) {
  Sum sum;
  for (const Node* at = &node; at; at = at->parent()) {
    const Group* group = at->Get<Group>();
    if (!group || !group->enabled()) continue;
    sum.alpha *= group->alpha_;
    sum.interactable = sum.interactable && group->interactable_;
    sum.blocksHits = sum.blocksHits && group->blocksHits_;
    // This group still counts, those above it don't: 0.5 here below another 0.5 gives 0.5, not
    // 0.25.
    if (group->ignoresParents_) break;
  }
  return sum;
}

void Group::Changed() {
  if (Canvas* canvas = Canvas::Of(node())) canvas->MarkShades();
  for (GroupHandler* handler : node().AllBelow<GroupHandler>(false)) handler->OnGroupChanged();
}
