/*
 * Turns the data read from a model file into pictures and meshes ready for the device. The
 * materials decide which pictures are wanted and in what form, and `Send` rearranges and shrinks
 * the decoded pixels accordingly. Meshes are made once for each pair of mesh and skin that a node
 * uses: the parts are joined into common arrays, fitted to their materials and tied to the bones.
 * This empties the model's meshes, so `NameNodes`, which borrows names from them, has to run
 * earlier.
 */
#include "engine/models/ModelParts.h"

#include <algorithm>
#include <set>
#include <unordered_set>

#include "engine/files/PackedPixels.h"

// ---- pictures

ModelPicture ModelPicture::Of(const ModelData& model, int texture, Kind kind, float roughness) {
  // A material without this texture gets a picture numbered -1, which `All` leaves out.
  if (texture < 0) return {};
  const ModelData::Texture& from = model.textures[static_cast<size_t>(texture)];
  // The file's wrap numbers index this table, so they have to be 0, 1 or 2.
  constexpr Wrap wraps[] = {Wrap::Repeat, Wrap::Mirror, Wrap::Clamp};
  // Roughness counts for surfaces only. Elsewhere it is 1, so that materials of different
  // roughness still compare equal and share one picture.
  return {from.picture, kind, kind == Surface ? roughness : 1, from.smooth, {wraps[from.wrapX], wraps[from.wrapY]}};
}

std::vector<ModelPicture> ModelPicture::All(const ModelData& model) {
  std::vector<ModelPicture> all;
  auto add = [&](const ModelPicture& one) {
    if (one.picture >= 0 && std::find(all.begin(), all.end(), one) == all.end()) all.push_back(one);
  };
  for (const ModelData::Material& material : model.materials) {
    add(Of(model, material.baseMap.texture));
    if (material.unlit) continue;
    add(Of(model, material.normalMap.texture, Normals));
    add(Of(model, material.emissionMap.texture));
    add(Of(model, material.surfaceMap.texture, Surface, material.roughness));
    // If a material names one texture for surface and occlusion with equal settings, both give the
    // same picture and it is kept once.
    add(Of(model, material.occlusionMap.texture, Surface, material.roughness));
  }
  return all;
}

std::shared_ptr<TextureUpload> ModelPicture::Send(Pixels pixels, ModelOptions::Pictures how) const {
  // Normals, and everything when packing is off, skip the fitting to `PackedSize` and are just
  // halved until they fit: with a limit of 2048, a side of 5000 becomes 2500, then 1250.
  bool packed = how.packed && kind != Normals;
  if (packed && std::min(pixels.width, pixels.height) >= TextureUpload::WorthPacking) {
    auto [width, height] = PackedSize(pixels.width, pixels.height, how.longest);
    if (width != pixels.width || height != pixels.height) pixels = pixels.Resized(width, height);
  }
  while (std::max(pixels.width, pixels.height) > how.longest) pixels = pixels.Halved();
  if (kind == Surface) {  // the file has openness, roughness and metal in red, green and blue
    for (size_t i = 0; i < pixels.rgba.size(); i += 4) {
      uint8_t* texel = &pixels.rgba[i];
      // The order matters, as each channel is read before it is overwritten: green gives alpha,
      // red gives green, blue gives red. The extra half rounds: a roughness of 0.5 and a green of
      // 200 give 155.5, stored as 155, and a green of 0 gives 255, which still fits the byte.
      texel[3] = static_cast<uint8_t>(255.5f - std::clamp(roughness, 0.0f, 1.0f) * static_cast<float>(texel[1]));
      texel[1] = texel[0];
      texel[0] = texel[2];
    }
  }
  TextureOptions options{
      .format = packed ? TextureFormat::Packed : TextureFormat::Rgba8, .smooth = smooth, .wrap = wrap, .mips = true};
  return std::make_shared<TextureUpload>(Pixels::Halvings(std::move(pixels)), options);
}

// ---- meshes

