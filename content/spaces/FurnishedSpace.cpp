/*
 * Turns a plan written as JSON into a lit space and answers questions about what stands in it.
 * Read parses the plan, builds the moving things, then takes the lit surfaces from a kept file or
 * builds and keeps them. Show needs a finished Read; it makes nodes, meshes and materials and sets
 * the shared Environment. The lookups at the end read plan_ afresh on each call. Going from plan
 * to world mirrors x, so headings change sign and faces turn round.
 */
#include "content/spaces/FurnishedSpace.h"

#include <cstring>
#include <filesystem>

#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "content/spaces/GroundPictures.h"
#include "content/spaces/PlanShape.h"
#include "content/spaces/SoftLight.h"
#include "engine/device/Texture.h"
#include "engine/render/Environment.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

namespace {

// Plans are measured in right-handed axes.
Vector3 ToWorld(Vector3 plan) { return {-plan.x, plan.y, plan.z}; }
Vector3 AsVector(const Json& v) { return {v[0].get<float>(), v[1].get<float>(), v[2].get<float>()}; }

Bounds ToWorld(const Bounds& plan) {
  // Mirroring swaps the ends in x, so both corners are added anew: plan x from 2 to 5 becomes -5
  // to -2.
  Bounds bounds;
  bounds.Add(ToWorld(plan.min));
  bounds.Add(ToWorld(plan.max));
  return bounds;
}

Harmonics ToWorld(Harmonics light) {
  for (size_t i : {3u, 4u, 7u}) light.c[i] = -light.c[i];  // those that go with x
  return light;
}

Color Shown(Vector3 light) { return {ToDisplay(light.x), ToDisplay(light.y), ToDisplay(light.z)}; }

// Lights the ground as the furniture of its arrangement shades it.
class GroundLight final : public Component {
 public:
  Own<Material> ground;
  Own<Texture> light;
  // The components of all arrangements share the ground's material, so the one enabled last
  // decides which light it shows.
  void OnEnable() override {
    if (ground) ground->Set("_GroundLight", light);
  }
};

Vector4 Values(const Json& v, float w = 0) { return {v[0].get<float>(), v[1].get<float>(), v[2].get<float>(), w}; }

}  // namespace

std::vector<std::string> FurnishedSpace::Names() {
  std::vector<std::string> names;
  std::error_code error;
  // With error given, a folder that can't be opened yields no names instead of an exception.
  // Directories come in no fixed order, hence the sort.
  for (const auto& file : std::filesystem::directory_iterator(Assets::Path("worlds"), error)) {
    if (file.path().extension() == ".json") names.push_back(file.path().stem().string());
  }
  std::sort(names.begin(), names.end());
  return names;
}

// Read looks through these in order and writes to the last.
std::vector<std::string> FurnishedSpace::Folders() { return {Assets::Made("spaces"), Files::Data() + "/spaces"}; }

// Returns an empty string when the space is ready, else the reason in words. The space passed in
// has to be fresh, since building adds to its lists, and folders must not be empty.
std::string FurnishedSpace::Read(const std::string& name, FurnishedSpace& into,
                                 const std::vector<std::string>& folders) {
  constexpr const char* Recipe = "6";  // another one when what is built from the same plan changes
  std::optional<std::string> text = Assets::Read("worlds/" + name + ".json");
  if (!text) return "there is no space named " + name;
  // The name carries a hash of recipe and plan, so after a change to either, another file is
  // looked for and the former one is left alone.
  const std::string kept = "/" + name + "-" + Text::Hex(Hash::Md5(Recipe + *text));
  try {
    Reading<Json> plan = ReadJson(*text);
    if (!plan) return "the plan of " + name + " can't be read: " + plan.why;
    into.plan_ = std::move(*plan);
    // Comes before the kept files are tried, as these hold nothing of the moving things.
    into.BuildMoving();
    const auto isMown = [](const Json& material) { return material.value("mown", false); };
    if (std::ranges::any_of(into.plan_["materials"], isMown)) into.lawn_ = GroundPictures::Lawn();
    for (const std::string& folder : folders) {
      if (!Files::Exists(folder + kept)) continue;
      std::optional<std::string> packed = Files::Read(folder + kept);
      // A file that doesn't unpack leaves the lists empty, so the next folder, or Build, starts
      // anew.
      if (packed && into.Unpack(*packed)) return "";
    }
    into.Build();
  } catch (const std::exception& error) {
    return "the plan of " + name + " is damaged: " + error.what();
  }
  Files::Write(folders.back() + kept, into.Packed());
  return "";
}

