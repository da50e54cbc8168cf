/*
 * Puts an element's properties onto the components below its node. Apply reads the text, Adopt
 * stores the result and Wear dresses whatever is there, so Wear can run again for parts that
 * arrive later.
 */
#include "app/space/elements/QueltElementTraits.h"

#include "app/space/elements/ElementText.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/render/Light.h"

void QueltElementTraits::Apply(Node& element, std::string_view properties) {
  element.Need<QueltElementTraits>().Adopt(QueltElementProps::Read(properties));
}

void QueltElementTraits::Adopt(QueltElementProps props) {
  Props = std::move(props);
  Wear();
}

void QueltElementTraits::Wear() {
  for (ElementText* text : node().AllBelow<ElementText>()) {
    // Where people arrive concerns the makers of a space, not its visitors.
    text->label->node().SetActive(!Props.spawnpoint);
    // Size 0 and an empty colour leave what the text already has.
    if (Props.size > 0) text->SetSize(Props.size);
    if (!Props.colour.empty()) text->SetColor(Props.Words());
  }
  // A `drawOrder` of 5 counts as 1 and gives 10.
  if (auto* picture = node().Below<SpriteRenderer>()) picture->order = std::clamp(Props.drawOrder, -1, 1) * 10;
  for (Light* light : node().AllBelow<Light>()) {
    if (Props.lightRange > 0) light->range = Props.lightRange;
    light->SetEnabled(!Props.lightOff);
    // At 60 degrees and a softness of 0.3 the inner angle is 42.
    if (light->kind == Light::Kind::Spot) light->inner = light->angle * (1 - std::clamp(Props.lightSoft, 0.0f, 1.0f));
  }
  WearMedia();
}
