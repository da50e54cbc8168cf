#include <cstring>
#include <map>
#include <numeric>

#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "content/people/PersonModel.h"
#include "content/spaces/SpacePlan.h"
#include "samples/Samples.h"

namespace {

using Surfaces = std::vector<SpacePlan::Surface>;

constexpr const char* Whole = "model";  // all of it that stands still

Vector3 Tilt(const Json& move) {
  const Json tilt = move.value("tilt", Json{0, 0, 0});
  return {tilt[0].get<float>(), tilt[1].get<float>(), tilt[2].get<float>()};
}

// A binary glTF file with a part for each material. What moves is a node of its own, around whose origin it turns. A
// place that people walk through also says where one sees it from, and has boxes in which nobody can stand.
std::vector<uint8_t> ToGlb(const std::string& name, const Surfaces& surfaces, const Json& materials,
                           const Json& place = Json::object()) {
  std::vector<uint8_t> bytes;
  Json views = Json::array(), accessors = Json::array(), looks = Json::array();
  std::map<std::string, Json> groups;  // their parts
  auto add = [&]<class T>(const std::vector<T>& values, int component, const char* type) {
    size_t start = bytes.size(), size = values.size() * sizeof(T);
    bytes.resize(start + size);
    std::memcpy(bytes.data() + start, values.data(), size);
    views.push_back({{"buffer", 0}, {"byteOffset", start}, {"byteLength", size}});
    accessors.push_back(
        {{"bufferView", views.size() - 1}, {"componentType", component}, {"count", values.size()}, {"type", type}});
    return accessors.size() - 1;
  };
  for (const SpacePlan::Surface& surface : surfaces) {
    std::vector<Vector3> places, normals, colors;
    std::vector<uint32_t> indices;
    Bounds bounds;
    for (const SpacePlan::Corner& corner : surface.corners) {
      places.push_back(corner.place);
      normals.push_back(corner.normal.Unit());
      colors.push_back(corner.color);
      bounds.Add(corner.place);
    }
    for (const auto& face : surface.faces) indices.insert(indices.end(), face.begin(), face.end());
    size_t place = add(places, 5126, "VEC3");
    accessors[place]["min"] = {bounds.min.x, bounds.min.y, bounds.min.z};
    accessors[place]["max"] = {bounds.max.x, bounds.max.y, bounds.max.z};
    Json attributes{
        {"POSITION", place}, {"NORMAL", add(normals, 5126, "VEC3")}, {"COLOR_0", add(colors, 5126, "VEC3")}};
    groups[surface.group].push_back(
        {{"attributes", attributes}, {"indices", add(indices, 5125, "SCALAR")}, {"material", looks.size()}});

    const Json& material = materials[surface.material];
    Json look{{"name", surface.material},
              {"pbrMetallicRoughness", {{"metallicFactor", 0}, {"roughnessFactor", material.value("rough", 0.8f)}}}};
    if (material.value("sides", 1) == 2) look["doubleSided"] = true;
    if (material.contains("light")) look["emissiveFactor"] = {0.9f, 0.75f, 0.5f};
    looks.push_back(look);
  }
  Json meshes = Json::array({{{"name", name}, {"primitives", groups[Whole]}}}), roots = Json::array({0}),
       nodes = Json::array({{{"name", name}, {"mesh", 0}}});
  auto put = [&](Json node) {
    roots.push_back(nodes.size());
    nodes.push_back(std::move(node));
  };
  for (const Json& move : PartOf(place, "moves")) {
    const Quaternion tilt = Quaternion::Euler(Tilt(move));
    Json node{{"name", move["name"]},
              {"mesh", meshes.size()},
              {"translation", move["at"]},
              {"rotation", {tilt.x, tilt.y, tilt.z, tilt.w}}};
    meshes.push_back({{"name", move["node"]}, {"primitives", groups[TextOf(move, "node")]}});
    const auto below =
        std::ranges::find_if(nodes, [&](const Json& one) { return move.contains("on") && one["name"] == move["on"]; });
    if (below == nodes.end()) {
      put(std::move(node));
    } else {
      (*below)["children"].push_back(nodes.size());
      nodes.push_back(std::move(node));
    }
  }
  for (const Json& view : PartOf(place, "views")) {
    const Json &at = view["at"], &to = view["to"];
    const float half = std::atan2(to[0].get<float>() - at[0].get<float>(), to[2].get<float>() - at[2].get<float>()) / 2;
    put({{"name", view["name"]}, {"translation", at}, {"rotation", {0, std::sin(half), 0, std::cos(half)}}});
  }
  // Faces on which people draw, and those that are made for words: the program finds them by these names.
  for (const auto& [kind, name] : {std::pair{"boards", "Whiteboard"}, {"words", "Lettering"}}) {
    for (const Json& face : PartOf(place, kind)) {
      put({{"name", name},
           {"translation", {face[0], face[1], face[2]}},
           {"rotation", {0, 1, 0, 0}},
           {"scale", {face[3], face[4], 1}}});
    }
  }
  if (const Json& solid = PartOf(place, "solid"); solid.is_array()) {
    std::vector<Vector3> corners;
    for (float x : {-0.5f, 0.5f}) {
      for (float y : {-0.5f, 0.5f}) {
        for (float z : {-0.5f, 0.5f}) corners.push_back({x, y, z});
      }
    }
    const std::vector<uint32_t> faces{0, 1, 3, 0, 3, 2, 4, 6, 7, 4, 7, 5, 0, 4, 5, 0, 5, 1,
                                      2, 3, 7, 2, 7, 6, 0, 2, 6, 0, 6, 4, 1, 5, 7, 1, 7, 3};
    size_t box = add(corners, 5126, "VEC3");
    accessors[box]["min"] = {-0.5, -0.5, -0.5};
    accessors[box]["max"] = {0.5, 0.5, 0.5};
    const Json part{{"attributes", {{"POSITION", box}}}, {"indices", add(faces, 5125, "SCALAR")}};
    const size_t mesh = meshes.size();
    meshes.push_back({{"name", "Box"}, {"primitives", Json::array({part})}});
    for (const Json& bounds : solid) {
      Json middle, size;
      for (size_t axis = 0; axis < 3; ++axis) {
        const float low = bounds[0][axis].get<float>(), high = bounds[1][axis].get<float>();
        middle.push_back((low + high) / 2);
        size.push_back(high - low);
      }
      put({{"name", "COL_" + std::to_string(nodes.size())}, {"mesh", mesh}, {"translation", middle}, {"scale", size}});
    }
  }
  std::string json = WriteJson({{"asset", {{"version", "2.0"}}},
                                {"scene", 0},
                                {"scenes", Json::array({{{"nodes", roots}}})},
                                {"nodes", nodes},
                                {"meshes", meshes},
                                {"materials", looks},
                                {"accessors", accessors},
                                {"bufferViews", views},
                                {"buffers", {{{"byteLength", bytes.size()}}}}});
  json.resize((json.size() + 3) / 4 * 4, ' ');

  std::vector<uint8_t> file;
  auto word = [&file](size_t value) {
    for (int shift = 0; shift < 32; shift += 8) file.push_back(static_cast<uint8_t>(value >> shift));
  };
  word(0x46546C67);
  word(2);
  word(28 + json.size() + bytes.size());
  word(json.size());
  word(0x4E4F534A);
  file.insert(file.end(), json.begin(), json.end());
  word(bytes.size());
  word(0x004E4942);
  file.insert(file.end(), bytes.begin(), bytes.end());
  return file;
}

// From where a picture is taken, and in what light.
struct Shot {
  float above = 22, aside = -32;  // degrees
  float floor = -1e9f;            // what lies below it may leave the picture
  bool stands = false;            // with a shadow on the floor
  Vector3 lamp{0.4f, 0.8f, 0.55f};
  float shade = 0.35f, fromAbove = 0.25f, fromLamp = 0.6f;
};

constexpr int Size = 512;  // of a picture while it is drawn, in pixels

// Goes through the pixels of a triangle, with the share that each corner has in them.
template <class Each>
void Fill(const Vector3 (&at)[3], const Each& each) {
  const float area = (at[1].x - at[0].x) * (at[2].y - at[0].y) - (at[2].x - at[0].x) * (at[1].y - at[0].y);
  if (std::abs(area) < 1e-6f) return;
  const auto [left, right] = std::minmax({at[0].x, at[1].x, at[2].x});
  const auto [low, high] = std::minmax({at[0].y, at[1].y, at[2].y});
  for (int y = std::max(0, static_cast<int>(low)); y <= std::min<int>(Size - 1, static_cast<int>(high)); ++y) {
    for (int x = std::max(0, static_cast<int>(left)); x <= std::min<int>(Size - 1, static_cast<int>(right)); ++x) {
      const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
      const float b = ((px - at[0].x) * (at[2].y - at[0].y) - (at[2].x - at[0].x) * (py - at[0].y)) / area;
      const float c = ((at[1].x - at[0].x) * (py - at[0].y) - (px - at[0].x) * (at[1].y - at[0].y)) / area;
      if (b >= 0 && c >= 0 && b + c <= 1) each(x, y, 1 - b - c, b, c);
    }
  }
}

// Each pixel becomes the mean of those around it, along rows (a step of 1) or columns.
void Soften(std::vector<float>& shade, size_t step) {
  constexpr int Reach = 12;
  const size_t across = step == 1 ? Size : 1;
  std::vector<float> line(Size);
  for (size_t start = 0; start < Size; ++start) {
    for (size_t i = 0; i < Size; ++i) line[i] = shade[start * across + i * step];
    for (int i = 0; i < Size; ++i) {
      const auto first = line.begin() + std::max(i - Reach, 0), last = line.begin() + std::min(i + Reach + 1, Size);
      shade[start * across + static_cast<size_t>(i) * step] = std::accumulate(first, last, 0.0f) / (2 * Reach + 1);
    }
  }
}

// A small picture of the model.
Pixels Portrait(const Surfaces& surfaces, const Shot& shot = {}) {
  Quaternion view = Quaternion::Around(Right, shot.above) * Quaternion::Around(Up, shot.aside);
  Vector3 lamp = shot.lamp.Unit();
  float ground = 1e9f;
  for (const auto& surface : surfaces) {
    for (const auto& corner : surface.corners) ground = std::min(ground, corner.place.y);
  }
  const auto below = [&](Vector3 place) { return Vector3{place.x, ground, place.z}; };
  Bounds bounds;
  for (const auto& surface : surfaces) {
    for (const auto& corner : surface.corners) {
      if (corner.place.y > shot.floor) bounds.Add(view * corner.place);
      if (shot.stands) bounds.Add(view * below(corner.place));
    }
  }
  Vector3 middle = (bounds.min + bounds.max) * 0.5f, extent = bounds.max - bounds.min;
  float scale = 0.86f * Size / std::max(extent.x, extent.y);
  const auto seen = [&](Vector3 place) { return (view * place - middle) * scale + Vector3{Size / 2, Size / 2, 0}; };

  Pixels pixels(Size, Size);
  std::vector<float> depth(Size * Size, -1e9f), shade(Size * Size);
  for (const auto& surface : surfaces) {
    for (const auto& face : surface.faces) {
      Vector3 at[3], light[3], shadow[3];
      for (size_t i = 0; i < 3; ++i) {
        const SpacePlan::Corner& corner = surface.corners[face[i]];
        at[i] = seen(corner.place);
        shadow[i] = seen(below(corner.place));
        float shine = shot.shade + shot.fromAbove * corner.normal.y +
                      shot.fromLamp * std::max(0.0f, Dot(corner.normal.Unit(), lamp));
        light[i] = corner.color * shine;
      }
      Fill(at, [&](int x, int y, float a, float b, float c) {
        const float z = a * at[0].z + b * at[1].z + c * at[2].z;
        float& nearest = depth[static_cast<size_t>(y * Size + x)];
        if (z <= nearest) return;
        nearest = z;
        Vector3 color = light[0] * a + light[1] * b + light[2] * c;
        uint8_t* pixel = pixels.At(x, y);
        for (float level : {color.x, color.y, color.z}) {
          *pixel++ = static_cast<uint8_t>(ToDisplay(Clamp01(level)) * 255 + 0.5f);
        }
        *pixel = 255;
      });
      if (shot.stands) Fill(shadow, [&](int x, int y, auto...) { shade[static_cast<size_t>(y * Size + x)] = 1; });
    }
  }
  if (shot.stands) {
    constexpr float Dark = 0.42f;
    for (const size_t step : {1, 1, Size, Size}) Soften(shade, step);
    for (size_t i = 0; i < shade.size(); ++i) {
      uint8_t& alpha = pixels.rgba[i * 4 + 3];
      if (alpha == 0) alpha = static_cast<uint8_t>(std::lround(shade[i] * Dark * 255));
    }
  }
  return pixels.Halved();
}

}  // namespace