std::vector<std::string> FurnishedSpace::Arrangements() const {
  return plan_.value("arrangements", std::vector<std::string>());
}

// Only one arrangement stands there at a time: the others throw no shade on it.
void FurnishedSpace::Build() {
  const std::vector<std::string> arrangements = Arrangements();
  Json still = plan_;
  // Moving things would leave their shade behind in the measured light.
  still["plan"].erase(Moving);
  std::vector<SpacePlan::Surface> always, all = SpacePlan(still).Build();
  const auto changes = [&](const SpacePlan::Surface& one) { return std::ranges::count(arrangements, one.group) > 0; };
  std::ranges::copy_if(all, std::back_inserter(always), std::not_fn(changes));
  // One round for each arrangement, or a single one if there are none. With A and B, round 0 takes
  // what always stands and A; round 1 takes only B, though what always stands is there again to
  // shade it. What always stands thus keeps the light it has beside A.
  for (size_t i = 0; i < std::max<size_t>(arrangements.size(), 1); ++i) {
    std::vector<SpacePlan::Surface> standing = always;
    std::ranges::copy_if(all, std::back_inserter(standing),
                         [&](const auto& one) { return !arrangements.empty() && one.group == arrangements[i]; });
    const SoftLight light(plan_["light"], standing, plan_["materials"]);
    for (const SpacePlan::Surface& from : standing) {
      if (i == 0 || changes(from)) Take(from, light);
    }
    SoftLight::Ground ground = light.OfGround();
    groundWidth_ = ground.width;
    groundHeight_ = ground.height;
    grounds_.push_back(std::move(ground.texels));
  }
}

void FurnishedSpace::Take(const SpacePlan::Surface& from, const SoftLight& light) {
  Surface to{from.group, from.material};
  // Ground gets no light at its corners: it has the picture from OfGround.
  if (!plan_["materials"][from.material].value("ground", false)) to.light = light.Of(from);
  for (const SpacePlan::Corner& corner : from.corners) {
    to.positions.push_back(ToWorld(corner.place));
    to.normals.push_back(ToWorld(corner.normal));
    to.colors.push_back(corner.color);
  }
  // The other hand turns the picture round, and with it the way round each face: clockwise from its front.
  for (auto [a, b, c] : from.faces) to.indices.insert(to.indices.end(), {a, c, b});
  // These pairs still fit, as the faces keep their order and only corners within each are swapped.
  to.objects = from.objects;
  surfaces_.push_back(std::move(to));
}

// Moving things have no measured light: they are lit like people, wherever they are. So nothing has to be kept for them
// on this device.
void FurnishedSpace::BuildMoving() {
  const auto lines = plan_["plan"].find(Moving);
  if (lines == plan_["plan"].end()) return;
  Json alone{{"palette", plan_["palette"]}, {"materials", plan_["materials"]}, {"objects", plan_["objects"]}};
  std::map<std::string, size_t> known;
  for (Json line : *lines) {
    const Json at = line["at"];
    const bool hidden = line.value("hidden", false);
    line.erase("at");
    line.erase("hidden");
    // Without place and visibility, equal lines describe one shape: two lines for the same chair
    // both get shape 0. The number also names the group in the small plan, which leads each built
    // surface back to its shape below.
    const auto [shape, isNew] = known.emplace(line.dump(), known.size());
    if (isNew) alone["plan"][std::to_string(shape->second)] = Json::array({line});
    // Either one place or a list of them: x, y, z, then if given the heading and the size.
    // Mirroring turns the heading's sign.
    for (const Json& place : at[0].is_array() ? at : Json::array({at}))
      moving_.push_back(
          {{ToWorld(AsVector(place)), place.size() > 3 ? -place[3].get<float>() : 0, line["use"].get<std::string>()},
           place.size() > 4 ? place[4].get<float>() : 1,
           shape->second,
           hidden});
  }
  shapes_.resize(known.size());
  for (SpacePlan::Surface& surface : SpacePlan(alone).Build())
    shapes_[std::stoul(surface.group)].push_back(std::move(surface));
}

// ---- kept on this device

