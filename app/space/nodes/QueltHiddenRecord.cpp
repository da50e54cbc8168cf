/*
 * Switches off the renderers, colliders and words below an element when it is enabled, then
 * repeats this every half second of real time for parts that came later. The Hidden event follows
 * the first pass and isn't raised by the repeats.
 */
#include "app/space/nodes/QueltHiddenRecord.h"

#include "app/space/nodes/ElementText.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"

void QueltHiddenRecord::On(const Component& feature) { feature.node().Need<QueltHiddenRecord>(); }

void QueltHiddenRecord::OnEnable() {
  Hide();
  (*Hidden)(node());
}

void QueltHiddenRecord::OnLateFrame() {
  if (Clock::RealTime() >= *nextCheck_) Hide();
}

void QueltHiddenRecord::Hide() {
  nextCheck_ = Clock::RealTime() + CheckSeconds;
  for (Renderer* shown : node().AllBelow<Renderer>()) shown->SetEnabled(false);
  for (Collider* solid : node().AllBelow<Collider>()) solid->SetEnabled(false);
  for (ElementText* words : node().AllBelow<ElementText>()) words->SetVisible(false);
}