bool Samples::SaveModel(const Json& plan, const std::string& object, const std::string& file, const Json& place) {
  Json own = plan;
  own["plan"] = {{Whole, {{{"use", object}}}}};
  Json together = own["plan"][Whole];  // as it looks when nothing has moved
  std::map<std::string, Vector3> at;
  for (const Json& move : PartOf(place, "moves")) {
    const std::string node = TextOf(move, "node");
    own["plan"][node] = {{{"use", node}}};
    Vector3& pivot = at[TextOf(move, "name")];
    pivot = Vector3{move["at"][0].get<float>(), move["at"][1].get<float>(), move["at"][2].get<float>()} +
            at[TextOf(move, "on")];
    together.push_back(
        {{"use", node}, {"at", {pivot.x, pivot.y, pivot.z}}, {"turn", move.value("tilt", Json{0, 0, 0})}});
  }
  Surfaces surfaces = SpacePlan(own).Build();
  std::vector<uint8_t> glb = ToGlb(object, surfaces, own["materials"], place);
  if (at.size() > 0) {
    own["plan"] = {{Whole, together}};
    surfaces = SpacePlan(own).Build();
  }
  return Files::Write(file + ".glb", {reinterpret_cast<const char*>(glb.data()), glb.size()}) &&
         Portrait(surfaces, place.contains("views") ? Shot{.above = 38} : Shot{.above = 12, .stands = true})
             .SavePng(file + ".png");
}