namespace {

// Lists of plain values, one after another, each behind its length.
struct Packer {
  std::string packed;
  template <class List>
  void operator()(const List& list) {
    // The length counts values, not bytes: three indices of four bytes take 8 + 12 = 20. The bytes
    // are copied as they lie in memory, so the values must be plain and the reader must have the
    // same layout.
    uint64_t size = list.size();
    packed.append(reinterpret_cast<const char*>(&size), sizeof size);
    packed.append(reinterpret_cast<const char*>(list.data()), size * sizeof(*list.data()));
  }
};

struct Unpacker {
  std::string_view packed;
  // Once false it stays false and later lists come out empty, so a caller may read several before
  // it checks.
  bool whole = true;
  template <class List>
  void operator()(List& list) {
    uint64_t size = 0;
    whole = whole && packed.size() >= sizeof size;
    if (whole) {
      std::memcpy(&size, packed.data(), sizeof size);
      packed.remove_prefix(sizeof size);
    }
    // Divided rather than multiplied, since the size comes from the file: 2^62 indices of four
    // bytes would wrap round to 0 and pass.
    whole = whole && size <= packed.size() / sizeof(*list.data());
    if (!whole || size == 0) return list.clear();
    list.resize(size);
    std::memcpy(list.data(), packed.data(), size * sizeof(*list.data()));
    packed.remove_prefix(size * sizeof(*list.data()));
  }
};

}  // namespace

// The order has to be the one in which Unpack reads. Nothing inside marks the format, so a change
// here needs another Recipe in Read.
std::string FurnishedSpace::Packed() const {
  Packer pack;
  pack(std::vector{groundWidth_, groundHeight_, static_cast<int>(grounds_.size())});
  for (const std::vector<Vector3>& ground : grounds_) pack(ground);
  for (const Surface& one : surfaces_) {
    pack(one.group);
    pack(one.material);
    pack(one.positions);
    pack(one.normals);
    pack(one.colors);
    pack(one.light);
    pack(one.indices);
    pack(one.objects);
  }
  return pack.packed;
}

// A cut list, a wrong number of grounds or texels, or an index past the positions gives false and
// leaves surfaces_ and grounds_ empty.
bool FurnishedSpace::Unpack(std::string_view packed) {
  Unpacker unpack{packed};
  std::vector<int> size;
  unpack(size);
  const size_t count = std::max<size_t>(Arrangements().size(), 1);
  bool good = unpack.whole && size.size() == 3 && size[2] == static_cast<int>(count);
  for (size_t i = 0; good && i < count; ++i) {
    unpack(grounds_.emplace_back());
    good = grounds_.back().size() == static_cast<size_t>(size[0]) * static_cast<size_t>(size[1]);
  }
  while (good && unpack.whole && !unpack.packed.empty()) {
    Surface one;
    unpack(one.group);
    unpack(one.material);
    unpack(one.positions);
    unpack(one.normals);
    unpack(one.colors);
    unpack(one.light);
    unpack(one.indices);
    unpack(one.objects);
    // Meshes looks up positions by these without a check of its own.
    for (uint32_t index : one.indices) unpack.whole = unpack.whole && index < one.positions.size();
    surfaces_.push_back(std::move(one));
  }
  good = good && unpack.whole && !surfaces_.empty();
  if (good) {
    groundWidth_ = size[0];
    groundHeight_ = size[1];
  } else {
    surfaces_.clear();
    grounds_.clear();
  }
  return good;
}

// ---- showing

std::optional<float> FurnishedSpace::SmoothnessInHeadset(const std::string& material) const {
  const Json& values = plan_["materials"];
  // Both keys are checked first, since [] on a constant Json needs its key to be there. A value of
  // 0.3 gives a smoothness of 0.7.
  if (!values.contains(material) || !values[material].contains("roughInHeadset")) return {};
  return 1 - values[material]["roughInHeadset"].get<float>();
}

// A material with alpha becomes a pane, or a plain see-through colour if it has no rough. The
// others are painted, with defaults for what the plan leaves out. The ground picture goes only to
// ground materials, as the light they start with.
Own<Material> FurnishedSpace::MakeMaterial(const std::string& name, const Own<Texture>& ground) const {
  const Json& values = plan_["materials"][name];
  if (values.contains("alpha")) {
    const bool mirrors = values.contains("rough");  // as windows do
    Own<Material> glass = Material::Of(mirrors ? "Standard/Pane" : "Sprites/Default");
    if (mirrors) glass->Set("_Smoothness", 1 - values["rough"].get<float>());
    Vector3 color = SpacePlan::Light(values["colour"].get<std::string>());
    glass->SetColor(Shown(color).WithAlpha(values["alpha"].get<float>()));
    glass->name = name;
    return glass;
  }
  Own<Material> material = Material::Of("Standard/Painted");
  material->name = name;
  material->Set("_Smoothness", 1 - Line::Number(values, "rough", 0.85f));
  material->Set("_Sheen", Line::Number(values, "sheen", 0));
  material->Set("_Wrap", Line::Number(values, "wrap", 0));
  material->Set("_Through", Line::Number(values, "through", 0));
  material->Set("_Glow", Line::Number(values, "light", 0));
  material->SetKeyword("_GLOW", values.contains("light"));
  if (Line::Number(values, "sides", 1) > 1) material->Set("_Cull", 0.0f);
  if (values.value("ground", false)) {
    const Json& area = plan_["light"]["ground"];
    Vector2 from{area["from"][0].get<float>(), area["from"][1].get<float>()},
        to{area["to"][0].get<float>(), area["to"][1].get<float>()};
    material->Set("_GroundLight", ground);
    // Less the first two and times the last two, a world x and z becomes 0 to 1 across the area.
    // Plan x from -10 to 30 gives 10 and -1/40; plan x 30 is -30 in the world, and (-30 - 10) *
    // -1/40 = 1.
    material->Set("_GroundArea", Vector4{-from.x, from.y, 1 / (from.x - to.x), 1 / (to.y - from.y)});
  }
  return material;
}

