/*
 * Reads meshes into a ModelData and checks them on the way. ReadMeshes hands each primitive to
 * ReadPart, which gathers accessors by attribute name, first from ReadDraco and then the plain
 * ones, and makes vectors, bones, triangles and blend shapes of them. Only when the indices are
 * checked does it mirror the part into our axes. Data that doesn't fit throws, and ModelData::Read
 * turns that into a message and an empty model. Materials must have been read before, since
 * ReadPart passes their number on to Index.
 */
#include <draco/compression/decode.h>

#include <map>

#include "engine/files/GlbReader.h"

// The meshes of a GLB file: attributes, indices, blend shapes, and Draco's packed form of them.

namespace {
using Broken = GlbReader::Broken;

// Gives a null value for a missing name, and also when `from` is no object. Lookups can therefore
// be nested without checks, and a loop over the result simply doesn't run.
const Json& Member(const Json& from, const char* name) {
  static const Json none;
  auto found = from.is_object() ? from.find(name) : from.end();
  return found != from.end() ? *found : none;
}

// Strips and fans become plain triangles; lines and points have none.
std::vector<uint32_t> Triangles(std::vector<uint32_t> indices, int mode) {
  std::vector<uint32_t> triangles;
  if (mode == 4) {
    triangles = std::move(indices);
    // An incomplete last triangle is dropped: 8 indices become 6.
    triangles.resize(triangles.size() / 3 * 3);
  } else if (mode == 5 || mode == 6) {
    // In a strip every other triangle swaps its first two corners to keep facing the same way: 0 1
    // 2 3 gives 0 1 2 and 2 1 3. A fan gives 0 1 2 and 0 2 3. Fewer than three indices give
    // nothing.
    for (size_t i = 2; i < indices.size(); ++i) {
      uint32_t first = mode == 6 ? indices[0] : indices[i - 2 + (i & 1)];
      uint32_t second = mode == 6 ? indices[i - 1] : indices[i - 1 - (i & 1)];
      triangles.insert(triangles.end(), {first, second, indices[i]});
    }
  }
  return triangles;
}

// Translates Draco's types into the numbers that glTF uses for its accessors, so that unpacked
// attributes can be read like plain ones.
int ComponentTypeOf(draco::DataType type) {
  switch (type) {
    case draco::DT_INT8: return 5120;
    case draco::DT_UINT8: return 5121;
    case draco::DT_INT16: return 5122;
    case draco::DT_UINT16: return 5123;
    case draco::DT_UINT32: return 5125;
    case draco::DT_FLOAT32: return 5126;
    default: throw Broken("a packed mesh has an unknown type");
  }
}
}  // namespace

// Copies as many floats into each vector as the accessor has components, so this number must lie
// between `least` and `width`. Three-part colours read into a Vector4 start at floats 0, 3, 6 and
// so on, and leave `w` as it was constructed.
template <class T>
std::vector<T> GlbReader::Vectors(const Accessor& accessor, int least, int width) const {
  std::vector<float> values = Floats(accessor, std::clamp(accessor.width, least, width));
  std::vector<T> vectors(accessor.count);
  size_t from = static_cast<size_t>(accessor.width);
  for (size_t i = 0; i < vectors.size(); ++i) std::memcpy(&vectors[i], values.data() + i * from, from * sizeof(float));
  return vectors;
}

void GlbReader::ReadMeshes() {
  for (const Json& from : List("meshes")) {
    ModelData::Mesh& mesh = model_.meshes.emplace_back();
    if (from.contains("name") && from["name"].is_string()) mesh.name = from["name"].get<std::string>();
    for (const Json& name : Member(Member(from, "extras"), "targetNames")) {
      // A name that isn't text still takes its place, since names, weights and shapes are matched
      // by their position.
      mesh.shapeNames.push_back(name.is_string() ? name.get<std::string>() : "");
    }
    for (const Json& weight : Member(from, "weights")) {
      mesh.shapeWeights.push_back(weight.is_number() ? weight.get<float>() : 0);
    }
    for (const Json& part : Member(from, "primitives")) ReadPart(part, mesh);
    // The first part that was kept decides how many shapes there are. Missing names become empty
    // and missing weights 0; surplus ones are dropped.
    size_t shapes = mesh.parts.empty() ? 0 : mesh.parts[0].shapes.size();
    mesh.shapeNames.resize(shapes);
    mesh.shapeWeights.resize(shapes);
  }
}