namespace {

// Triangles without normals are flat: each gets corners of its own.
void MakeFlat(ModelData::Part& part) {
  // Works by writing out one corner per index: a square of 4 corners and 6 indices ends with 6
  // corners, numbered 0 to 5.
  if (!part.normals.empty()) return;
  auto spread = [&](auto& array) {
    if (array.empty()) return;
    std::remove_reference_t<decltype(array)> own;
    own.reserve(part.indices.size());
    for (uint32_t index : part.indices) own.push_back(array[index]);
    array = std::move(own);
  };
  spread(part.positions);
  spread(part.tangents);
  spread(part.colors);
  spread(part.weights);
  spread(part.joints);
  for (auto& set : part.uv) spread(set);
  for (ModelData::Shape& shape : part.shapes) {
    spread(shape.positions);
    spread(shape.normals);
  }
  part.normals.resize(part.positions.size());
  // Only now, since each spread above still needed the old indices.
  for (uint32_t i = 0; i < part.indices.size(); ++i) part.indices[i] = i;
  for (size_t i = 0; i + 2 < part.positions.size(); i += 3) {
    const Vector3* corner = &part.positions[i];
    Vector3 normal = Cross(corner[1] - corner[0], corner[2] - corner[0]).Unit();
    std::fill_n(part.normals.begin() + static_cast<ptrdiff_t>(i), 3, normal);
  }
}

// The first set of places becomes that of the material's first picture, the second that of those read elsewhere.
// Turned ones are turned here; scaling and moving the first is left to the material's tiling.
void PlacePictures(ModelData::Part& part, const ModelData::Material& material) {
  auto given = [&](const ModelData::TexturePlaces& places) {
    // If the set that the material asks for is empty, the first one serves instead.
    return part.uv[part.uv[places.uvSet].empty() ? 0 : places.uvSet];
  };
  auto placed = [&](const ModelData::TexturePlaces& places) {
    std::vector<Vector2> uv = given(places);
    for (Vector2& at : uv) at = places.At(at);
    return uv;
  };
  const ModelData::TexturePlaces first = material.firstPlaces();
  const std::optional<ModelData::TexturePlaces> second = material.secondPlaces();
  // The first picture may read set 1 and the second set 0. So the new set 0 is worked out before
  // set 1 is replaced, and stored only after that.
  std::vector<Vector2> own = first.rotation == 0 ? given(first) : placed(first);
  part.uv[1] = second ? placed(*second) : std::vector<Vector2>();
  part.uv[0] = std::move(own);
}

// Adds one part's array to the mesh's, where `before` corners exist already. An array that no part
// has brought yet stays empty. Once one does, gaps are filled with `plain`: 4 corners without
// colours followed by 3 with them give 4 white ones and then the 3.
template <class T>
void Join(std::vector<T>& to, std::vector<T>&& from, size_t before, size_t count, T plain) {
  if (to.empty() && from.empty()) return;
  if (before == 0) {
    to = std::move(from);
  } else {
    to.resize(before, plain);
    to.insert(to.end(), from.begin(), from.end());
  }
  to.resize(before + count, plain);
}

Own<Mesh> MakeMesh(ModelData::Mesh from, const ModelData& model, const std::vector<bool>& colored) {
  auto mesh = Make<Mesh>(from.name);
  for (const std::string& name : from.shapeNames) mesh->shapes.emplace_back().name = name;
  std::vector<Vector2> uv[2];
  std::vector<Vector4> colors;
  bool needsTangents = false, needsColors = false;
  for (ModelData::Part& part : from.parts) {
    const ModelData::Material* material =
        part.material < 0 ? nullptr : &model.materials[static_cast<size_t>(part.material)];
    if (material) PlacePictures(part, *material);
    if (material && material->normalMap.texture >= 0 && part.tangents.empty()) needsTangents = true;
    // A material reads corner colours in all meshes or in none. So a mesh without any needs white
    // ones if its material meets coloured corners elsewhere.
    if (part.material < 0 ? !part.colors.empty() : colored[static_cast<size_t>(part.material)]) needsColors = true;
    MakeFlat(part);
    // Counted after `MakeFlat`, which may have changed the number of corners.
    size_t before = mesh->positions.size(), count = part.positions.size();
    Join(mesh->positions, std::move(part.positions), before, count, {});
    Join(mesh->normals, std::move(part.normals), before, count, Up);
    Join(mesh->tangents, std::move(part.tangents), before, count, {1, 0, 0, 1});
    Join(mesh->joints, std::move(part.joints), before, count, {});
    Join(mesh->weights, std::move(part.weights), before, count, {1, 0, 0, 0});
    Join(colors, std::move(part.colors), before, count, {1, 1, 1, 1});
    for (size_t set = 0; set < 2; ++set) Join(uv[set], std::move(part.uv[set]), before, count, {});
    for (size_t i = 0; i < mesh->shapes.size(); ++i) {
      // A part that lacks this shape gets zeros for its corners, so the shape leaves them where
      // they are.
      ModelData::Shape none, &shape = i < part.shapes.size() ? part.shapes[i] : none;
      Join(mesh->shapes[i].positions, std::move(shape.positions), before, count, {});
      Join(mesh->shapes[i].normals, std::move(shape.normals), before, count, {});
    }
    // Parts count their corners from 0, the mesh through all parts: after 100 corners, index 3
    // becomes 103.
    for (uint32_t& index : part.indices) index += static_cast<uint32_t>(before);
    mesh->AddPart(part.indices);
    part = {};
  }
  if (needsColors) colors.resize(mesh->positions.size(), {1, 1, 1, 1});
  mesh->colors.reserve(colors.size());
  for (const Vector4& c : colors) mesh->colors.push_back({ToDisplay(c.x), ToDisplay(c.y), ToDisplay(c.z), c.w});
  for (size_t set = 0; set < 2; ++set) mesh->uv[set] = uv[set];
  // One part without tangents is enough to compute them for the mesh, once all its corners and
  // picture places are in.
  if (needsTangents) mesh->ComputeTangents();
  return mesh;
}

// Corners follow the bones that the skin has, and together these pull with all their strength: else the figure would
// shrink towards its middle. Without any bones, they follow the mesh itself.
void KeepBones(Mesh& mesh) {
  if (mesh.binds.empty() || mesh.joints.empty() || mesh.weights.empty()) {
    mesh.joints.clear();
    mesh.weights.clear();
    mesh.binds.clear();
  }
  for (size_t i = 0; i < mesh.joints.size(); ++i) {
    float* const shares[] = {&mesh.weights[i].x, &mesh.weights[i].y, &mesh.weights[i].z, &mesh.weights[i].w};
    for (size_t j = 0; j < 4; ++j) {
      // A bone the skin doesn't have would be read past the end of `binds`: its share is dropped
      // and the others make up for it below.
      if (mesh.joints[i][j] >= mesh.binds.size()) {
        mesh.joints[i][j] = 0;
        *shares[j] = 0;
      }
    }
    float whole = 0;
    for (float* share : shares) whole += * share = std::max(*share, 0.0f);
    if (whole > 0) {
      // Shares of 0.5 and 0.25, left over after a dropped 0.25, become two thirds and one third.
      for (float* share : shares) *share /= whole;
    } else {
      // With no share left, the corner hangs wholly on the bone in its first slot.
      mesh.weights[i] = {1, 0, 0, 0};
    }
  }
}

}  // namespace

