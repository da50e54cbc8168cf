/*
 * Registers at program start how elements of the model kinds get their content: Fetch asks for the
 * files, and CreateModel builds from them. It also adds the two animation components to all
 * element templates, so that each element can answer the room's animation calls.
 */
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/ElementTemplates.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/models/ModelClips.h"
#include "app/space/models/ModelParts.h"
#include "engine/scene/Program.h"

namespace {

void Fetch(RuntimeMadeObject& element) {
  // Each cast gives null when the element's data is of another kind or absent, so at most the
  // matching branch applies.
  auto* placed = dynamic_cast<const ElementsEnvironnement*>(element.objectData.get());
  auto* document = dynamic_cast<const TPDocument*>(element.objectData.get());
  const bool whole = document && document->Type == "UnityObject" && !document->isUnityEnvironement;
  if (whole && element.spawnedLink.empty()) return element.Built();  // all of it is in its template
  element.StartContent({element.spawnedLink, placed ? placed->MTLFile.value_or("") : ""});
}

void ShowModels() {
  for (const char* kind : {"myobject", "UnityObject", "mychar", "myenv"})
    ElementKind::Show(kind, Fetch, [](RuntimeMadeObject& element) { element.CreateModel(); });
}

}  // namespace

void StartSpaceModels(Start& start) {
  start.Loaded(ShowModels);
  start.Loaded(ElementTemplates::AddToAll<ModelClips>);
  start.Loaded(ElementTemplates::AddToAll<ModelParts>);
}
