/*
 * Builds a room out of stretched boxes and offers it to makers as a tile. Register stores Fill as
 * a template and adds the tile, whose action places that template at the chosen spot; both go by
 * the same template name, so they have to change together.
 */
#include "app/classroom/props/WhiteRoom.h"

#include "app/classroom/props/QueltBakedSpace.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/space/elements/ElementTemplates.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

namespace {

constexpr const char *Template = "Spaces/White room", *Name = "spaces.whiteRoom";  // stored elements name the first

void AddBox(Node& room, const char* name, Vector3 middle, Vector3 size, const Own<Material>& material) {
  Node& part = room.AddChild(name);
  // The size is the node's scale. Mesh and collider keep their own measure and are stretched
  // alike, so what one sees is also what one bumps into.
  part.SetLocalPose(middle, {}, size);
  part.Add<MeshRenderer>([&](MeshRenderer& drawn) {
    drawn.SetMesh(Mesh::Box());
    drawn.SetMaterial(material);
  });
  part.Add<Collider>([](Collider& box) { box.SetBox({}, One); });
}

void Fill(Node& room) {
  constexpr float Half = 4, High = 3, Thick = 0.1f, Door = 1.4f, Floor = 0.02f;  // metres
  const auto paint = [](Color colour) {
    auto material = Material::Of("Standard/Lit");
    material->SetColor(colour);
    material->Set("_Smoothness", 0.2f);
    return material;
  };
  const Own<Material> white = paint({0.95f, 0.94f, 0.92f, 1}), floor = paint({0.8f, 0.79f, 0.76f, 1});
  // The middle lies at 0.02 - 0.05 = -0.03, so the top is 2 cm above the origin and the rest sinks
  // below it.
  AddBox(room, "Floor", Up * (Floor - Thick / 2), {2 * Half, Thick, 2 * Half}, floor);
  AddBox(room, "Ceiling", Up * (High + Thick / 2), {2 * Half, Thick, 2 * Half}, white);
  const Vector3 along{2 * Half, High, Thick}, across{Thick, High, 2 * Half};
  AddBox(room, "Back", {0, High / 2, Half}, along, white);
  AddBox(room, "Left", {-Half, High / 2, 0}, across, white);
  AddBox(room, "Right", {Half, High / 2, 0}, across, white);
  // The front is two pieces with the way out between them: each is 4 - 0.7 = 3.3 wide with its
  // middle at 2.35 to either side, so it reaches from 0.7 to 4 and leaves 1.4 open.
  constexpr float Wide = Half - Door / 2;
  for (const float side : {-1.0f, 1.0f})
    AddBox(room, "Front", {side * (Door + Wide) / 2, High / 2, -Half}, {Wide, High, Thick}, white);
  Node& points = room.AddChild("Points");
  // On top of the floor, not at the origin, which lies inside it.
  points.AddChild("Spawn").SetLocalPosition({0, Floor, 0});
  room.Add<QueltBakedSpace>([&](QueltBakedSpace& space) { space.Points = points; });
}

}  // namespace

void WhiteRoom::Register() {
  using Quelt::Creator::CreatorEdit;
  ElementTemplates::AddAt(Template, &Fill);
  ToolboxTiles::Add({.id = "whiteRoom",
                     .icon = "meeting_room",
                     .key = Name,
                     .place =
                         [](CreatorEdit::Spot spot) {
                           return PrefabPhotonSpawnManager::Place(
                               Template, Quelt::UI::QueltLoc::Get(Name),
                               {spot.place, Quaternion::Around(Up, spot.heading), One});
                         },
                     .where = [] { return CreatorEdit::NewSpot(); }});  // things stand in it
}
