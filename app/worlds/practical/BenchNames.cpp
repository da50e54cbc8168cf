/*
 * Shows the name of a bench thing in a tooltip once the pointer has rested on it for the dwell
 * time. Each late frame climbs from the pointed node to the direct child of this node, so a part
 * of a machine counts as the machine. A change of thing hides the tooltip and restarts the wait.
 * Only a desktop gets the area, and without it no frame goes further.
 */
#include "app/worlds/practical/BenchNames.h"

#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/scene/Clock.h"

using namespace Quelt::UI;

void BenchNames::OnCreate() {
  if (DeviceManager::IsDesktop())
    area_ = QueltUIFactory::Rect(Quelt::Creator::CreatorUI::Canvas("BenchNames", 0, false), "Thing");
}

void BenchNames::OnDestroy() {
  if (area_) Destroy(*area_->node().parent());
}

void BenchNames::OnDisable() { Rest(nullptr); }

void BenchNames::Rest(Node* thing) {
  // Hides only what was announced from here, so a tooltip shown by something else stays.
  if (std::exchange(says_, false)) QueltTooltipLayer::Hide();
  thing_ = thing;
  since_ = Clock::RealTime();
}

void BenchNames::Say(const Node& thing) {
  const std::string key = "practical.name." + thing.name;
  const Camera* eye = QueltViewer::Camera();
  if (!eye || !QueltLoc::Exists(key)) return;
  const Rect seen = QueltSight::OnScreen(*eye, QueltSight::DrawnArea(&thing));
  const float unit = Canvas::Of(area_->node())->Scale();
  area_->SetAnchors({0, 0}).SetPivot({0, 0});
  area_->SetAnchoredPosition(Vector2{seen.x, seen.y} / unit).SetSize(Vector2{seen.width, seen.height} / unit);
  QueltTooltipLayer::Show(QueltLoc::Get(key), *area_);
}

void BenchNames::OnLateFrame() {
  if (!area_) return;
  Node* thing = QueltInteractable::Pointed();
  while (thing && thing->parent() != &node()) thing = thing->parent();
  if (thing_.Get() != thing) return Rest(thing);
  if (!thing || says_ || Clock::RealTime() - since_ < QueltTooltipWatch::Dwell) return;
  // Set before Say, so that a thing without a text is tried once, not on every frame.
  says_ = true;
  Say(*thing);
}