// Models are made with level arms. On pictures they hang.
static Vector3 WithArmsDown(const PersonModel& person, const PersonModel::Point& point) {
  constexpr float Down = 72;  // degrees
  const bool left = point.place.x * person.joints[static_cast<size_t>(HumanBone::LeftUpperArm)].x > 0;
  const HumanBone first = left ? HumanBone::LeftUpperArm : HumanBone::RightUpperArm;
  const auto hangs = [first](HumanBone bone) {  // the whole arm down to the fingers
    while (bone != first && bone != HumanBone::Hips) bone = ParentOf(bone);
    return bone == first;
  };
  float follows = 0;
  for (size_t i = 0; i < point.bones.size(); ++i) {
    if (point.weights[i] > 0 && hangs(static_cast<HumanBone>(point.bones[i]))) follows += point.weights[i];
  }
  const Vector3 shoulder = person.joints[static_cast<size_t>(first)];
  const float turn = (shoulder.x > 0 ? -Down : Down) * follows;
  return shoulder + Quaternion::Around({0, 0, 1}, turn) * (point.place - shoulder);
}

bool Samples::SavePerson(const std::string& file, const PersonLook& look) {
  PersonModel person(look);
  std::vector<uint8_t> glb = person.Glb();
  if (!Files::Write(file + ".glb", {reinterpret_cast<const char*>(glb.data()), glb.size()})) return false;
  Surfaces surfaces;
  for (const PersonModel::Mesh* mesh : {&person.body, &person.face}) {
    SpacePlan::Surface surface{mesh->name, "matte", {}, mesh->triangles};
    const auto smile = std::ranges::find(mesh->expressions, "mouthSmile", &PersonModel::Expression::name);
    for (size_t i = 0; i < mesh->points.size(); ++i) {
      const PersonModel::Point& point = mesh->points[i];
      const Vector3 moved = smile == mesh->expressions.end() ? Vector3() : smile->moves[i] * 0.6f;
      surface.corners.push_back({WithArmsDown(person, point) + moved, point.normal, point.color});
    }
    surfaces.push_back(std::move(surface));
  }
  // Lit softly from the front, so that no chin is dark.
  const auto save = [&](HumanBone lowest, float aside, const char* end) {
    const Shot shot{.above = 4,
                    .aside = aside,
                    .floor = person.joints[static_cast<size_t>(lowest)].y,
                    .lamp = {0.1f, 0.15f, 0.95f},
                    .shade = 0.62f,
                    .fromAbove = 0.06f,
                    .fromLamp = 0.40f};
    return Portrait(surfaces, shot).SavePng(file + end);
  };
  return save(HumanBone::Neck, -8, ".png") && save(HumanBone::UpperChest, -18, "-shoulders.png");
}