namespace {

struct Triangle {
  std::array<uint32_t, 3> corners;
  uint32_t object;
};
using Triangles = std::vector<Triangle>;

Triangles AllOf(std::span<const uint32_t> indices, std::span<const std::array<uint32_t, 2>> objects) {
  Triangles all;
  all.reserve(indices.size() / 3);
  uint32_t object = 0;
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    // Each entry holds an object's first triangle and its number, in rising order. With (0, 7) and
    // (2, 9), triangles 0 and 1 belong to 7 and the rest to 9. Of entries with the same start the
    // last counts, hence the loop.
    while (!objects.empty() && objects.front()[0] <= all.size()) {
      object = objects.front()[1];
      objects = objects.subspan(1);
    }
    all.push_back({{indices[i], indices[i + 1], indices[i + 2]}, object});
  }
  return all;
}

// Pieces of some thousand triangles that lie close together: what nobody looks at is then passed over.
void Divide(std::span<const Vector3> places, Triangles triangles, std::vector<Triangles>& into) {
  constexpr size_t Most = 4000;
  if (triangles.size() <= Most) return into.push_back(std::move(triangles));
  Bounds bounds;
  for (const Triangle& one : triangles) bounds.Add(places[one.corners[0]]);
  const Vector3 size = bounds.size();
  const int axis = size.x > size.z ? 0 : 2;
  // The cut is by number, not by place, so the halves shrink and the recursion ends even if all
  // triangles lie on one spot. 10,000 triangles become four pieces of 2,500.
  auto middle = triangles.begin() + static_cast<ptrdiff_t>(triangles.size() / 2);
  std::nth_element(triangles.begin(), middle, triangles.end(), [&](const Triangle& a, const Triangle& b) {
    return places[a.corners[0]][axis] < places[b.corners[0]][axis];
  });
  Divide(places, Triangles(middle, triangles.end()), into);
  triangles.erase(middle, triangles.end());
  Divide(places, std::move(triangles), into);
}

}  // namespace

// The meshes of a surface, each with the corners that it needs.
std::vector<FurnishedSpace::Drawn> FurnishedSpace::Meshes(const Surface& surface) {
  std::vector<Triangles> pieces;
  Divide(surface.positions, AllOf(surface.indices, surface.objects), pieces);
  std::vector<Drawn> meshes;
  for (Triangles& triangles : pieces) {
    // Brings the triangles of each object together, so that one range of indices covers it. An
    // object that Divide has cut gets a range in each mesh it reaches.
    if (!surface.IsBuilding()) std::ranges::stable_sort(triangles, {}, &Triangle::object);
    std::vector<ObjectsInMesh::One> objects;
    auto mesh = Make<Mesh>(surface.group + ", " + surface.material);
    std::vector<Vector3> light;
    // Here known leads from a corner of the surface to its number in this mesh: corners 500, 20,
    // 500 become 0, 1, 0.
    std::vector<uint32_t> indices, known(surface.positions.size(), UINT32_MAX);
    for (const auto& [corners, object] : triangles) {
      // A change of object opens a new range at the present end of the indices; its count and
      // bounds grow below. For building surfaces the list stays empty.
      if (!surface.IsBuilding() && (objects.empty() || objects.back().object != object))
        objects.push_back({object, {static_cast<int>(indices.size()), 0}, {}});
      for (uint32_t corner : corners) {
        if (!objects.empty()) objects.back().bounds.Add(surface.positions[corner]);
        if (known[corner] == UINT32_MAX) {
          known[corner] = static_cast<uint32_t>(mesh->positions.size());
          mesh->positions.push_back(surface.positions[corner]);
          mesh->normals.push_back(surface.normals[corner]);
          mesh->colors.push_back(Shown(surface.colors[corner]));
          // Divided by Pi like the ground's texels in Show, which keeps both on one scale.
          if (!surface.light.empty()) light.push_back(surface.light[corner] / Pi);
        }
        indices.push_back(known[corner]);
      }
      if (!objects.empty()) objects.back().triangles.count += 3;
    }
    if (!light.empty()) mesh->uv[1] = light;
    mesh->SetTriangles(std::move(indices));
    mesh->Changed();
    meshes.push_back({std::move(mesh), std::move(objects)});
  }
  return meshes;
}