void GlbReader::ReadPart(const Json& from, ModelData::Mesh& mesh) {
  // Without a mode, glTF means plain triangles, which is 4.
  int mode = Member(from, "mode").is_number_integer() ? from["mode"].get<int>() : 4;
  if (mode < 4 || mode > 6) {
    model_.notes.push_back("Lines and points of " + mesh.name + " were left out");
    return;
  }
  ModelData::Part part;
  part.material = Index(from, "material", model_.materials.size());
  std::map<std::string, Accessor, std::less<>> attributes;
  const Json& names = Member(from, "attributes");
  const Json& draco = Member(Member(from, "extensions"), "KHR_draco_mesh_compression");
  if (draco.is_object()) ReadDraco(draco, names, attributes, part);
  for (const auto& [name, accessor] : names.items()) {
    // What Draco has delivered under the same name stays; the plain accessor is read only for the
    // rest.
    if (accessor.is_number_integer() && !attributes.contains(name)) attributes[name] = Read(accessor.get<int64_t>());
  }
  auto positions = attributes.find("POSITION");
  if (positions == attributes.end()) throw Broken("a mesh has no positions");
  part.positions = Vectors<Vector3>(positions->second, 3, 3);
  // The positions set the number of corners, and every other attribute and shape is held against
  // it.
  size_t count = part.positions.size();

  auto take = [&](const char* name, auto& into, int least, int width) {
    auto found = attributes.find(name);
    // An attribute the file doesn't have leaves its vector empty, which is no error.
    if (found == attributes.end()) return;
    into = Vectors<typename std::remove_reference_t<decltype(into)>::value_type>(found->second, least, width);
    if (into.size() != count) throw Broken(std::string("a mesh has too few or too many of ") + name);
  };
  take("NORMAL", part.normals, 3, 3);
  take("TANGENT", part.tangents, 4, 4);
  take("TEXCOORD_0", part.uv[0], 2, 2);
  take("TEXCOORD_1", part.uv[1], 2, 2);
  take("COLOR_0", part.colors, 3, 4);
  // Colours of three components filled only x, y and z, so they are made opaque here.
  if (auto found = attributes.find("COLOR_0"); found != attributes.end() && found->second.width == 3) {
    for (Vector4& color : part.colors) color.w = 1;
  }
  ReadBones(attributes, part);

  // Draco has already delivered whole triangles, so `mode` must not be applied to them again.
  if (!draco.is_object()) {
    std::vector<uint32_t> indices;
    if (Member(from, "indices").is_number_integer()) {
      indices = Whole(Read(from["indices"].get<int64_t>()));
    } else {
      Spend(count * 4);
      indices.resize(count);
      // Without indices the corners are used in the order in which they are stored.
      for (uint32_t i = 0; i < count; ++i) indices[i] = i;
    }
    part.indices = Triangles(std::move(indices), mode);
  }
  // Checked for packed and plain indices alike, so that whoever uses the part later can look up
  // positions by them.
  for (uint32_t index : part.indices) {
    if (index >= count) throw Broken("a triangle has a corner that is missing");
  }

  for (const Json& target : Member(from, "targets")) {
    ModelData::Shape& shape = part.shapes.emplace_back();
    auto deltas = [&](const char* name, std::vector<Vector3>& into) {
      // A shape may change positions or normals alone; the other list then stays empty.
      if (!Member(target, name).is_number_integer()) return;
      into = Vectors<Vector3>(Read(target[name].get<int64_t>()), 3, 3);
      if (into.size() != count) throw Broken("a blend shape doesn't fit its mesh");
      // These are differences, so mirroring changes only the sign of x, as it does for the
      // positions they are added to.
      for (Vector3& delta : into) delta.x = -delta.x;
    };
    deltas("POSITION", shape.positions);
    deltas("NORMAL", shape.normals);
  }

  // Into our left-handed world: x changes its sign, so triangles are turned round; textures begin at the bottom.
  for (Vector3& position : part.positions) position.x = -position.x;
  for (Vector3& normal : part.normals) normal.x = -normal.x;
  for (Vector4& tangent : part.tangents) {
    tangent.x = -tangent.x;
    // Mirroring turns the cross product of normal and tangent round. `w` is the sign applied to
    // it, so it changes too and the bitangent stays right.
    tangent.w = -tangent.w;
  }
  for (auto& set : part.uv) {
    for (Vector2& uv : set) uv.y = 1 - uv.y;
  }
  // 0 1 2 becomes 0 2 1. Both sources of indices deliver whole triangles, so `i + 2` is always
  // there.
  for (size_t i = 0; i < part.indices.size(); i += 3) std::swap(part.indices[i + 1], part.indices[i + 2]);
  mesh.parts.push_back(std::move(part));
}

