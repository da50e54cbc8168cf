/*
 * Works out what kind a placed object counts as and which name people read for it, from its
 * properties, its records and its type. The kind comes from a chain of checks in which the first
 * match wins, so their order is part of the result. The name is built in two steps: first the
 * object's own name, or that of its lamp kind, then the number and the wording for spheres.
 * Nothing here changes the object.
 */
#include "app/making/panels/ObjectKind.h"

#include <algorithm>
#include <set>

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/render/Light.h"

namespace Quelt::Creator {

using Kind = UI::QueltObjectKinds::Kind;

Kind KindOf(const RuntimeMadeObject& object) {
  const QueltElementProps& props = object.Props();
  if (object.env || object.isSceneEnvironment) return Kind::Environment;
  if (props.spawnpoint) return Kind::SpawnPoint;
  // Records are asked before the type: an object with a "point" record is a Point even if its type
  // would make it a Model.
  if (QueltRecords::Read(object, "point")) return Kind::Point;
  if (QueltRecords::Read(object, "path")) return Kind::Path;
  // Models of the catalogue go by the name of surroundings, though they are chairs and lamps.
  const bool model = object.mytype == "UnityObject" || object.mytype == "myenv";
  // Worked out before the checks below because those for words and spheres need it, but sky and
  // "character" still override it.
  const Kind kind = model ? Kind::Model : UI::QueltObjectKinds::Of(object.mytype);
  if (props.IsSky()) return Kind::Skybox;
  if (QueltRecords::Read(object, "character")) return Kind::Character;
  if (kind == Kind::Text && QueltRecords::HidesWords(object)) return Kind::Other;  // nobody sees these words
  // Sky has returned already, so these are the other spheres: a Video becomes Video360, and
  // whatever else is left, even a Model, becomes Image360.
  if (props.IsSphere()) return kind == Kind::Video ? Kind::Video360 : Kind::Image360;
  return kind;
}

// Lamps to which nobody has given a name go by their kind, whatever it is now.
std::string GivenName(const RuntimeMadeObject& object) {
  // Indexed by the light's kind below, so the order must follow that enum: value 1 gives
  // "look.light.park", and a value above 2 would lie past the end.
  constexpr std::string_view Kinds[]{"look.light.sun", "look.light.park", "look.light.street"};
  // Compared after trimming and lowering, so entries must be lower case without outer spaces: "
  // Street Lamp " matches "street lamp".
  static const std::set<std::string, std::less<>> Unnamed{"",
                                                          "light",
                                                          "lights",
                                                          "lumière",
                                                          "lumiere",
                                                          "lumières",
                                                          "lumieres",
                                                          "lamp",
                                                          "lampe",
                                                          "lightprefab",
                                                          "sun",
                                                          "soleil",
                                                          "street lamp",
                                                          "lampadaire",
                                                          "park lamp",
                                                          "bulb",
                                                          "ampoule",
                                                          "new light",
                                                          "directional light",
                                                          "spot light",
                                                          "point light",
                                                          "lumière directionnelle",
                                                          "projecteur",
                                                          "lumière ponctuelle"};
  const auto* light = object.mytype == "mylight" ? object.node().Below<Light>() : nullptr;
  // A name equal to one of the three kind names in any language counts as none, so such a lamp is
  // named anew when its kind changes.
  if (light && (Unnamed.contains(Text::Lower(Text::Trim(object.myName))) || std::ranges::any_of(Kinds, [&](auto key) {
                  return UI::QueltLoc::IsAnyTranslationOf(key, object.myName);
                })))
    return UI::QueltLoc::Get(Kinds[static_cast<size_t>(light->kind)]);
  return ElementName::Shown(object);
}

std::string NameOf(const RuntimeMadeObject& object) {
  const QueltElementProps& props = object.Props();
  // Returns before the name is read: a sky shows neither its own name nor a number.
  if (props.IsSky()) return UI::QueltLoc::Get("objects.named.sky");
  // The number joins the name first, so for spheres it stands inside the translated phrase.
  const std::string name = GivenName(object) + ObjectSelectorRegistry::NumberOf(object.node());
  return props.IsSphere() ? UI::QueltLoc::Get("objects.named.around", {name}) : name;
}

}  // namespace Quelt::Creator
