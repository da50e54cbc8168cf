/*
 * Builds dice from nothing but a list of corners. MakeDie scales the corners, finds the planes
 * that enclose them, collects the corners of each face and numbers the faces; Get keeps the
 * finished shape for the run. Build adds a mesh and written numbers to a node, and Showing turns a
 * die by the same face numbers, so what is written and what lies on top agree. The order of
 * corners and faces matters throughout, above all for the die with four sides.
 */
#include "app/lab/devices/LabDieShapes.h"

#include <map>

#include "base/PerRun.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Renderer.h"

namespace Quelt::Interactables {

namespace {

using Shape = LabDieShapes::Shape;
using Face = LabDieShapes::Face;

// The golden ratio, which sets the proportions of the bodies with 12 and 20 faces.
constexpr float Phi = 1.618034f;

// A corner of a prism: on a circle about the vertical, `degrees` from x towards z.
Vector3 OnRing(float degrees, float height) {
  return {std::cos(degrees * ToRadians), height, std::sin(degrees * ToRadians)};
}

std::vector<Vector3> Corners(int sides) {
  std::vector<Vector3> all;
  // Three rectangles that cross at right angles; their proportions decide which body it becomes.
  const auto rectangles = [&](float small, float large) {
    // Four pairs of signs times three rectangles make twelve corners.
    for (const float a : {1.0f, -1.0f}) {
      for (const float b : {1.0f, -1.0f}) {
        all.push_back({0, a * small, b * large});
        all.push_back({a * small, b * large, 0});
        all.push_back({a * large, 0, b * small});
      }
    }
  };
  switch (sides) {
    // Every other corner of a cube.
    case 4: return {{1, 1, 1}, {1, -1, -1}, {-1, 1, -1}, {-1, -1, 1}};
    case 8: return {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
    case 10: {
      constexpr float Tip = 0.99457425f, Zigzag = 0.105f;  // so that the four corners of a face lie in one plane
      all = {{0, Tip, 0}, {0, -Tip, 0}};
      // Five corners above and five below the middle, the lower ones turned by 36 degrees. With
      // the two tips that makes twelve.
      for (int i = 0; i < 5; ++i) {
        const float at = 72 * static_cast<float>(i);
        all.push_back(OnRing(at, Zigzag));
        all.push_back(OnRing(at + 36, -Zigzag));
      }
      return all;
    }
    case 12:
      // The bits of j choose the signs, so j = 5 gives (-1, 1, -1). These eight corners of a cube
      // and the twelve of the rectangles make twenty.
      for (int j = 0; j < 8; ++j) all.push_back({j & 1 ? -1.0f : 1.0f, j & 2 ? -1.0f : 1.0f, j < 4 ? 1.0f : -1.0f});
      rectangles(1 / Phi, Phi);
      return all;
    default: rectangles(1, Phi); return all;
  }
}

// Three corners span a face when all others lie on one side of them.
std::vector<Vector3> HullNormals(const std::vector<Vector3>& corners) {
  // Leaves room for rounding, or corners in the plane itself would count as lying beside it.
  constexpr float Apart = 1e-4f;
  std::vector<Vector3> found;
  for (size_t i = 0; i < corners.size(); ++i) {
    for (size_t j = i + 1; j < corners.size(); ++j) {
      for (size_t k = j + 1; k < corners.size(); ++k) {
        const Vector3 across = Cross(corners[j] - corners[i], corners[k] - corners[i]);
        // Three corners in one line span no plane.
        if (across.LengthSquared() < 1e-8f) continue;
        const Vector3 normal = across.Unit();
        const float plane = Dot(normal, corners[i]);
        const auto beyond = [&](float side) {
          return std::ranges::any_of(corners, [&](Vector3 p) { return side * (Dot(normal, p) - plane) > Apart; });
        };
        const bool before = beyond(1);
        // Corners on both sides mean that the plane cuts through the body.
        if (before && beyond(-1)) continue;
        // If other corners lie in front of the normal it points into the body, and is turned
        // round.
        const Vector3 outward = before ? -normal : normal;
        // A face with more than three corners is found several times: a pentagon has ten sets of
        // three. Only its first normal is kept.
        if (std::ranges::none_of(found, [&](Vector3 known) { return Dot(known, outward) > 0.9999f; }))
          found.push_back(outward);
      }
    }
  }
  return found;
}

// The face opposite each corner, in the order of the corners.
std::vector<Vector3> OppositeCorners(const std::vector<Vector3>& normals, const std::vector<Vector3>& corners) {
  // Entry i belongs to corner i. NumberFaces gives both the number i + 1, and Showing relies on it
  // when it picks a face by its index.
  std::vector<Vector3> sorted;
  for (const Vector3 corner : corners)
    sorted.push_back(*std::ranges::max_element(normals, {}, [&](Vector3 normal) { return Dot(normal, -corner); }));
  return sorted;
}

// Needs at least one corner, as it divides by their number.
Vector3 CenterOf(const std::vector<Vector3>& corners) {
  Vector3 sum;
  for (const Vector3 corner : corners) sum = sum + corner;
  return sum / static_cast<float>(corners.size());
}

Face MakeFace(Vector3 normal, const std::vector<Vector3>& vertices, float& distance) {
  // The corners are at most 1 from the middle, so no projection on a unit normal is below -1.
  distance = -1;
  for (const Vector3 vertex : vertices) distance = std::max(distance, Dot(normal, vertex));
  Face face{.normal = normal, .corners = {}};
  for (const Vector3 vertex : vertices) {
    // The tolerance takes in all corners of the face in spite of rounding.
    if (Dot(normal, vertex) > distance - 0.001f) face.corners.push_back(vertex);
  }
  // The first corner sets angle zero. Middle and axes are taken before the sort, which changes
  // what stands at index 0.
  const Vector3 middle = CenterOf(face.corners), axis = (face.corners[0] - middle).Unit(), side = Cross(normal, axis);
  // Puts the corners in order around the middle. MeshOf joins neighbours in the list, so without
  // this its triangles would cross.
  std::ranges::sort(face.corners, {},
                    [&](Vector3 corner) { return std::atan2(Dot(corner - middle, side), Dot(corner - middle, axis)); });
  return face;
}

void NumberFaces(Shape& shape) {
  std::vector<Face>& faces = shape.faces;
  // This body has no opposite faces, so its corners carry the numbers.
  if (shape.sides == 4) {
    for (int i = 0; i < 4; ++i) faces[static_cast<size_t>(i)].number = i + 1;
    shape.vertexNumbers = {1, 2, 3, 4};
    return;
  }
  int next = 1;
  for (Face& face : faces) {
    if (face.number) continue;
    Face* opposite = nullptr;
    for (Face& other : faces) {
      if (&other != &face && !other.number && Dot(other.normal, face.normal) < -0.999f) opposite = &other;
    }
    face.number = next;
    // With eight sides the first face gets 1 and its opposite 8, the next pair 2 and 7.
    if (opposite) opposite->number = shape.sides + 1 - next;
    // Steps over numbers already given to an opposite face.
    do ++next;
    while (std::ranges::find(faces, next, &Face::number) != faces.end());
  }
}

Shape MakeDie(int sides) {
  Shape shape{.sides = sides, .faces = {}, .vertices = Corners(sides), .vertexNumbers = {}};
  float farthest = 0;
  for (const Vector3 vertex : shape.vertices) farthest = std::max(farthest, vertex.Length());
  // With the farthest corner at 1, Build can set the size by scale alone.
  for (Vector3& vertex : shape.vertices) vertex = vertex / farthest;
  std::vector<Vector3> normals = HullNormals(shape.vertices);
  // Has to happen before the faces are made, since their order comes from the normals.
  if (sides == 4) normals = OppositeCorners(normals, shape.vertices);
  // No face can be farther out than the farthest corner, so 1 is a safe start for the minimum.
  shape.inradius = 1;
  for (const Vector3 normal : normals) {
    float distance = 0;
    shape.faces.push_back(MakeFace(normal, shape.vertices, distance));
    shape.inradius = std::min(shape.inradius, distance);
  }
  NumberFaces(shape);
  return shape;
}

// Each face has corners of its own, so that the edges are sharp.
Own<Mesh> MeshOf(const Shape& shape) {
  auto mesh = ::Make<Mesh>("LabDie" + std::to_string(shape.sides));
  std::vector<uint32_t> indices;
  for (const Face& face : shape.faces) {
    const auto first = static_cast<uint32_t>(mesh->positions.size());
    for (const Vector3 corner : face.corners) {
      mesh->positions.push_back(corner);
      mesh->normals.push_back(face.normal);
    }
    // A fan around the first corner, which works because faces are convex and their corners
    // sorted. A pentagon gives 0-1-2, 0-2-3 and 0-3-4.
    for (uint32_t k = 1; k + 1 < face.corners.size(); ++k)
      indices.insert(indices.end(), {first, first + k, first + k + 1});
  }
  mesh->SetTriangles(std::move(indices));
  mesh->Changed();
  return mesh;
}

// All numbers of a die stand on one canvas, so that they are drawn at once.
class FaceNumbers {
 public:
  // The canvas is scaled by 0.01, so everything placed on it is divided by Unit to come out in
  // radii of the die. Text of size 4.2 becomes 42 on the canvas and 0.42 of the radius.
  explicit FaceNumbers(Node& die) : canvas_(die.AddHiddenChild("Numbers")) {
    canvas_.Add<Canvas>([](Canvas& canvas) { canvas.SetKind(Canvas::Kind::World); });
    canvas_.SetLocalScale(One * Unit);
    canvas_.Need<Box>().SetSize({1 / Unit, 1 / Unit});
  }
  // `size` is in tenths of the die's radius.
  void Write(const std::string& text, Vector3 at, Vector3 outward, Vector3 upward, float size) {
    // Lifted a little, or the number would lie in the same plane as the face and flicker.
    constexpr float Above = 0.004f;  // the face
    Node& place = canvas_.AddChild("n" + text);
    place.Need<Box>().SetSize({1 / Unit, 1 / Unit});
    Label& label = place.Add<Label>();
    label.SetSize(size * 0.1f / Unit).SetBold(true).SetWrap(false).SetTags(false).SetText(text);
    label.SetAlign(AlignX::Center, AlignY::Middle);
    label.SetColor({0.08f, 0.10f, 0.14f, 1});
    label.pointerTarget = false;
    place.SetLocalPose((at + outward * Above) / Unit, Quaternion::Looking(-outward, upward), One);
  }
  void Show() { canvas_.SetActive(true); }

 private:
  static constexpr float Unit = 0.01f;
  Node& canvas_;
};

void WriteNumbers(const Shape& shape, Node& die) {
  FaceNumbers numbers(die);
  const float size = shape.sides < 9 ? 4.2f : shape.sides <= 12 ? 3.4f : 2.6f;
  for (const Face& face : shape.faces) {
    const Vector3 middle = CenterOf(face.corners);
    if (shape.vertexNumbers.empty()) {
      std::string text = std::to_string(face.number);
      if (face.number == 6 || face.number == 9) text += '.';  // or nobody knows which of them it is
      numbers.Write(text, middle, face.normal, face.corners[0] - middle, size);
      continue;
    }
    // Each face of this die shows three numbers, a bit over halfway to the corners and upright
    // towards them. A corner thus has the same number on all faces that meet there.
    for (const Vector3 corner : face.corners) {
      // Searching for the exact value works because the corners of a face are unchanged copies of
      // the vertices.
      const auto vertex = static_cast<size_t>(std::ranges::find(shape.vertices, corner) - shape.vertices.begin());
      numbers.Write(std::to_string(shape.vertexNumbers[vertex]), middle + (corner - middle) * 0.55f, face.normal,
                    corner - middle, 2.2f);
    }
  }
  numbers.Show();
}

struct Made {
  std::map<int, Shape> shapes;
  std::map<int, Own<Mesh>> meshes;
  Own<Material> body;
};
PerRun<Made> made;

}  // namespace

const Shape& LabDieShapes::Get(int sides) {
  // Finding the faces tries every set of three corners, 1140 of them for twelve sides, so it is
  // done once for each number of sides. A map keeps its entries in place, so the references handed
  // out stay valid as others are added.
  const auto known = made->shapes.find(sides);
  return known != made->shapes.end() ? known->second : made->shapes.emplace(sides, MakeDie(sides)).first->second;
}

Quaternion LabDieShapes::Showing(int sides, int number, float yaw) {
  const std::vector<Face>& faces = Get(sides).faces;
  // Stays upright if no face has the number, and then only the yaw applies.
  Vector3 top = Up;
  if (sides == 4) {
    // The corner with this number is opposite the face at that index, so the face has to point
    // down.
    top = -faces[static_cast<size_t>(std::clamp(number - 1, 0, 3))].normal;
  } else {
    for (const Face& face : faces) {
      if (face.number == number) top = face.normal;
    }
  }
  // The right-hand turn comes first: it brings the number up, and the yaw about the vertical
  // leaves it there.
  return Quaternion::Around(Up, yaw) * Quaternion::Between(top, Up);
}

Node& LabDieShapes::Build(int sides, Node& parent, float size) {
  const Shape& shape = Get(sides);
  Own<Mesh>& mesh = made->meshes[sides];
  // Dice with the same number of sides share one mesh.
  if (!mesh) mesh = MeshOf(shape);
  Node& die = parent.AddHiddenChild("d" + std::to_string(sides));
  // The shape has radius 1, hence half the size: 0.135 metres gives a scale of 0.0675.
  die.SetLocalScale(One * (size / 2));
  die.Add<MeshRenderer>([&](MeshRenderer& shown) {
    shown.SetMesh(mesh);
    shown.SetMaterial(Body());
  });
  WriteNumbers(shape, die);
  // Shown only when mesh, material and numbers are complete.
  die.SetActive(true);
  return die;
}

const Own<Material>& LabDieShapes::Body() {
  // A change to this material shows on every built die.
  Own<Material>& body = made->body;
  if (!body) {
    body = ::Make<Material>(Shader::Lit(), "LabDieBody");
    body->SetColor({0.96f, 0.96f, 0.94f, 1});
    body->Set("_Smoothness", 0.62f);
    body->Set("_Metallic", 0.0f);
  }
  return body;
}

}  // namespace Quelt::Interactables