std::vector<ModelMesh> ModelMesh::All(ModelData& model) {
  // Gathered over all meshes before the first is made, as `MakeMesh` needs the answer for the
  // whole model.
  std::vector<bool> colored(model.materials.size());
  for (const ModelData::Mesh& mesh : model.meshes) {
    for (const ModelData::Part& part : mesh.parts) {
      if (part.material >= 0 && !part.colors.empty()) colored[static_cast<size_t>(part.material)] = true;
    }
  }
  for (size_t i = 0; i < colored.size(); ++i) model.materials[i].cornerColors = colored[i];

  // Sorted by mesh and then skin, so the uses of one mesh are neighbours, which the search for the
  // last use relies on. Meshes that no node uses are never made.
  std::set<std::pair<int, int>> used;
  for (const ModelData::Node& node : model.nodes) {
    if (node.mesh >= 0) used.emplace(node.mesh, node.skin);
  }
  std::vector<ModelMesh> all;
  for (auto [mesh, skin] : used) all.push_back({mesh, skin, nullptr, {}, {}});
  for (size_t i = 0; i < all.size(); ++i) {
    ModelMesh& one = all[i];
    ModelData::Mesh& from = model.meshes[static_cast<size_t>(one.mesh)];
    // Weights and materials are taken first, because the mesh may be moved away below.
    one.weights = from.shapeWeights;
    for (const ModelData::Part& part : from.parts) one.materials.push_back(part.material);
    // Earlier uses copy the arrays and the last one takes them: for the pairs (0, -1), (0, 2) and
    // (1, -1), only the first copies.
    bool last = i + 1 == all.size() || all[i + 1].mesh != one.mesh;
    one.made = MakeMesh(last ? std::move(from) : from, model, colored);
    one.made->binds = one.skin < 0 ? std::vector<Matrix4>() : model.skins[static_cast<size_t>(one.skin)].inverseBind;
    KeepBones(*one.made);
    one.made->Changed();
    one.made->SendBeside();
  }
  model.meshes.clear();
  return all;
}

// ---- names

void NameNodes(ModelData& model, bool unique) {
  for (size_t i = 0; i < model.nodes.size(); ++i) {
    ModelData::Node& node = model.nodes[i];
    std::replace(node.name.begin(), node.name.end(), '/', '_');
    // Needs the model's meshes, which `ModelMesh::All` clears.
    if (node.name.empty() && node.mesh >= 0) node.name = model.meshes[static_cast<size_t>(node.mesh)].name;
    if (node.name.empty()) node.name = "Node " + std::to_string(i);
  }
  if (!unique) return;
  auto separate = [&](const std::vector<int>& siblings) {
    std::unordered_set<std::string> taken;
    std::unordered_map<std::string, int> numbers;  // the last that was tried for a name
    for (int index : siblings) {
      std::string& name = model.nodes[static_cast<size_t>(index)].name;
      // The first of equal siblings keeps its name: Box, Box, Box become Box, Box_1, Box_2. A
      // number whose name is already taken is passed over, and counting goes on from the last one
      // tried.
      const std::string wanted = name;
      while (!taken.insert(name).second) name = wanted + "_" + std::to_string(++numbers[wanted]);
    }
  };
  for (const ModelData::Node& node : model.nodes) separate(node.children);
  for (const ModelData::Scene& scene : model.scenes) separate(scene.roots);
}
