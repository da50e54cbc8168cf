#include "app/making/panels/ObjectKind.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

using Kind = UI::QueltObjectKinds::Kind;

Kind KindOf(const RuntimeMadeObject& object) {
  const QueltElementProps& props = object.Props();
  if (object.env || object.isSceneEnvironment) return Kind::Environment;
  if (props.spawnpoint) return Kind::SpawnPoint;
  if (QueltRecords::Read(object, "point")) return Kind::Point;
  if (QueltRecords::Read(object, "path")) return Kind::Path;
  // Models of the catalogue go by the name of surroundings, though they are chairs and lamps.
  const bool model = object.mytype == "UnityObject" || object.mytype == "myenv";
  const Kind kind = model ? Kind::Model : UI::QueltObjectKinds::Of(object.mytype);
  if (props.IsSky()) return Kind::Skybox;
  if (props.IsSphere()) return kind == Kind::Video ? Kind::Video360 : Kind::Image360;
  return kind;
}

std::string NameOf(const RuntimeMadeObject& object) {
  const QueltElementProps& props = object.Props();
  if (props.IsSky()) return UI::QueltLoc::Get("objects.named.sky");
  const std::string name = UI::QueltDefaultNames::Show(object.myName.empty() ? object.node().name : object.myName);
  return props.IsSphere() ? UI::QueltLoc::Get("objects.named.around", {name}) : name;
}

}  // namespace Quelt::Creator
