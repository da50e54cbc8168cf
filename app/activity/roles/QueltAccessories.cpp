/*
 * Builds wearable pieces from meshes made in code and hangs them on the bones of a body. A
 * registry leads from an id to a function that measures the body at rest, takes a shape from
 * Shell, Dome, Arc or the engine's box and cylinder, and calls Hang for each piece. Hang turns a
 * place on the resting body into a pose within the bone, so that the piece follows the bone from
 * then on. Shapes made here are cached and shared, which is why colour belongs to the renderer and
 * not to the mesh.
 */
#include "app/activity/roles/QueltAccessories.h"

#include <map>

#include "base/PerRun.h"
#include "engine/render/Renderer.h"

namespace Quelt::Creator {

namespace {

using Key = std::vector<int>;

// Meshes by what they were made from, to the millimetre: people of one size share them.
template <class F>
Own<Mesh> Cached(const char* kind, std::initializer_list<float> measures, F make) {
  // There is one map for each type of F, and nothing here takes a mesh out again. A mesh is shared
  // by whoever asked for it, so changing it later would change it for them all.
  static PerRun<std::map<std::pair<std::string, Key>, Own<Mesh>>> made;
  Key key;
  // 0.2304 and 0.2296 both become 230 and share the mesh that was made first. Degrees are rounded
  // to a thousandth in the same way.
  for (const float measure : measures) key.push_back(static_cast<int>(std::lrint(measure * 1000)));
  Own<Mesh>& mesh = (*made)[{kind, std::move(key)}];
  if (!mesh) {
    mesh = make();
    mesh->name = kind;
    mesh->Changed();
  }
  return mesh;
}

Color Darker(Color colour, float by) { return {colour.r * (1 - by), colour.g * (1 - by), colour.b * (1 - by), 1}; }

constexpr Color CardWhite{0.95f, 0.97f, 0.98f, 1}, Reflective{0.86f, 0.88f, 0.9f, 1}, Signal{0.85f, 1, 0.2f, 1};

// How much narrower a shell may be at its top than at its foot, with room for all that the body has between them.
float Taper(const Body& body, float from, float to, float middle, float radius) {
  constexpr int Samples = 8;
  constexpr float Free = 0.012f, Least = 0.6f;
  float taper = Least;
  // Begins at 3 of 8, since the division by the squared share grows without bound towards the foot
  // and would be by zero at 0.
  for (int i = 3; i <= Samples; ++i) {
    const float share = static_cast<float>(i) / Samples, height = Lerp(from, to, share);
    const float reach = std::max(body.FrontAt(height) - middle, middle - body.BackAt(height)) + Free;
    // Shell scales by 1 + (taper - 1) * share * share; this solves it for the taper that just
    // clears the body. With a radius of 0.2, a reach of 0.15 at the top asks for 0.75, and 0.17
    // halfway up only for 0.4, so 0.75 wins.
    taper = std::max(taper, 1 + (reach / radius - 1) / (share * share));
  }
  return std::min(taper, 1.0f);
}

void WearVest(Wardrobe& wardrobe, bool signal) {
  constexpr float Foot = 0.06f, Top = 0.86f;
  const Body& body = wardrobe.body;
  const Body::Range depth = body.Depth(Foot, Top);
  // With shoulders of 0.4 and half a depth of 0.11, rz is 0.13 and rx is max(0.22, 0.156) + 0.01 =
  // 0.23. The opening counts to either side of the front, so 18 degrees leave a gap of 36 at the
  // foot, and 22 more on each side make it 80 at the upper edge.
  const float rz = depth.half() + 0.02f, rx = std::max(0.55f * body.shoulders, 1.2f * rz) + 0.01f,
              height = (Top - Foot) * body.torso, opening = signal ? 10 : 18,
              taper = Taper(body, Foot, Top, depth.middle(), rz);
  const Vector3 base = body.At(body.Spine(Foot), 0, 0, depth.middle());
  const Color colour = signal ? Lerp(wardrobe.tint, Signal, 0.55f) : wardrobe.tint;
  const Quaternion facing = body.Facing();
  wardrobe.Hang(
      signal ? "hivis" : "vest",
      QueltAccessories::Shell({rx, rz, height, opening, 360 - opening, 0.012f, taper, 36, signal ? 16.0f : 22.0f}),
      colour, body.chest, base, facing);
  // Bands over the shoulders, from the upper edge in front to the one behind.
  const float wide = 0.2f * body.shoulders, over = 0.1f * body.torso;
  // Half a ring laid on its side: its height becomes the strap's width, and its arc runs from the
  // front over the shoulder to the back.
  const Own<Mesh> strap = QueltAccessories::Shell({over, taper * rz, wide, 0, 180, 0.012f});
  // The strap grows from its foot towards the body's left, so half its width is added to centre it
  // on taper * rx / 2.
  for (const float side : {-1.0f, 1.0f})
    wardrobe.Hang("strap", strap, colour, body.chest,
                  body.At(base, side * taper * rx / 2 + wide / 2, height - 0.01f, 0),
                  Quaternion::Looking(body.forward, -body.right));
  if (!signal) return;
  for (const float at : {0.3f, 0.58f}) {
    // The same narrowing as in Shell: with a taper of 0.8, the band at 0.58 is scaled by 1 - 0.2 *
    // 0.3364 = 0.933. Being 4 mm thicker than the vest, it stands out 2 mm on each face.
    const float wider = Lerp(1, taper, at * at);
    wardrobe.Hang("band", QueltAccessories::Shell({rx * wider, rz * wider, 0.035f, opening, 360 - opening, 0.016f}),
                  Reflective, body.chest, body.At(base, 0, at * height, 0), facing);
  }
}

// Covers 116 degrees of the front, from 0.32 m below the hips to 0.72 of the torso's length above
// them. Both pieces hang on the hips, so they do not bend with the chest.
void WearApron(Wardrobe& wardrobe) {
  const Body& body = wardrobe.body;
  const Body::Range depth = body.Depth(0, 0.72f);
  const float rz = depth.half() + 0.03f, rx = std::max(0.62f * body.shoulders, 1.3f * rz),
              height = 0.72f * body.torso + 0.32f;
  wardrobe.Hang("apron", QueltAccessories::Shell({rx, rz, height, -58, 58, 0.01f, 0.95f}), wardrobe.tint, body.hips,
                body.At(body.hips.place(), 0, -0.32f, depth.middle()), body.Facing());
  wardrobe.Hang("tie", Mesh::Box(), wardrobe.tint, body.hips, body.At(body.Spine(0.12f), 0, 0, depth.middle()),
                body.Facing(), {2.05f * rx, 0.03f, 2.05f * rz});
}

void WearCap(Wardrobe& wardrobe) {
  const Body& body = wardrobe.body;
  const float half = body.headSize / 2;
  // The dome rises 0.74 of half a head from a middle that lies 0.6 below the top, so it ends 0.14
  // above it: about 1.7 cm for a head of 0.24 m.
  const Vector3 place = body.At(body.headTop, 0, -0.6f * half, 0.08f * half);
  wardrobe.Hang("cap", QueltAccessories::Dome(), wardrobe.tint, body.head, place, body.Facing(),
                {1.04f * half, 0.74f * half, 1.12f * half});
  wardrobe.Hang("brim", Mesh::Cylinder(), Darker(wardrobe.tint, 0.2f), body.head,
                body.At(place, 0, 0.008f, 0.95f * half), body.Facing(), {1.35f * half, 0.005f, 1.1f * half});
}

void WearBadge(Wardrobe& wardrobe) {
  const Body& body = wardrobe.body;
  // Leaves room for a vest, whose outer face lies at most 0.026 before the body's foremost point:
  // 0.02 of distance and half its thickness.
  const float depth = std::max(body.FrontAt(0.78f) + 0.012f, body.Depth(0.06f, 0.86f).front + 0.03f);
  const Vector3 place = body.At(body.Spine(0.78f), -0.24f * body.shoulders, 0, depth);
  wardrobe.Hang("badge", Mesh::Box(), CardWhite, body.chest, place, body.Facing(), {0.075f, 0.045f, 0.006f});
  wardrobe.Hang("stripe", Mesh::Box(), wardrobe.tint, body.chest, body.At(place, 0, 0.017f, 0), body.Facing(),
                {0.075f, 0.012f, 0.0075f});
}

void WearHeadset(Wardrobe& wardrobe) {
  const Body& body = wardrobe.body;
  const float radius = 0.62f * body.headSize;
  const Vector3 centre = Lerp(body.head.place(), body.headTop, 0.35f);
  const Color dark = Darker(wardrobe.tint, 0.35f);
  wardrobe.Hang("headset", QueltAccessories::Arc(radius, 0.008f), dark, body.head, centre, body.Facing());
  for (const float side : {-1.0f, 1.0f})
    wardrobe.Hang("cup", Mesh::Cylinder(), wardrobe.tint, body.head, body.At(centre, side * (radius + 0.008f), 0, 0),
                  Quaternion::Looking(body.forward, body.right * side), {0.06f, 0.012f, 0.06f});
  wardrobe.Hang("mic", Mesh::Box(), dark, body.head, body.At(centre, -radius - 0.01f, -0.3f * radius, 0.42f * radius),
                Quaternion::Looking(body.forward - body.up * 0.35f + body.right * 0.2f, body.up),
                {0.008f, 0.008f, 0.9f * radius});
}

void WearLanyard(Wardrobe& wardrobe) {
  const Body& body = wardrobe.body;
  const Vector3 neck = body.At(body.neck.place(), 0, -0.03f, body.FrontAt(0.97f) + 0.008f),
                card = body.At(body.Spine(0.55f), 0, 0, body.FrontAt(0.55f) + 0.014f);
  const auto strap = [&](Vector3 from, Vector3 to) {
    wardrobe.Hang("strap", Mesh::Box(), wardrobe.tint, body.chest, (from + to) / 2,
                  Quaternion::Looking(body.forward, from - to), {0.016f, Distance(from, to) + 0.004f, 0.004f});
  };
  for (const float side : {-1.0f, 1.0f}) {
    const Vector3 top = body.At(neck, side * 0.18f * body.shoulders, 0, 0),
                  bottom = body.At(card, side * 0.012f, 0.045f, 0);
    // A straight strap could cut through the chest, so its middle is moved to 1 cm before the body
    // at that height. If it lies 0.09 before the hips and the body's front there is at 0.12, it
    // moves forward by 0.04.
    Vector3 middle = (top + bottom) / 2;
    const float height = std::clamp(Dot(middle - body.hips.place(), body.up) / body.torso, 0.0f, 1.0f);
    middle += body.forward * (body.FrontAt(height) + 0.01f - Dot(middle - body.hips.place(), body.forward));
    strap(top, middle);
    strap(middle, bottom);
  }
  wardrobe.Hang("lanyard", Mesh::Box(), CardWhite, body.chest, card, body.Facing(), {0.055f, 0.08f, 0.004f});
}

// The blazer brings no function, so whoever puts accessories on must test wear before calling it.
std::vector<Accessory>& Registered() {
  static PerRun<std::vector<Accessory>> all{std::vector<Accessory>{
      {"vest", "players.acc.vest", "dry_cleaning", [](Wardrobe& wardrobe) { WearVest(wardrobe, false); }},
      {"apron", "players.acc.apron", "person_apron", &WearApron},
      {"cap", "players.acc.cap", "child_hat", &WearCap},
      {"badge", "players.acc.badge", "badge", &WearBadge},
      {"headset", "players.acc.headset", "headset_mic", &WearHeadset},
      {"lanyard", "players.acc.lanyard", "id_card", &WearLanyard},
      {QueltAccessories::TopTintId, "players.acc.blazer", "apparel", nullptr},
      {"hivis", "players.acc.hivis", "engineering", [](Wardrobe& wardrobe) { WearVest(wardrobe, true); }}}};
  return all;
}

}  // namespace

Node* Wardrobe::Hang(std::string name, const Own<Mesh>& mesh, Color colour, const Body::Joint& bone, Vector3 place,
                     Quaternion rotation, Vector3 size, const Own<Material>& material) {
  if (!bone.node) return nullptr;
  static PerRun<Own<Material>> plain;
  if (!*plain) plain = Material::Of("Standard/Lit");
  const Matrix4 inBone = bone.rest.Inverse() * Matrix4::Pose(place, rotation);
  // The lengths of these axes cancel the bone's own scale: under a bone scaled by 2 each is 0.5
  // long, and a size of 0.1 becomes 0.05.
  const Vector3 x = inBone.Direction(Right), y = inBone.Direction(Up), z = inBone.Direction(Forward);
  Node& piece = bone.node->AddHiddenChild("Accessory_" + name);
  piece.layer = bone.node->layer;
  piece.SetLocalPose(inBone.place(), Quaternion::Looking(z, y),
                     {x.Length() * size.x, y.Length() * size.y, z.Length() * size.z});
  auto& renderer = piece.Add<MeshRenderer>();
  renderer.SetMesh(mesh);
  renderer.SetMaterial(material ? material : *plain);
  renderer.shadows = Shadows::Off;
  // The plain material is shared between pieces, so the colour may not be set on it.
  Overrides values;
  values.Set("_BaseColor", colour);
  renderer.SetOverrides(values);
  // Shown only now that mesh, material and colour are in place.
  piece.SetActive(true);
  pieces.push_back(Ref<Node>(piece));
  return &piece;
}

const std::vector<Accessory>& QueltAccessories::All() { return Registered(); }

// Null for an unknown id. The pointer leads into the registry's vector, so it must not be kept
// across a Register, which may move the entries.
const Accessory* QueltAccessories::Get(std::string_view id) {
  const auto& all = All();
  const auto found = std::ranges::find(all, id, &Accessory::id);
  return found == all.end() ? nullptr : &*found;
}

void QueltAccessories::Register(Accessory accessory) {
  auto& all = Registered();
  const auto same = std::ranges::find(all, accessory.id, &Accessory::id);
  if (same == all.end())
    all.push_back(std::move(accessory));
  else
    *same = std::move(accessory);
}

// ---- shapes

Own<Mesh> QueltAccessories::Shell(const ShellShape& s) {
  return Cached("Shell", {s.rx, s.rz, s.height, s.from, s.to, s.thickness, s.topScale, s.topWiden}, [&] {
    constexpr int Levels = 5;
    constexpr std::array<float, Levels> Heights{0, 0.3f, 0.55f, 0.8f, 1};
    auto mesh = Make<Mesh>();
    std::vector<uint32_t> triangles;
    const auto count = static_cast<uint32_t>(s.segments);
    // Each face has vertices of its own, as the same spot needs opposite normals. With 36 segments
    // a face has 37 * 5 = 185 of them, column by column.
    for (const float face : {1.0f, -1.0f}) {  // outside, then inside
      const auto first = static_cast<uint32_t>(mesh->positions.size());
      for (uint32_t i = 0; i <= count; ++i) {
        for (const float height : Heights) {
          // Only the uppermost level is widened, so the opening spreads between 0.8 of the height
          // and the top.
          const float widen = height == 1 ? s.topWiden : 0,
                      angle = Lerp(s.from + widen, s.to - widen, static_cast<float>(i) / static_cast<float>(count)) *
                              ToRadians,
                      scale = Lerp(1, s.topScale, height * height), grow = face * s.thickness / 2;
          mesh->positions.push_back(
              {scale * std::sin(angle) * (s.rx + grow), height * s.height, scale * std::cos(angle) * (s.rz + grow)});
          // On an ellipse the normal is not the direction from the middle: each part is divided by
          // its radius.
          mesh->normals.push_back(Vector3{std::sin(angle) / s.rx, 0, std::cos(angle) / s.rz}.Unit() * face);
        }
      }
      const auto at = [&](uint32_t i, uint32_t level) { return first + i * Levels + level; };
      for (uint32_t i = 0; i < count; ++i) {
        for (uint32_t level = 0; level + 1 < Levels; ++level) {
          uint32_t a = at(i, level), b = at(i + 1, level), c = at(i, level + 1), d = at(i + 1, level + 1);
          if (face < 0) std::swap(b, c);
          triangles.insert(triangles.end(), {a, b, c});
          triangles.insert(triangles.end(), face > 0 ? std::initializer_list<uint32_t>{b, d, c}
                                                     : std::initializer_list<uint32_t>{c, b, d});
        }
      }
    }
    // The rims close it above and below.
    const uint32_t inner = (count + 1) * Levels;
    for (const uint32_t level : {0u, uint32_t{Levels} - 1}) {
      const auto first = static_cast<uint32_t>(mesh->positions.size());
      for (uint32_t i = 0; i <= count; ++i) {
        // The edge's vertices are copied, since the rim needs normals of its own. Outer and inner
        // ones alternate, so a and a + 2 are neighbours on the outside.
        for (const uint32_t side : {0u, inner}) {
          mesh->positions.push_back(mesh->positions[side + i * Levels + level]);
          mesh->normals.push_back(level ? Up : -Up);
        }
      }
      for (uint32_t a = first; a < first + count * 2; a += 2) {
        if (level)
          triangles.insert(triangles.end(), {a, a + 1, a + 2, a + 1, a + 3, a + 2});
        else
          triangles.insert(triangles.end(), {a, a + 2, a + 1, a + 1, a + 2, a + 3});
      }
    }
    mesh->SetTriangles(std::move(triangles));
    return mesh;
  });
}

Own<Mesh> QueltAccessories::Dome() {
  return Cached("Dome", {}, [] {
    constexpr uint32_t Rings = 8, Segments = 24;
    auto mesh = Make<Mesh>();
    std::vector<uint32_t> triangles;
    for (uint32_t i = 0; i <= Rings; ++i) {
      const float up = 90.0f * static_cast<float>(i) / Rings * ToRadians;
      for (uint32_t j = 0; j <= Segments; ++j) {
        const float around = 360.0f * static_cast<float>(j) / Segments * ToRadians;
        mesh->positions.push_back({std::cos(up) * std::sin(around), std::sin(up), std::cos(up) * std::cos(around)});
        // The last ring and the last column only complete the quads of those before them.
        if (i == Rings || j == Segments) continue;
        const uint32_t a = i * (Segments + 1) + j, b = a + Segments + 1;
        triangles.insert(triangles.end(), {a, a + 1, b, a + 1, b + 1, b});
      }
    }
    // On a ball of radius 1 around the origin, each position is its own normal. Scaling to the
    // head is left to the caller.
    mesh->normals = mesh->positions;
    mesh->SetTriangles(std::move(triangles));
    return mesh;
  });
}

// From the right side over the top to the left.
Own<Mesh> QueltAccessories::Arc(float radius, float tube) {
  return Cached("Arc", {radius, tube}, [&] {
    constexpr uint32_t Segments = 20, Sides = 8;
    auto mesh = Make<Mesh>();
    std::vector<uint32_t> triangles;
    for (uint32_t i = 0; i <= Segments; ++i) {
      const float along = 180.0f * static_cast<float>(i) / Segments * ToRadians;
      const Vector3 out{std::cos(along), std::sin(along), 0};
      for (uint32_t j = 0; j <= Sides; ++j) {
        const float around = 360.0f * static_cast<float>(j) / Sides * ToRadians;
        const Vector3 normal = out * std::cos(around) + Forward * std::sin(around);
        mesh->positions.push_back(out * radius + normal * tube);
        mesh->normals.push_back(normal);
        if (i == Segments || j == Sides) continue;
        const uint32_t a = i * (Sides + 1) + j, b = a + Sides + 1;
        triangles.insert(triangles.end(), {a, b, a + 1, b, b + 1, a + 1});
      }
    }
    mesh->SetTriangles(std::move(triangles));
    return mesh;
  });
}

}  // namespace Quelt::Creator
