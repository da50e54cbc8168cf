/*
 * Copies what the records of cameras, texts and lights say onto the components below their
 * elements. ShowPlainElements registers one function for each kind with `ElementKind`. Each of
 * them does nothing if the component is absent or the record is of another type.
 */
#include "app/space/elements/PlainElements.h"

#include "app/interface/kit/QueltTheme.h"
#include "app/space/elements/ElementKind.h"
#include "app/space/elements/LightSystem.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SavedElements.h"
#include "app/space/nodes/ElementText.h"
#include "base/Text.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"

using Quelt::UI::QueltTheme;

namespace {

float FloatOf(const std::optional<std::string>& text) { return SavedElement::toFloat(text); }

void ShowCamera(RuntimeMadeObject& element) {
  auto* camera = element.node().Below<Camera>();
  auto* record = dynamic_cast<const TPCamera*>(element.objectData.get());
  if (!camera || !record) return;
  camera->node().name = record->Nom.value_or("");
  camera->fieldOfView = FloatOf(record->Fov);
  camera->near = FloatOf(record->Near);
  camera->far = FloatOf(record->Far);
}

// A colour that can't be read leaves the present one, while words and size are set in any case.
void ShowText(RuntimeMadeObject& element) {
  auto* text = element.node().Below<ElementText>();
  auto* record = dynamic_cast<const TPTexte*>(element.objectData.get());
  if (!text || !record) return;
  text->SetText(record->Text.value_or(""));
  if (auto color = QueltTheme::TryHex(record->Couleur.value_or(""))) text->SetColor(*color);
  text->SetSize(FloatOf(record->Taille));
}

void ShowLight(RuntimeMadeObject& element) {
  struct Sort {
    std::string_view name;
    Light::Kind kind;
  };
  // Names are in capitals because the record's type is raised to capitals before the search.
  // Ambient and hemisphere lights are shown as suns; they are not among the types that LightSystem
  // can number.
  static constexpr Sort sorts[] = {{"AMBIENTLIGHT", Light::Kind::Sun},    {"DIRECTIONALLIGHT", Light::Kind::Sun},
                                   {"HEMISPHERELIGHT", Light::Kind::Sun}, {"POINTLIGHT", Light::Kind::Lamp},
                                   {"RECTAREALIGHT", Light::Kind::Lamp},  {"SPOTLIGHT", Light::Kind::Spot}};
  auto* light = element.node().Below<Light>();
  auto* record = dynamic_cast<const Lumiere*>(element.objectData.get());
  if (!light || !record) return;
  light->node().name = record->Nom.value_or("");
  const std::string type = Text::Upper(record->Type.value_or(""));
  // With an unknown type the light keeps its kind, colour, intensity and range; angle and
  // direction are still handled below.
  if (auto sort = std::ranges::find(sorts, type, &Sort::name); sort != std::end(sorts)) {
    light->kind = sort->kind;
    if (auto color = QueltTheme::TryHex(record->Color.value_or(""))) light->color = *color;
    light->intensity = FloatOf(record->Intensity);
    light->range = FloatOf(record->Distance);  // a sun may become a lamp
  }
  // Records hold degrees times pi, so 188.5 becomes about 60. Zero or less leaves the angle as it
  // is.
  if (const float angle = FloatOf(record->Angle); angle > 0) light->angle = angle / Pi;
  // Has to come last: it chooses the pitch by the kind set above and replaces an angle below 1
  // degree.
  LightSystem::Aim(*light);
}

}  // namespace

void ShowPlainElements() {
  ElementKind::Show("mycamera", ShowCamera);
  ElementKind::Show("mytext", ShowText);
  ElementKind::Show("mylight", ShowLight);
}
