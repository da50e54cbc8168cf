/*
 * Packs a finished person into one binary glTF (GLB) file held in memory. Glb writes the bones as
 * nodes, then has WriteMesh turn face and body into accessors, while Buffer gathers the raw
 * numbers and the views that point into them. Nodes, meshes and joints refer to one another by
 * index, so the order in which they are pushed matters. The JSON text is made once the last
 * numbers are in the buffer, and the two go out as chunks behind a header.
 */
#include <cstring>

#include "base/data/Json.h"
#include "content/people/PersonModel.h"

namespace {

using enum HumanBone;

// The binary part of the file, and the views into it.
struct Buffer {
  std::vector<uint8_t> bytes;
  Json views = Json::array(), accessors = Json::array();

  // Copies the values as they lie in memory and returns the index of their new accessor, so T must
  // be laid out just as componentType and type say. One view goes with each accessor. A target of
  // 0 is left out of the view.
  template <class T>
  int Add(const std::vector<T>& values, int componentType, const char* type, int target, bool bounds = false,
          bool normalized = false) {
    size_t start = bytes.size(), size = values.size() * sizeof(T);
    // Padding to four bytes keeps the next start aligned, while byteLength tells the true size:
    // three 16-bit indices fill 6 bytes and take up 8.
    bytes.resize(start + (size + 3) / 4 * 4);
    std::memcpy(bytes.data() + start, values.data(), size);
    Json view = {{"buffer", 0}, {"byteOffset", start}, {"byteLength", size}};
    if (target) view["target"] = target;
    views.push_back(view);
    Json accessor = {
        {"bufferView", views.size() - 1}, {"componentType", componentType}, {"count", values.size()}, {"type", type}};
    if (normalized) accessor["normalized"] = true;
    if constexpr (std::is_same_v<T, Vector3>) {
      if (bounds) {
        Bounds box;
        for (Vector3 value : values) box.Add(value);
        accessor["min"] = {box.min.x, box.min.y, box.min.z};
        accessor["max"] = {box.max.x, box.max.y, box.max.z};
      }
    }
    accessors.push_back(accessor);
    return static_cast<int>(accessors.size()) - 1;
  }
};

// Codes set by glTF. Short and Byte are the unsigned kinds, as the uint16_t and uint8_t arrays
// need.
constexpr int Float = 5126, Short = 5123, Byte = 5121, Vertices = 34962, Indices = 34963;

Json WriteMesh(const PersonModel::Mesh& mesh, Buffer& buffer) {
  std::vector<Vector3> places, normals;
  std::vector<std::array<uint16_t, 4>> colors;
  std::vector<std::array<uint8_t, 4>> bones;
  std::vector<std::array<float, 4>> weights;
  std::vector<uint16_t> indices;
  for (const PersonModel::Point& point : mesh.points) {
    places.push_back(point.place);
    normals.push_back(point.normal.Unit());
    // Adding 0.5 rounds to the nearest step: 0.5 becomes 32768. Cover travels as the colour's
    // alpha.
    auto level = [](float value) { return static_cast<uint16_t>(Clamp01(value) * 65535 + 0.5f); };
    colors.push_back({level(point.color.x), level(point.color.y), level(point.color.z), level(point.cover)});
    bones.push_back(point.bones);
    weights.push_back(point.weights);
  }
  for (const auto& triangle : mesh.triangles) {
    // Sixteen bits limit a mesh to 65535 points, as glTF reserves the index 65535.
    for (uint32_t index : triangle) indices.push_back(static_cast<uint16_t>(index));
  }
  Json attributes = {{"POSITION", buffer.Add(places, Float, "VEC3", Vertices, true)},
                     {"NORMAL", buffer.Add(normals, Float, "VEC3", Vertices)},
                     {"COLOR_0", buffer.Add(colors, Short, "VEC4", Vertices, false, true)},
                     {"JOINTS_0", buffer.Add(bones, Byte, "VEC4", Vertices)},
                     {"WEIGHTS_0", buffer.Add(weights, Float, "VEC4", Vertices)}};
  Json part = {{"attributes", attributes}, {"indices", buffer.Add(indices, Short, "SCALAR", Indices)}, {"material", 0}};
  Json written = {{"name", mesh.name}};
  if (!mesh.expressions.empty()) {
    Json names = Json::array(), targets = Json::array(), rest = Json::array();
    // Names, rest weights and targets belong together by position. A rest weight of 0 shows the
    // mesh without the expression.
    for (const PersonModel::Expression& expression : mesh.expressions) {
      names.push_back(expression.name);
      rest.push_back(0);
      targets.push_back({{"POSITION", buffer.Add(expression.moves, Float, "VEC3", Vertices, true)},
                         {"NORMAL", buffer.Add(expression.turns, Float, "VEC3", Vertices)}});
    }
    part["targets"] = targets;
    written["weights"] = rest;
    written["extras"] = {{"targetNames", names}};
  }
  written["primitives"] = Json::array({part});
  return written;
}

}  // namespace