// Some exporters let more than four bones pull at a corner, in further sets of four: the strongest four stay.
void GlbReader::ReadBones(const std::map<std::string, Accessor, std::less<>>& attributes, ModelData::Part& part) const {
  size_t count = part.positions.size();
  // Sets are counted up from 0 until the joints or the weights of one are missing.
  for (int set = 0;; ++set) {
    auto joints = attributes.find("JOINTS_" + std::to_string(set));
    auto weights = attributes.find("WEIGHTS_" + std::to_string(set));
    if (joints == attributes.end() || weights == attributes.end()) return;
    std::vector<uint32_t> bones = Whole(joints->second);
    std::vector<float> shares = Floats(weights->second, 4);
    if (bones.size() != count * 4 || shares.size() != count * 4) throw Broken("a mesh has too few or too many joints");
    // From the second set on this changes nothing, so what earlier sets left is there to compete
    // with.
    part.joints.resize(count);
    part.weights.resize(count);
    // `i` runs over all shares of this set, four a corner, so `i / 4` is the corner.
    for (size_t i = 0; i < bones.size(); ++i) {
      Vector4& own = part.weights[i / 4];
      float* const kept[] = {&own.x, &own.y, &own.z, &own.w};
      // With 0.5, 0.3, 0.15 and 0.05 kept, a share of 0.1 takes the place of 0.05, and its bone
      // takes the same slot in `joints`. A share that is no larger than the weakest is passed
      // over, so of equal ones the earlier stays.
      size_t weakest = 0;
      for (size_t j = 1; j < 4; ++j) {
        if (*kept[j] < *kept[weakest]) weakest = j;
      }
      if (shares[i] <= *kept[weakest]) continue;
      *kept[weakest] = shares[i];
      // Larger numbers are held at 65535; cut to 16 bits, 65536 would turn into bone 0.
      part.joints[i / 4][weakest] = static_cast<uint16_t>(std::min(bones[i], uint32_t{UINT16_MAX}));
    }
  }
}