// Finds which way an object faces by adding up one normal for each of its triangles, over all its
// surfaces, and laying the sum flat. Opposite sides cancel out, so a plain box has no front. With
// 10 triangles, 4 facing one way and the rest cancelling, the length 4 is above 0.3 * 10 and gives
// a front.
std::map<uint32_t, Vector3> FurnishedSpace::Fronts() const {
  constexpr float Clearly = 0.3f;  // of its triangles
  struct Sum {
    Vector3 normals;
    float triangles = 0;
  };
  std::map<uint32_t, Sum> sums;
  for (const Surface& surface : surfaces_) {
    if (surface.IsBuilding()) continue;
    for (size_t i = 0; i < surface.objects.size(); ++i) {
      // An object runs to the start of the next entry, the last one to the end of the surface.
      const size_t end = i + 1 < surface.objects.size() ? surface.objects[i + 1][0] : surface.indices.size() / 3;
      Sum& sum = sums[surface.objects[i][1]];
      for (size_t triangle = surface.objects[i][0]; triangle < end; ++triangle) {
        sum.normals += surface.normals[surface.indices[3 * triangle]];
        ++sum.triangles;
      }
    }
  }
  std::map<uint32_t, Vector3> fronts;
  for (const auto& [object, sum] : sums) {
    const Vector3 front{sum.normals.x, 0, sum.normals.z};
    if (front.Length() > Clearly * sum.triangles) fronts[object] = front.Unit();
  }
  return fronts;
}

void FurnishedSpace::Show(Node& parent) const {
  TextureOptions options;
  // Half floats, so that light above 1 isn't cut off.
  options.format = TextureFormat::Rgba16Float;
  std::vector<Own<Texture>> grounds;
  for (const std::vector<Vector3>& light : grounds_) {
    std::vector<float> texels;
    for (Vector3 texel : light) texels.insert(texels.end(), {texel.x / Pi, texel.y / Pi, texel.z / Pi, 1});
    grounds.push_back(Make<Texture>(groundWidth_, groundHeight_, options));
    grounds.back()->WriteFloats(texels);
  }

  Own<Texture> lawn;
  if (lawn_) lawn = Make<Texture>(*lawn_, TextureOptions{.wrap = Wrap::Repeat, .mips = true});
  std::map<std::string, Own<Material>> materials;
  const std::map<uint32_t, Vector3> fronts = Fronts();
  for (const Surface& surface : surfaces_) {
    // One material for each name, shared by all its surfaces. There is a first ground even without
    // arrangements, as Build and Unpack both provide for one.
    Own<Material>& material = materials[surface.material];
    if (!material) {
      material = MakeMaterial(surface.material, grounds.front());
      if (plan_["materials"][surface.material].value("mown", false)) material->Set("_Lawn", lawn);
    }
    Node* group = parent.Child(surface.group);
    if (!group) group = &parent.AddChild(surface.group);
    bool shadow = plan_["materials"][surface.material].value("shadow", true);
    for (Drawn& drawn : Meshes(surface)) {
      Node& node = group->AddChild(surface.material);
      for (ObjectsInMesh::One& one : drawn.objects) {
        if (const auto front = fronts.find(one.object); front != fronts.end()) one.front = front->second;
      }
      if (!drawn.objects.empty()) node.Add<ObjectsInMesh>().all = std::move(drawn.objects);
      node.Add<MeshRenderer>([&](MeshRenderer& renderer) {
        renderer.SetMesh(drawn.mesh);
        renderer.SetMaterial(material);
        renderer.shadows = shadow ? Shadows::On : Shadows::Off;
        renderer.receivesShadows = shadow;
      });
    }
  }
  const std::vector<std::string> arrangements = Arrangements();
  for (size_t i = 0; i < arrangements.size(); ++i) {
    Node* group = parent.Child(arrangements[i]);
    if (!group) group = &parent.AddChild(arrangements[i]);
    // The first one stands at the start, and its light is the one that MakeMaterial was given.
    group->SetActive(i == 0);
    for (const auto& [name, material] : materials) {
      if (!plan_["materials"][name].value("ground", false)) continue;
      group->Add<GroundLight>([&](GroundLight& made) {
        made.ground = material;
        // Build lights the arrangements in this same order, and Unpack insists on the same count,
        // so the number fits both lists.
        made.light = grounds[i];
      });
    }
  }
  ShowMoving(parent);
  for (const Place& place : Places("things"))
    Build(parent, place.what).SetLocalPose(place.position, Quaternion::Around(Up, place.heading), One);
  SetEnvironment(parent);
}

