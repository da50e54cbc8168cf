/*
 * Adds one template for each ready effect, which builds the particle layers below a child named
 * "Effect". Elements of the kind "myeffect" have nothing more to load, so they report themselves
 * built as soon as they are shown.
 */
#include "app/space/effects/ReadyEffects.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Program.h"

void StartSpaceEffects(Start& start) {
  start.Loaded([] {
    for (const ReadyEffects::Effect& effect : ReadyEffects::All())
      ElementTemplates::AddAt("Effects/" + std::string(effect.name),
                              [build = effect.build](Node& element) { build(element.AddChild("Effect")); });
  });
  // All that it shows is in its template.
  start.Loaded([] { ElementKind::Show("myeffect", [](RuntimeMadeObject& element) { element.Built(); }, nullptr); });
}