// Unpacks the triangles straight into the part, and each attribute into an Accessor with bytes of
// its own. ReadPart then handles these as if they had come from the file unpacked.
void GlbReader::ReadDraco(const Json& from, const Json& attributes, std::map<std::string, Accessor, std::less<>>& into,
                          ModelData::Part& part) {
  if (!Member(from, "bufferView").is_number_integer()) throw Broken("a packed mesh is missing");
  auto bytes = View(from["bufferView"].get<int64_t>());
  draco::DecoderBuffer buffer;
  buffer.Init(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  draco::Decoder decoder;
  auto decoded = decoder.DecodeMeshFromBuffer(&buffer);
  if (!decoded.ok() || !decoded.value()) throw Broken("a packed mesh can't be unpacked");
  const draco::Mesh& mesh = *decoded.value();
  size_t points = mesh.num_points();
  // Three indices of 4 bytes for each face, counted before the memory for them is reserved.
  Spend(size_t{mesh.num_faces()} * 12);
  part.indices.reserve(size_t{mesh.num_faces()} * 3);
  for (draco::FaceIndex face(0); face < mesh.num_faces(); ++face) {
    for (draco::PointIndex corner : mesh.face(face)) part.indices.push_back(corner.value());
  }
  const Json& ids = Member(from, "attributes");
  for (const auto& [name, id] : ids.items()) {
    // Only attributes that the primitive itself names as well are taken over.
    if (!IsCount(id) || !attributes.contains(name)) continue;
    const draco::PointAttribute* attribute = mesh.GetAttributeByUniqueId(id.get<uint32_t>());
    if (!attribute) throw Broken("a packed mesh lacks " + name);
    Accessor& read = into[name];
    read.count = points;
    read.width = attribute->num_components();
    read.type = ComponentTypeOf(attribute->data_type());
    read.normalized = attribute->normalized();
    const Json& declared = Member(attributes, name.c_str());
    // If the primitive names a valid accessor, that one decides, not the packed data. When it
    // doesn't say `normalized`, the comparison with null gives false.
    if (IsCount(declared) && declared.get<size_t>() < List("accessors").size()) {
      read.normalized = Member(List("accessors")[declared.get<size_t>()], "normalized") == true;
    }
    size_t element = static_cast<size_t>(attribute->byte_stride());
    size_t packed =
        static_cast<size_t>(read.width) * static_cast<size_t>(draco::DataTypeLength(attribute->data_type()));
    // `packed` is the size of one value without gaps, 12 bytes for three floats. A smaller stride
    // would make the copying below read into the next value.
    if (element < packed || read.width < 1 || read.width > 4) throw Broken("a packed mesh has a wrong attribute");
    Spend(points * packed);
    read.bytes.resize(points * packed);
    for (draco::PointIndex point(0); point < points; ++point) {
      // Several points can share one stored value. Each gets a copy of its own here, since the
      // indices count points and not values.
      draco::AttributeValueIndex value = attribute->mapped_index(point);
      if (value >= static_cast<uint32_t>(attribute->size())) throw Broken("a packed mesh points nowhere");
      std::memcpy(read.bytes.data() + point.value() * packed, attribute->GetAddress(value), packed);
    }
  }
}

// The file counts from the top, and so does its turning; we count from the bottom.
Vector2 ModelData::TexturePlaces::At(Vector2 uv) const {
  float x = uv.x * scale.x, down = (1 - uv.y) * scale.y, sine = std::sin(rotation), cosine = std::cos(rotation);
  // Without rotation this is `offset.y + uv.y * scale.y`: for uv.y 0.25, scale 2 and offset 0.5,
  // `down` is 1.5 and the result 0.5 + 2 - 1.5 = 1.
  return {cosine * x + sine * down + offset.x, offset.y + scale.y + sine * x - cosine * down};
}

namespace {
template <class F>
std::optional<ModelData::TexturePlaces> FirstPlaces(const ModelData::Material& material, F wanted) {
  // The order of this list decides which map counts as the first. Maps without a texture are
  // passed over, as their places mean nothing.
  for (const ModelData::TextureUse* use :
       {&material.baseMap, &material.normalMap, &material.surfaceMap, &material.emissionMap, &material.occlusionMap}) {
    if (use->texture >= 0 && wanted(*use)) return *use;
  }
  return {};
}
}  // namespace

ModelData::TexturePlaces ModelData::Material::firstPlaces() const {
  return FirstPlaces(*this, [](const TexturePlaces&) { return true; }).value_or(TexturePlaces());
}

// The places of the first map that differ from firstPlaces, or nothing if all maps agree. A third
// placement isn't reported.
std::optional<ModelData::TexturePlaces> ModelData::Material::secondPlaces() const {
  return FirstPlaces(*this, [first = firstPlaces()](const TexturePlaces& one) { return !(one == first); });
}

size_t ModelData::Triangles() const {
  size_t count = 0;
  for (const Mesh& mesh : meshes) {
    for (const Part& part : mesh.parts) count += part.indices.size() / 3;
  }
  return count;
}

std::string ModelData::Read(std::span<const uint8_t> file, ModelData& into) {
  // Emptied at the start and again after a failure, so the caller never gets a half-read model. An
  // empty text means that it worked.
  into = {};
  try {
    GlbReader(file, into).ReadAll();
    return "";
  } catch (const std::exception& problem) {
    into = {};
    return problem.what();
  }
}