void FurnishedSpace::ShowMoving(Node& parent) const {
  if (moving_.empty()) return;
  struct Drawn {
    Own<Mesh> mesh;
    Own<Material> material;
  };
  // All pieces of one shape share its meshes, and materials are shared by name, so a further piece
  // adds only nodes.
  std::vector<std::vector<Drawn>> shapes(shapes_.size());
  std::map<std::string, Own<Material>> materials;
  for (size_t i = 0; i < shapes.size(); ++i) {
    for (const SpacePlan::Surface& surface : shapes_[i]) {
      Own<Material>& material = materials[surface.material];
      if (!material) material = PlanShape::MakeMaterial(plan_["materials"][surface.material]);
      shapes[i].push_back({PlanShape::MakeMesh(surface, surface.material), material});
    }
  }
  Node& group = parent.AddChild(Moving);
  for (const Piece& piece : moving_) {
    // Hidden while its parts are added; the end of the loop shows it, unless the plan hides it.
    Node& node = group.AddHiddenChild(piece.place.what);
    node.SetLocalPose(piece.place.position, Quaternion::Around(Up, piece.place.heading), One * piece.size);
    for (const Drawn& drawn : shapes[piece.shape]) {
      node.AddChild(drawn.material->name).Add<MeshRenderer>([&](MeshRenderer& renderer) {
        renderer.SetMesh(drawn.mesh);
        renderer.SetMaterial(drawn.material);
      });
    }
    node.SetActive(!piece.hidden);
  }
}

Node& FurnishedSpace::Build(Node& parent, const std::string& object) const {
  return Build(parent, object, {{"use", object}});
}

std::vector<std::string> FurnishedSpace::Pieces() const {
  std::vector<std::string> names;
  for (const Json& piece : plan_.value("pieces", Json::array())) names.push_back(piece["what"].get<std::string>());
  return names;
}

Node& FurnishedSpace::BuildPiece(Node& parent, size_t number) const {
  // A copy, because the place is taken out of it: the shape is built around its own origin and the
  // node then carries the place. The number counts as in Pieces and has to be below its length.
  Json piece = plan_["pieces"][number];
  const Json at = piece["at"];
  piece.erase("at");
  if (at.size() > 4) piece["size"] = at[4];
  Node& made = Build(parent, piece["what"].get<std::string>(), std::move(piece));
  made.SetLocalPose(ToWorld(AsVector(at)), Quaternion::Euler({0, at.size() > 3 ? -at[3].get<float>() : 0, 0}), One);
  return made;
}

// Builds one object through a small plan that holds just this line. The first surface sits on the
// node itself, the others on children. Each call makes its meshes and materials anew, and the node
// is switched on once all are there.
Node& FurnishedSpace::Build(Node& parent, const std::string& object, Json line) const {
  Json plan{{"palette", plan_["palette"]}, {"materials", plan_["materials"]}, {"objects", plan_["objects"]}};
  plan["plan"] = {{"own", Json::array({std::move(line)})}};
  Node& node = parent.AddHiddenChild(object);
  Node* part = nullptr;  // the first is the node itself
  for (const SpacePlan::Surface& surface : SpacePlan(plan).Build()) {
    part = part ? &node.AddChild(surface.material) : &node;
    part->Add<MeshRenderer>([&](MeshRenderer& renderer) {
      renderer.SetMesh(PlanShape::MakeMesh(surface, object));
      renderer.SetMaterial(PlanShape::MakeMaterial(plan["materials"][surface.material]));
    });
  }
  node.SetActive(true);
  return node;
}

