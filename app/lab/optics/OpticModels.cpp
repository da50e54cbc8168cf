/*
 * Builds the node trees of the optics bench, one Fill function for each kind, which Register hands
 * to LabKinds under the kind's name. A Fill function hangs drawn objects from one shared plan and
 * pieces made in code below its root, then adds the components that go with them. What an angle
 * turns sits below a node called Turning, while stands, colliders and variants stay on the root.
 * Except for the protractor, that node lies at beam height, and the optic of a mirror, filter,
 * target or block sits on it, so that the surface turns in place.
 */
#include "app/lab/optics/OpticModels.h"

#include "app/lab/core/LabTint.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/core/LabVariant.h"
#include "app/lab/optics/LabLaser.h"
#include "app/lab/optics/LabOptic.h"
#include "app/lab/optics/LabTarget.h"
#include "app/space/looks/DrawnPlan.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/UseWords.h"
#include "engine/physics/Collider.h"

namespace Quelt::Interactables {

namespace {

DrawnPlan& Plan() {
  // Static, so that all models draw from the same plan.
  static PerRun<DrawnPlan> plan{DrawnPlan("lab/optics.json")};
  return plan;
}

Node& Hang(Node& parent, const char* object, Vector3 at = {}) {
  Node& made = Plan().Hang(parent, object);
  // Set even if no place is given: the object then lies at its parent's origin, wherever the plan
  // had put it.
  made.SetLocalPosition(at);
  return made;
}

// A piece that shines, mirrors or changes its colour has a material of its own.
Node& Piece(Node& parent, const char* name, const Own<Mesh>& mesh, Vector3 at, Vector3 size, const Color& colour,
            float metal = 0) {
  Node& piece = parent.AddChild(name);
  piece.SetLocalPose(at, {}, size);
  piece.Add<MeshRenderer>([&](MeshRenderer& drawn) {
    drawn.SetMesh(mesh);
    auto material = Material::Of("Standard/Lit");
    material->SetColor(colour);
    // A piece with any metal is also made smoother. Only the mirror's shine passes a value above 0
    // here.
    material->Set("_Smoothness", metal > 0 ? 0.95f : 0.5f);
    material->Set("_Metallic", metal);
    drawn.SetMaterial(material);
  });
  return piece;
}

void AddBox(Node& root, Vector3 size) {
  // Lifted by half its height, the box stands on the root's origin: one that is 0.15 m high
  // reaches from 0 to 0.15 m.
  root.Add<Collider>([&](Collider& box) { box.SetBox(Up * (size.y / 2), size); });
}

// The part that an angle turns. Its origin is where light meets it.
Node& AddTurning(Node& root) {
  Node& part = root.AddChild("Turning");
  part.SetLocalPosition(Up * OpticModels::BeamHeight);
  // LabTurn sits on the root but is given the part, so that feet, posts and the collider aren't
  // turned with it.
  root.Add<LabTurn>([&](LabTurn& turn) { turn.part = part; });
  return part;
}

void FillLaser(Node& root) {
  Hang(root, "laser foot");
  Node& part = AddTurning(root);
  Hang(part, "Laser_Housing");
  // Lies 0.093 m behind the axis, so its place swings round as the part turns.
  part.AddChild("BeamOrigin").SetLocalPosition(-Forward * 0.093f);
  Hang(part, "Laser_Switch", {0, 0.034f, 0.045f});
  Piece(part, "Laser_LED", Mesh::Sphere(), {0, 0.033f, 0.085f}, One * 0.013f, {0.05f, 0.15f, 0.05f, 1});
  AddBox(root, {0.1f, 0.15f, 0.2f});
  root.Add<LabLaser>();
}

// An invisible shape for the light, where that is simpler than the visible one.
Node& Unseen(Node& parent, const char* name, Vector3 at, Vector3 size) {
  Node& piece = parent.AddChild(name);
  piece.SetLocalPosition(at);
  auto mesh = Make<Mesh>(name);
  // The size goes into the mesh and not into the node's scale, so that children of the piece, such
  // as the drawn obstacles, aren't stretched with it.
  mesh->Append(*Mesh::Box(), Matrix4::Pose({}, {}, size));
  mesh->Changed();
  piece.Add<MeshRenderer>([&](MeshRenderer& renderer) { renderer.SetMesh(mesh); });
  return piece;
}

void FillMirror(Node& root) {
  // Half of the 0.002 m thickness is 0.001 m. Moved back by that much, the box has its front face
  // at z = 0, on the axis about which the mirror turns.
  constexpr Vector3 Size{0.158f, 0.118f, 0.002f}, Behind{0, 0, -0.001f};
  Hang(root, "foot");
  Node& part = AddTurning(root);
  Unseen(part, "Mirror_Surface", Behind, Size);
  part.AddChild("Mirror_Plate").SetLocalPosition(-Forward * 0.0085f);
  Node& full = Hang(part, "Full mirror");
  Piece(full, "Shine", Mesh::Box(), Behind, Size, {0.93f, 0.96f, 0.98f, 1}, 1);
  Hang(part, "Half mirror");  // one sees through it
  root.Add<LabVariant>([](LabVariant& variant) {
    // The right side of each entry is the name of a node hung above, so the two must be changed
    // together.
    variant.param = "reflect";
    variant.map = {"100=Full mirror", "50=Half mirror"};
  });
  part.Add<LabMirrorOptic>();
  AddBox(root, {0.17f, 0.18f, 0.1f});
}

void FillFilter(Node& root) {
  Hang(root, "foot");
  Hang(root, "post");
  Node& part = AddTurning(root);
  Hang(part, "filter frame");
  Node& gel = part.AddChild("Filter_Gel");
  gel.SetLocalScale({0.1f, 0.1f, 0.002f});
  // The renderer has to exist before the tint is added, as the tint takes it as its target.
  auto& sheet = gel.Add<MeshRenderer>([](MeshRenderer& drawn) {
    drawn.SetMesh(Mesh::Box());
    drawn.SetMaterial(Material::Of("Sprites/Default"));
    drawn.shadows = Shadows::Off;
  });
  root.Add<LabTint>([&](LabTint& tint) { tint.target = sheet; });
  part.Add<LabFilterOptic>();
  AddBox(root, {0.12f, 0.17f, 0.12f});
}

void FillTarget(Node& root) {
  Hang(root, "foot");
  Hang(root, "post");
  Node& part = AddTurning(root);
  Hang(part, "Target_Head", -Forward * 0.014f);
  part.AddChild("SensorCentre");
  Node& glow = Piece(part, "Target_Glow", Mesh::Cylinder(), -Forward * 0.0015f, {0.055f, 0.0007f, 0.055f},
                     {0.12f, 0.3f, 0.12f, 1});
  // The cylinder is thin along y. A quarter turn about x makes its flat end look along z, as the
  // front of the target does.
  glow.SetLocalRotation(Quaternion::Around(Right, 90));
  // Around the head, so that one sees from all sides, and in daylight, that light has come.
  Node& rim =
      Piece(part, "Target_Rim", Mesh::Cylinder(), -Forward * 0.008f, {0.136f, 0.002f, 0.136f}, {0.12f, 0.3f, 0.12f, 1});
  rim.SetLocalRotation(Quaternion::Around(Right, 90));
  Piece(part, "Target_Lamp", Mesh::Sphere(), {0, 0.072f, 0.006f}, One * 0.026f, {0.12f, 0.3f, 0.12f, 1});
  part.Add<LabTargetOptic>();
  AddBox(root, {0.12f, 0.17f, 0.12f});
  root.Add<LabTarget>();
}

void FillBlock(Node& root) {
  constexpr float Foot = 0.018f;
  Hang(root, "block foot");
  Node& part = AddTurning(root);
  // Every shape is hung at the same place. Measured from the bench its origin is at 0.018 + 0.06 =
  // 0.078 m; since Turning already lies at 0.11 m, the offset is -0.032 m.
  for (const LabRefractorOptic::Shape& shape : LabRefractorOptic::Shapes())
    Hang(part, (std::string("Block") + shape.piece).c_str(), Up * (Foot + 0.06f - OpticModels::BeamHeight));
  root.Add<LabVariant>([](LabVariant& variant) {
    variant.param = "shape";
    // Made from the same list as the pieces above, so that the two can't differ. A new shape needs
    // a drawn object whose name is Block and its ending.
    for (const LabRefractorOptic::Shape& shape : LabRefractorOptic::Shapes())
      variant.map.push_back(std::string(shape.value) + "=" + shape.piece);
  });
  part.Add<LabRefractorOptic>();
  AddBox(root, {0.2f, 0.14f, 0.2f});
}

void FillObstacle(Node& root) {
  const struct {
    const char *piece, *drawn;
    Vector3 size;
  } sizes[]{{"Obstacle_S", "Drawn S", {0.08f, 0.15f, 0.03f}},
            {"Obstacle_M", "Drawn M", {0.16f, 0.18f, 0.03f}},
            {"Obstacle_L", "Drawn L", {0.3f, 0.2f, 0.03f}}};
  for (const auto& [piece, drawn, size] : sizes) {
    // The unseen box is lifted to stand on the bench, by 0.075 m for the small one. The drawn
    // piece is its child and goes back down by as much, so that its origin is at the bench again.
    const Vector3 middle = Up * (size.y / 2);
    Hang(Unseen(root, piece, middle, size), drawn, -middle);
  }
  root.Add<LabVariant>([](LabVariant& variant) {
    variant.param = "size";
    variant.map = {"S=_S", "M=_M", "L=_L"};
    variant.fitsBody = true;
  });
  root.Add<LabBlockerOptic>();
  // The collider begins with the middle size, 0.16 by 0.18 by 0.03 m.
  AddBox(root, sizes[1].size);
}

void FillRail(Node& root) {
  Hang(root, "rail");
  AddBox(root, {1.2f, 0.025f, 0.07f});
}

// A round sheet to stand things on, with a line for each degree.
Own<Mesh> DegreeLines() {
  constexpr float Rim = 0.118f, High = 0.0016f;
  auto mesh = Make<Mesh>("Degrees");
  std::vector<uint32_t> triangles;
  for (int degree = 0; degree < 360; ++degree) {
    // Tens are asked for first, since they are multiples of five too: 20 gets 0.016 m, 25 gets
    // 0.011 m and 23 gets 0.006 m.
    const float length = degree % 10 == 0  ? 0.016f
                         : degree % 5 == 0 ? 0.011f
                                           : 0.006f,
                half = degree % 10 == 0 ? 0.0006f : 0.00035f;
    const Vector3 out = Quaternion::Around(Up, static_cast<float>(degree)) * Forward, side = Cross(Up, out) * half;
    // Taken before the four corners go in. The line at 2 degrees begins at corner 8, so its
    // triangles are 8, 9, 10 and 8, 10, 11.
    const auto first = static_cast<uint32_t>(mesh->positions.size());
    for (const Vector3 corner :
         {out * (Rim - length) - side, out * Rim - side, out * Rim + side, out * (Rim - length) + side})
      mesh->positions.push_back(corner + Up * High);
    triangles.insert(triangles.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
  }
  mesh->normals.assign(mesh->positions.size(), Up);
  mesh->SetTriangles(std::move(triangles));
  mesh->Changed();
  return mesh;
}

void FillProtractor(Node& root) {
  static PerRun<Own<Mesh>> lines;
  // Built with the first protractor and shared by later ones, as the lines are the same on each.
  if (!*lines) lines = DegreeLines();
  // Not made by AddTurning, because the sheet lies on the bench and not at beam height.
  Node& turning = root.AddChild("Turning");
  Piece(turning, "Protractor_Sheet", Mesh::Cylinder(), Up * 0.0007f, {0.25f, 0.0007f, 0.25f}, {0.97f, 0.96f, 0.9f, 1});
  Piece(turning, "Protractor_Lines", *lines, {}, One, {0.12f, 0.16f, 0.22f, 1});
  for (int degree = 0; degree < 360; degree += 30) {
    constexpr float Finer = 0.1f;
    const Quaternion turned = Quaternion::Around(Up, static_cast<float>(degree));
    Node& holder = turning.AddChild("Number");
    // Laid flat first and then turned to its degree, so that the top of the number points
    // outwards. At 0.002 m it lies above the lines, which are at 0.0016 m.
    holder.SetLocalPose(turned * Forward * 0.092f + Up * 0.002f, turned * Quaternion::Around(Right, 90), One * Finer);
    ElementText& words = ElementText::Build(holder);
    // Ten times the size on a node a tenth as large still looks like 0.12.
    words.SetSize(0.12f / Finer);
    words.SetColor({0.12f, 0.16f, 0.22f, 1});
    // Counts up to 180 on both sides: 150 stays as it is, and 210 becomes 360 - 210 = 150.
    words.SetText(std::to_string(degree > 180 ? 360 - degree : degree));
  }
  root.Add<LabTurn>([&](LabTurn& turn) { turn.part = turning; });
  AddBox(root, {0.25f, 0.004f, 0.25f});
}

}  // namespace

void OpticModels::Register() {
  LabKinds::Build("laser", &FillLaser);
  LabKinds::Build("mirror", &FillMirror);
  UseWords::Add("mirror", "use.mirror");
  UseWords::Add("target", "use.look");
  LabKinds::Build("filter", &FillFilter);
  LabKinds::Build("target", &FillTarget);
  LabKinds::Build("refractor", &FillBlock);
  LabKinds::Build("obstacle", &FillObstacle);
  LabKinds::Build("rail", &FillRail);
  LabKinds::Build("protractor", &FillProtractor);
}

}  // namespace Quelt::Interactables
