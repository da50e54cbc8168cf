/*
 * Swaps chosen materials in the whole scene for adjusted copies while the graphics tier is the
 * headset's, and swaps them back afterwards. Enabling and each tier change lead through Fit to
 * Show, which calls PutOn or TakeOff. Both share the list of copies and the list of replaced
 * material sets.
 */
#include "app/space/surroundings/QueltHeadsetSurfaces.h"

#include "app/interface/screen/QueltGraphicsTier.h"
#include "engine/scene/Scene.h"

void QueltHeadsetSurfaces::OnEnable() {
  QueltGraphicsTier::Changed().Listen(this, &QueltHeadsetSurfaces::Fit);
  Fit();
}

void QueltHeadsetSurfaces::OnDisable() {
  QueltGraphicsTier::Changed().Stop(this);
  Show(false);
}

void QueltHeadsetSurfaces::Fit() { Show(QueltGraphicsTier::CurrentFamily() == QueltGraphicsTier::Headset); }

void QueltHeadsetSurfaces::Show(bool headsetLook) {
  // Acts on a change alone: a second PutOn would record the copies as the originals.
  if (std::exchange(*headsetLook_, headsetLook) == headsetLook) return;
  headsetLook ? PutOn() : TakeOff();
}

void QueltHeadsetSurfaces::PutOn() {
  auto copyOf = [this](const Own<Material>& material) {
    return std::ranges::find(*copies_, material, &std::pair<Own<Material>, Own<Material>>::first);
  };
  for (const Surface& surface : surfaces) {
    // Where a material is listed twice, its first entry counts.
    if (!surface.material || copyOf(surface.material) != copies_->end()) continue;
    Own<Material> copy = surface.material->Copy();
    copy->name = surface.material->name + " (headset)";
    if (copy->Has("_BumpScale")) copy->Set("_BumpScale", surface.normalScale);
    if (copy->Has("_Smoothness")) copy->Set("_Smoothness", surface.smoothness);
    copies_->emplace_back(surface.material, copy);
  }
  for (Renderer* renderer : node().scene().top().AllBelow<Renderer>()) {
    std::vector<Own<Material>> worn = renderer->materials;
    for (Own<Material>& material : worn) {
      if (auto copy = copyOf(material); copy != copies_->end()) material = copy->second;
    }
    if (worn == renderer->materials) continue;
    // After the swap, worn holds the originals, which TakeOff needs.
    std::swap(worn, renderer->materials);
    swapped_->push_back({renderer, std::move(worn)});
  }
}

void QueltHeadsetSurfaces::TakeOff() {
  for (Swapped& one : *swapped_) {
    // The renderer may be gone by now.
    if (one.renderer) one.renderer->materials = std::move(one.materials);
  }
  swapped_->clear();
  copies_->clear();
}