// Writes over what an earlier space has set in the shared Environment; only the sun is a node
// under the parent.
void FurnishedSpace::SetEnvironment(Node& parent) const {
  const Json& light = plan_["light"];
  Environment& around = Environment::Now();

  Vector3 towards = ToWorld(AsVector(light["sun"]["towards"])), shine = AsVector(light["sun"]["colour"]) / Pi;
  // The brightest channel becomes the intensity, which leaves a colour of at most 1: (6, 3, 1.5)
  // gives 6 and (1, 0.5, 0.25), before Shown.
  float most = std::max({shine.x, shine.y, shine.z});
  Node& sun = parent.AddChild("Sun");
  sun.SetRotation(Quaternion::Looking(-towards.Unit()));
  sun.Add<Light>([&](Light& made) {
    made.kind = Light::Kind::Sun;
    made.color = Shown(shine / most);
    made.intensity = most;
    made.shadows = true;
  });
  const Json& box = light["sun"]["shadow box"];
  // Emptied first, or the box would still reach around that of an earlier space.
  around.shadowBox = {};
  around.shadowBox.Add(ToWorld(AsVector(box["from"])));
  around.shadowBox.Add(ToWorld(AsVector(box["to"])));

  const Json& measured = light["harmonics"];
  LightGrid inside;
  inside.area = ToWorld(SoftLight::Area(measured["inside area"]));
  // Negated and put in front, so that the values rise again: 1, 4, 6 becomes -6, -4, -1.
  for (float x : measured["x"].get<std::vector<float>>()) inside.x.insert(inside.x.begin(), -x);
  inside.y = measured["y"].get<std::vector<float>>();
  inside.z = measured["z"].get<std::vector<float>>();
  size_t across = inside.x.size();
  for (size_t i = 0; i < measured["inside"].size(); ++i) {
    size_t row = i / across * across;
    // Reads each row backwards to match the mirrored x. With 3 across, point 0 takes measured 2
    // and point 5 takes measured 3. So x has to run fastest in the plan, in full rows.
    inside.points.push_back(ToWorld(SoftLight::Read(measured["inside"][row + across - 1 - i % across])));
  }
  LightGrid terrace;
  terrace.area = ToWorld(SoftLight::Area(measured["terrace area"]));
  terrace.x = terrace.y = terrace.z = {0};
  terrace.points = {ToWorld(SoftLight::Read(measured["terrace"]))};
  around.grids = {inside, terrace};
  around.ambient = ToWorld(SoftLight::Read(measured["garden"]));

  around.fog = true;
  around.fogColor = Shown(AsVector(light["fog"]["colour"]));
  around.fogDensity = light["fog"]["density"].get<float>();
  const Json& tone = light["tone"];
  around.tone = {true, tone["exposure"].get<float>(), tone["scale"].get<float>(), tone["by channel"].get<float>(),
                 tone["curve"].get<std::array<float, 5>>()};

  Own<Material> sky = Material::Of("Sky/Clouds");
  sky->Set("_Low", Values(light["sky"]["low"]));
  sky->Set("_High", Values(light["sky"]["high"]));
  sky->Set("_Halo", Values(light["sky"]["halo"]));
  const Json& clouds = light["clouds"];
  sky->Set("_CloudLow", Values(clouds["low"]));
  sky->Set("_CloudHigh", Values(clouds["high"]));
  // At most 5 discs and 8 clouds are set; what the plan has beyond that is passed over.
  for (size_t i = 0; i < std::min<size_t>(clouds["discs"].size(), 5); ++i)
    sky->Set("_Disc" + std::to_string(i), Values(clouds["discs"][i]));
  for (size_t i = 0; i < std::min<size_t>(clouds["at"].size(), 8); ++i)
    sky->Set("_Cloud" + std::to_string(i), Values(clouds["at"][i]));
  around.sky = sky;
}

// ---- what others look up

std::vector<FurnishedSpace::Place> FurnishedSpace::Places(const std::string& kind) const {
  std::vector<Place> places;
  auto found = plan_["places"].find(kind);
  if (found == plan_["places"].end()) return places;
  // A kind is a list, or an object with the list under "at"; each place is an object or a bare
  // list of x, y, z, heading and what. [2, 0, 5, 90, "lamp"] gives x -2, heading -90 and lamp.
  for (const Json& one : found->is_object() ? (*found)["at"] : *found) {
    const Json& at = one.is_object() ? one["at"] : one;
    Place place{ToWorld(AsVector(at)), at.size() > 3 ? -at[3].get<float>() : 0,
                one.is_object() ? one.value("what", "") : ""};
    if (at.size() > 4 && at[4].is_string()) place.what = at[4].get<std::string>();
    places.push_back(place);
  }
  return places;
}