// The names are built on the first call and kept, so the pointer stays valid for the rest of the
// run.
const char* PersonModel::JointName(HumanBone bone) {
  static const auto names = [] {
    std::array<std::string, HumanBoneCount> made;
    auto set = [&](HumanBone at, const char* name) { made[static_cast<size_t>(at)] = name; };
    set(Hips, "Hips");
    set(Spine, "Spine");
    set(Chest, "Spine1");
    set(UpperChest, "Spine2");
    set(Neck, "Neck");
    set(Head, "Head");
    set(Jaw, "Jaw");
    for (size_t side = 0; side < 2; ++side) {
      const std::string word = side ? "Right" : "Left";
      for (auto [left, name] : {std::pair{LeftEye, "Eye"},
                                {LeftShoulder, "Shoulder"},
                                {LeftUpperArm, "Arm"},
                                {LeftLowerArm, "ForeArm"},
                                {LeftHand, "Hand"},
                                {LeftUpperLeg, "UpLeg"},
                                {LeftLowerLeg, "Leg"},
                                {LeftFoot, "Foot"},
                                {LeftToes, "ToeBase"}}) {
        // Counts on each right bone standing directly after its left one in HumanBone.
        made[static_cast<size_t>(left) + side] = word + name;
      }
      // A hand's 15 finger bones must follow one another in this order: the fifth on the right
      // becomes RightHandIndex2.
      size_t bone = static_cast<size_t>(side ? RightThumbProximal : LeftThumbProximal);
      for (const char* finger : {"Thumb", "Index", "Middle", "Ring", "Pinky"}) {
        for (const char* joint : {"1", "2", "3"}) made[bone++] = word + "Hand" + finger + joint;
      }
    }
    return made;
  }();
  return names[static_cast<size_t>(bone)].c_str();
}

std::vector<uint8_t> PersonModel::Glb() const {
  Buffer buffer;
  // Node 0 holds everything, 1 to 55 are the bones, then the top of the head and the two meshes.
  Json nodes = Json::array(), joints = Json::array();
  auto list = [](Vector3 v) { return Json::array({v.x, v.y, v.z}); };
  nodes.push_back({{"name", "Armature"}, {"children", {1, HumanBoneCount + 2, HumanBoneCount + 3}}});
  std::vector<Matrix4> inverse;
  // Bone i becomes node i + 1 and joint i, the number by which JOINTS_0 calls it.
  for (size_t i = 0; i < HumanBoneCount; ++i) {
    HumanBone bone = static_cast<HumanBone>(i);
    Json children = Json::array();
    for (size_t other = 1; other < HumanBoneCount; ++other) {
      if (ParentOf(static_cast<HumanBone>(other)) == bone) children.push_back(other + 1);
    }
    if (bone == Head) children.push_back(HumanBoneCount + 1);
    // Nodes carry places relative to their parent. The hips hang from node 0, which has no
    // translation.
    Vector3 parent = bone == Hips ? Vector3{} : this->joints[static_cast<size_t>(ParentOf(bone))];
    Json node = {{"name", JointName(bone)}, {"translation", list(this->joints[i] - parent)}};
    if (!children.empty()) node["children"] = children;
    nodes.push_back(node);
    joints.push_back(i + 1);
    // The bones rest unturned, so moving back by the joint's place undoes the whole rest pose.
    inverse.push_back(Matrix4::Pose(-this->joints[i], {}));
  }
  nodes.push_back({{"name", "HeadTop_End"}, {"translation", list(headTop - this->joints[static_cast<size_t>(Head)])}});
  nodes.push_back({{"name", face.name}, {"mesh", 0}, {"skin", 0}});
  nodes.push_back({{"name", body.name}, {"mesh", 1}, {"skin", 0}});

  Json file = {{"asset", {{"version", "2.0"}, {"generator", "Quelt"}}}, {"scene", 0}, {"scenes", {{{"nodes", {0}}}}}};
  file["nodes"] = nodes;
  Json meshes = Json::array();
  // The face must come before the body: the nodes above name them as meshes 0 and 1.
  meshes.push_back(WriteMesh(face, buffer));
  meshes.push_back(WriteMesh(body, buffer));
  file["meshes"] = meshes;
  file["materials"] = {
      {{"name", "Person"}, {"pbrMetallicRoughness", {{"metallicFactor", 0}, {"roughnessFactor", 0.9}}}}};
  file["skins"] = {
      {{"joints", joints}, {"skeleton", 1}, {"inverseBindMatrices", buffer.Add(inverse, Float, "MAT4", 0)}}};
  // Taken after the last Add, the one for the inverse matrices; anything added later would be
  // missing from the file.
  file["accessors"] = buffer.accessors;
  file["bufferViews"] = buffer.views;
  file["buffers"] = {{{"byteLength", buffer.bytes.size()}}};

  std::string text = file.dump();
  // A chunk's length is a multiple of four, and JSON allows spaces at its end: 101 bytes become
  // 104.
  text.resize((text.size() + 3) / 4 * 4, ' ');
  std::vector<uint8_t> glb;
  // Writes 32 bits, lowest byte first, whatever the machine's own order.
  auto number = [&](size_t value) {
    for (int shift = 0; shift < 32; shift += 8) glb.push_back(static_cast<uint8_t>(value >> shift));
  };
  number(0x46546C67);
  number(2);
  // Seven numbers of four bytes make the 28: five before the text, two between it and the binary
  // part.
  number(28 + text.size() + buffer.bytes.size());
  number(text.size());
  number(0x4E4F534A);
  glb.insert(glb.end(), text.begin(), text.end());
  number(buffer.bytes.size());
  number(0x004E4942);
  glb.insert(glb.end(), buffer.bytes.begin(), buffer.bytes.end());
  return glb;
}