std::optional<FurnishedSpace::Place> FurnishedSpace::FindPlace(const std::string& kind, std::string_view what) const {
  for (Place& place : Places(kind)) {
    // The first in the plan's order wins. The list was made for this call, so its entry can be
    // moved out.
    if (place.what == what) return std::move(place);
  }
  return {};
}

FurnishedSpace::Walks FurnishedSpace::GetWalks() const {
  Walks walks;
  auto found = plan_.find("walks");
  if (found == plan_.end()) return walks;
  for (const Json& at : (*found)["at"]) walks.at.push_back(ToWorld(AsVector(at)));
  // Each way joins two entries of walks.at, counted from 0 in the order kept above.
  for (const Json& way : (*found)["ways"]) walks.ways.emplace_back(way[0].get<size_t>(), way[1].get<size_t>());
  return walks;
}

Vector2 FurnishedSpace::Size(const std::string& kind) const {
  auto found = plan_["places"].find(kind);
  if (found == plan_["places"].end() || !found->contains("size")) return {};
  return {(*found)["size"][0].get<float>(), (*found)["size"][1].get<float>()};
}

std::string FurnishedSpace::Said(const std::string& kind, const std::string& key) const {
  const auto found = plan_["places"].find(kind);
  // On a list, value() would throw, so the kind has to be an object first; else the answer is
  // empty.
  return found != plan_["places"].end() && found->is_object() ? found->value(key, "") : "";
}

std::vector<FurnishedSpace::Wall> FurnishedSpace::Walls() const {
  std::vector<Wall> walls;
  for (const Json& one : plan_["colliders"]) {
    Wall wall{one["name"].get<std::string>()};
    wall.bounds.Add(ToWorld(AsVector(one["from"])));
    wall.bounds.Add(ToWorld(AsVector(one["to"])));
    wall.unseen = one.value("unseen", false);
    // Plan x is mirrored, so a ramp that rises along it rises towards -x here.
    if (one.contains("ramp")) wall.rises = one["ramp"] == "x" ? Vector3{-1, 0, 0} : -Forward;
    walls.push_back(wall);
  }
  return walls;
}

// Gives one thing for every place of a line. Moving things and objects without a size under
// "furniture" are passed over; an empty arrangement marks what always stands.
std::vector<FurnishedSpace::Thing> FurnishedSpace::Furniture() const {
  std::vector<Thing> things;
  auto sizes = plan_.find("furniture");
  if (sizes == plan_.end()) return things;
  const std::vector<std::string> arrangements = Arrangements();
  for (const auto& [group, lines] : plan_["plan"].items()) {
    if (group == Moving) continue;
    const std::string arrangement = std::ranges::count(arrangements, group) > 0 ? group : "";
    for (const Json& line : lines) {
      auto known = sizes->find(line["use"].get<std::string>());
      if (known == sizes->end()) continue;
      const bool round = known->size() == 2;  // across and high
      // With two numbers the width serves as depth too: [0.9, 0.75] becomes 0.9, 0.75, 0.9.
      const float wide = (*known)[0].get<float>(), high = (*known)[1].get<float>(),
                  deep = round ? wide : (*known)[2].get<float>();
      const Json& at = line["at"];
      for (const Json& place : at[0].is_array() ? at : Json::array({at})) {
        const float scale = place.size() > 4 ? place[4].get<float>() : 1;
        const Vector3 size = Vector3{wide, high, deep} * scale;
        const float heading = place.size() > 3 ? -place[3].get<float>() : 0;
        // The place is the foot and the position the middle: 0.75 high at scale 2 lifts it by
        // 0.75.
        Thing thing{known.key(), ToWorld(AsVector(place)) + Up * (size.y / 2), size, heading, round, arrangement,
                    {},          plan_["objects"][known.key()].empty()};
        if (const auto sitting = plan_.find("sitting"); sitting != plan_.end() && sitting->contains(thing.name)) {
          // Seats are measured from the foot, not the lifted middle. They are mirrored before the
          // turn, which fits the heading with its changed sign.
          for (const Json& seat : (*sitting)[thing.name])
            thing.seats.push_back(ToWorld(AsVector(place)) +
                                  Quaternion::Around(Up, heading) * ToWorld(AsVector(seat)) * scale);
        }
        things.push_back(std::move(thing));
      }
    }
  }
  return things;
}

FurnishedSpace::View FurnishedSpace::GetView(const std::string& name) const {
  // The name has to be one of the plan's cameras.
  const Json& camera = plan_["cameras"][name];
  return {ToWorld(AsVector(camera["eye"])), ToWorld(AsVector(camera["towards"])), camera["angle"].get<float>(),
          camera.value("without", std::vector<std::string>())};
}
