/*
 * Unpacks a GLB file into model_, and throws Broken where the content can't be used. Open has to
 * run before ReadAll: it splits the file into chunks, parses json_, sets the memory budget most_
 * and lists the buffers as views, so the file's bytes must stay alive until reading is done.
 * ReadAll then fills model_ list by list, and later steps check their indices against the lists
 * filled before them. Numbers pass from View, which checks bounds, through Read, which packs them
 * tightly, to Floats or Whole. Positions, rotations, tracks and bind matrices are mirrored in x on
 * the way.
 */
#include "engine/files/GlbReader.h"

#include <map>

#include "base/data/Base64.h"
#include "engine/files/Pixels.h"

namespace {

using Broken = GlbReader::Broken;
// MostMemory is the ceiling of the budget that Spend draws on, whatever the size of the file.
// MostNodes is checked before the first node is made.
constexpr size_t MostMemory = size_t{3} << 30, MostNodes = 100'000;
// A file can say that a list is long without having its values. What it may ask for grows with its size: packed meshes
// become some 60 times as large.
constexpr size_t MemoryOfAny = size_t{16} << 20, MemoryPerByte = 256;

// Copies instead of casting the pointer, as a number may lie at an address that isn't a multiple
// of 4. There is no bounds check: the caller must know that at + 4 lies within bytes. The bytes
// are taken in the machine's own order, which has to be little-endian as in the file.
uint32_t Number(std::span<const uint8_t> bytes, size_t at) {
  uint32_t value;
  std::memcpy(&value, bytes.data() + at, 4);
  return value;
}

// A missing member, one of another type and an infinite number all give the fallback, so optional
// factors can't stop the reading.
float Float(const Json& from, const char* name, float otherwise) {
  auto found = from.find(name);
  if (found == from.end() || !found->is_number()) return otherwise;
  float value = found->get<float>();
  return std::isfinite(value) ? value : otherwise;
}

std::string String(const Json& from, const char* name, const char* otherwise = "") {
  auto found = from.find(name);
  return found != from.end() && found->is_string() ? found->get<std::string>() : otherwise;
}

// The member, or an empty object in its place.
const Json& In(const Json& from, const char* name) {
  // Being static, the empty object can be returned by reference. It also makes chains such as
  // In(In(a, "b"), "c") work when a link in the middle is missing.
  static const Json none = Json::object();
  auto found = from.is_object() ? from.find(name) : from.end();
  return found != from.end() ? *found : none;
}

// False means that the list is missing, has another length or holds something that is no number.
// Then into may already be partly overwritten, so use it only after true. A number too large for a
// float throws instead.
template <size_t Count>
bool Floats(const Json& from, const char* name, std::array<float, Count>& into) {
  const Json& list = In(from, name);
  if (!list.is_array() || list.size() != Count) return false;
  for (size_t i = 0; i < Count; ++i) {
    if (!list[i].is_number()) return false;
    into[i] = list[i].get<float>();
    if (!std::isfinite(into[i])) throw Broken(std::string("a number of \"") + name + "\" is none");
  }
  return true;
}

// Gives bytes per component. Read calls this for each accessor, so code that gets an Accessor from
// it can rely on one of these six types.
int ComponentSize(int type) {
  switch (type) {
    case 5120:
    case 5121: return 1;
    case 5122:
    case 5123: return 2;
    case 5125:
    case 5126: return 4;
    default: throw Broken("a component type is unknown");
  }
}

// Gives the components per element, so a VEC3 of 4-byte floats takes 3 * 4 = 12 bytes.
int WidthOf(const std::string& type) {
  static const std::map<std::string, int, std::less<>> widths = {{"SCALAR", 1}, {"VEC2", 2}, {"VEC3", 3}, {"VEC4", 4},
                                                                 {"MAT2", 4},   {"MAT3", 9}, {"MAT4", 16}};
  auto found = widths.find(type);
  if (found == widths.end()) throw Broken("an element type is unknown");
  return found->second;
}

// From the file's right-handed world into ours: x changes its sign.
Vector3 ToWorld(Vector3 v) { return {-v.x, v.y, v.z}; }
// Mirroring x reverses the sense of turns about y and z but keeps that of turns about x, hence the
// two signs. It has to match the change of positions, or children would swing to the wrong side of
// their parents.
Quaternion ToWorld(Quaternion q) { return {q.x, -q.y, -q.z, q.w}; }

// Splits a matrix into place, rotation and scale, still in the file's world; ReadNodes mirrors the
// result later. Lengths are never negative, so a mirroring shows only in the determinant and is
// put into x: a matrix that scales by (-2, 1, 1) has the lengths 2, 1, 1 and a negative
// determinant, which makes the scale (-2, 1, 1) again.
void TakeApart(const Matrix4& matrix, ModelData::Node& node) {
  Vector3 x = matrix.Direction(Right), y = matrix.Direction(Up), z = matrix.Direction(Forward);
  node.position = matrix.place();
  node.scale = {x.Length(), y.Length(), z.Length()};
  if (matrix.Determinant3() < 0) {
    node.scale.x = -node.scale.x;
    x = -x;
  }
  node.rotation = Quaternion::Looking(z, y);
}

}  // namespace

void GlbReader::Open(std::span<const uint8_t> file) {
  // 20 bytes are the 12 of the file's header and the 8 that begin a chunk. The size is tested
  // first, so that Number doesn't read past the end.
  if (file.size() < 20 || Number(file, 0) != 0x46546C67) {
    bool text = !file.empty() && file[0] == '{';
    throw Broken(text ? "it is a glTF text whose parts lie in other files: save it as GLB" : "it is no GLB file");
  }
  if (uint32_t version = Number(file, 4); version != 2) {
    throw Broken("it is of version " + std::to_string(version) + " of GLB; save it as version 2");
  }
  // A file of 1 MiB may use 16 + 256 = 272 MiB; from about 12 MiB on, MostMemory is the limit. The
  // inner min keeps the product from overflowing.
  most_ = std::min(MostMemory, MemoryOfAny + std::min(file.size(), MostMemory) * MemoryPerByte);
  // The header's length may be larger than what is there, so the smaller one counts. Bytes behind
  // the stated length are ignored.
  size_t end = std::min<size_t>(Number(file, 8), file.size());
  std::span<const uint8_t> binary;
  for (size_t at = 12; at + 8 <= end;) {
    size_t length = Number(file, at);
    uint32_t kind = Number(file, at + 4);
    // The loop's condition guarantees at + 8 <= end, so this subtraction can't wrap around. Adding
    // length to at instead would need its own care about overflow.
    if (length > end - at - 8) throw Broken("it is cut off");
    auto chunk = file.subspan(at + 8, length);
    // The first description wins, and a further one is passed over. Chunks of an unknown kind are
    // skipped as well.
    if (kind == 0x4E4F534A && json_.is_null()) {
      Reading<Json> description = ReadJson({reinterpret_cast<const char*>(chunk.data()), chunk.size()});
      if (!description) throw Broken("its description can't be read: " + description.why);
      json_ = std::move(*description);
    } else if (kind == 0x004E4942 && binary.empty()) {
      binary = chunk;
    }
    // Chunks start at multiples of 4, but length leaves out the padding: after 13 bytes of content
    // the next chunk lies 8 + 16 = 24 bytes further on.
    at += 8 + ((length + 3) & ~size_t{3});
  }
  if (!json_.is_object()) throw Broken("it has no description");
  for (const Json& buffer : List("buffers")) {
    std::string link = String(buffer, "uri");
    if (link.starts_with("data:")) {
      // The decoded bytes need an owner, since buffers_ holds nothing but views. own_ must
      // therefore live as long as buffers_ is used.
      own_.push_back(Base64::Decode(std::string_view(link).substr(std::min(link.find(',') + 1, link.size()))));
      buffers_.push_back(own_.back());
    } else {
      if (!link.empty()) throw Broken("its meshes lie in another file, \"" + link + "\": save it as one GLB file");
      // The binary chunk belongs to the first buffer alone. A later buffer without a link gets an
      // empty view, which keeps the numbering intact and makes View throw once bytes are asked of
      // it.
      buffers_.push_back(buffers_.empty() ? binary : std::span<const uint8_t>());
    }
  }
}

void GlbReader::ReadAll() {
  // An extension named here either passes, passes with a note for the user, or ends the reading.
  // It is settled before anything is unpacked.
  for (const Json& name : List("extensionsRequired")) {
    static constexpr std::string_view known[] = {"KHR_draco_mesh_compression", "KHR_mesh_quantization",
                                                 "KHR_texture_transform", "EXT_texture_webp"};
    // The rest of the model can be shown without these.
    static constexpr std::pair<std::string_view, const char*> unseen[] = {
        {"KHR_lights_punctual", "Its lamps don't shine"},
        {"KHR_texture_basisu", "Its pictures are packed as KTX2 and can't be shown"},
        {"KHR_xmp_json_ld", nullptr}};
    if (!name.is_string()) continue;
    std::string text = name.get<std::string>();
    // The whole family of material extensions passes, as a model can be shown with a simpler
    // surface too.
    if (text.starts_with("KHR_materials_") || std::find(std::begin(known), std::end(known), text) != std::end(known)) {
      continue;
    }
    auto without = std::find_if(std::begin(unseen), std::end(unseen), [&](auto& one) { return one.first == text; });
    if (without == std::end(unseen)) {
      throw Broken(text == "EXT_meshopt_compression"
                       ? "its meshes are packed with meshopt: save it without, or with Draco"
                       : "it can't be shown without " + text);
    }
    // A null text marks an extension whose absence the user needn't hear about.
    if (without->second) model_.notes.push_back(without->second);
  }
  // The order matters: materials check their textures against model_.textures, nodes check their
  // meshes against model_.meshes, and skins and clips check against model_.nodes. Moved forward, a
  // step would find an empty list and throw for good indices.
  ReadPictures();
  ReadMaterials();
  ReadMeshes();
  ReadNodes();
  ReadSkins();
  ReadClips();
}

// A list that is missing or is no array reads as empty, so loops over it do nothing and each index
// into it is out of range.
const Json& GlbReader::List(const char* name) const {
  static const Json none = Json::array();
  const Json& list = In(json_, name);
  return list.is_array() ? list : none;
}

// Tells "not given" from "wrong": without a whole number the result is -1, which callers take as
// none, while a number outside 0 to size - 1 throws.
int GlbReader::Index(const Json& from, const char* name, size_t size) const {
  const Json& value = In(from, name);
  if (!value.is_number_integer()) return -1;
  int64_t index = value.get<int64_t>();
  if (index < 0 || static_cast<uint64_t>(index) >= size) throw Broken(std::string("\"") + name + "\" points nowhere");
  return static_cast<int>(index);
}

// Call this before allocating. The sum only grows, so many accessors that share the same few bytes
// are still paid for one by one. As spent_ never exceeds most_, the subtraction can't wrap,
// whereas spent_ + bytes could.
void GlbReader::Spend(size_t bytes) {
  if (bytes > most_ - spent_) {
    throw Broken(most_ == MostMemory ? "it is too large" : "it claims to hold more than fits into a file of its size");
  }
  spent_ += bytes;
}

// ---- numbers

std::span<const uint8_t> GlbReader::View(int64_t index) const {
  // The result is a window into the buffer, not a copy. A missing offset counts as 0, but a
  // missing length becomes -1 and is refused below.
  const Json& views = List("bufferViews");
  if (index < 0 || static_cast<size_t>(index) >= views.size()) throw Broken("a buffer view is missing");
  const Json& view = views[static_cast<size_t>(index)];
  int buffer = Index(view, "buffer", buffers_.size());
  if (buffer < 0) throw Broken("a buffer is missing");
  auto bytes = buffers_[static_cast<size_t>(buffer)];
  int64_t offset = In(view, "byteOffset").is_number_integer() ? view["byteOffset"].get<int64_t>() : 0;
  int64_t length = In(view, "byteLength").is_number_integer() ? view["byteLength"].get<int64_t>() : -1;
  auto size = static_cast<int64_t>(bytes.size());
  // offset > size is tested before size - offset is used, and nothing is added, so huge values
  // can't overflow their way through.
  if (offset < 0 || length < 0 || offset > size || length > size - offset)
    throw Broken("a buffer view leaves its buffer");
  return bytes.subspan(static_cast<size_t>(offset), static_cast<size_t>(length));
}

// Copies the elements of an accessor into one tightly packed block, so that later code needn't
// know of offsets and strides.
GlbReader::Accessor GlbReader::Read(int64_t index) {
  const Json& accessors = List("accessors");
  if (index < 0 || static_cast<size_t>(index) >= accessors.size()) throw Broken("an accessor is missing");
  const Json& from = accessors[static_cast<size_t>(index)];
  Accessor read;
  const Json& count = In(from, "count");
  const Json& type = In(from, "componentType");
  if (!IsCount(count) || !type.is_number_integer()) throw Broken("an accessor is incomplete");
  read.count = count.get<size_t>();
  read.type = type.get<int>();
  read.width = WidthOf(String(from, "type"));
  read.normalized = In(from, "normalized") == true;
  size_t element = static_cast<size_t>(ComponentSize(read.type) * read.width);
  // Keeps read.count * element from overflowing in the sums below. element is at least 1, so the
  // division is fine.
  if (read.count > MostMemory / element) throw Broken("an accessor is too long");

  const Json& view = In(from, "bufferView");
  if (view.is_number_integer()) {
    auto bytes = View(view.get<int64_t>());
    const Json& offsetJson = In(from, "byteOffset");
    size_t offset = IsCount(offsetJson) ? offsetJson.get<size_t>() : 0;
    // View has already thrown if this index is out of range, so the list can be entered directly.
    const Json& strideJson = In(List("bufferViews")[view.get<size_t>()], "byteStride");
    size_t stride = IsCount(strideJson) ? strideJson.get<size_t>() : element;
    // This also refuses a stride of 0, by which the next check would divide.
    if (stride < element || stride > 4096) throw Broken("a stride is wrong");
    // The last element needs its own bytes but no full stride: 3 elements of 12 bytes at a stride
    // of 16 take 2 * 16 + 12 = 44 bytes. With 44 there, (44 - 12) / 16 = 2 lets count - 1 = 2
    // pass; with 43 it gives 1 and throws. Dividing avoids a product that might overflow.
    if (read.count && (offset > bytes.size() || element > bytes.size() - offset ||
                       (read.count - 1) > (bytes.size() - offset - element) / stride)) {
      throw Broken("an accessor leaves its buffer view");
    }
    Spend(read.count * element);
    read.bytes.resize(read.count * element);
    for (size_t i = 0; i < read.count; ++i) {
      std::memcpy(read.bytes.data() + i * element, bytes.data() + offset + i * stride, element);
    }
  } else {
    // Without a buffer view the elements are zeros, on which a sparse part can then build.
    Spend(read.count * element);
    read.bytes.resize(read.count * element);
  }
  if (from.contains("sparse")) ReadSparse(from["sparse"], read);
  return read;
}

// Overwrites single elements of an accessor that Read has already filled: the n-th index says
// where the n-th value goes. A missing count means that nothing is replaced.
void GlbReader::ReadSparse(const Json& from, Accessor& into) {
  const Json& countJson = In(from, "count");
  size_t count = IsCount(countJson) ? countJson.get<size_t>() : 0;
  const Json &places = In(from, "indices"), &values = In(from, "values");
  if (count > into.count || !In(places, "bufferView").is_number_integer() ||
      !In(values, "bufferView").is_number_integer() || !In(places, "componentType").is_number_integer()) {
    throw Broken("a sparse accessor is incomplete");
  }
  int type = places["componentType"].get<int>();
  // The element's size follows from the packed bytes. For an empty accessor it is 0, which avoids
  // dividing by zero; count must then be 0 as well, so the loop below doesn't run.
  size_t size = static_cast<size_t>(ComponentSize(type)), element = into.count ? into.bytes.size() / into.count : 0;
  auto placeBytes = View(places["bufferView"].get<int64_t>()), valueBytes = View(values["bufferView"].get<int64_t>());
  auto skip = [](std::span<const uint8_t> bytes, const Json& part) {
    size_t offset = IsCount(In(part, "byteOffset")) ? part["byteOffset"].get<size_t>() : 0;
    if (offset > bytes.size()) throw Broken("a sparse accessor leaves its buffer view");
    return bytes.subspan(offset);
  };
  placeBytes = skip(placeBytes, places);
  valueBytes = skip(valueBytes, values);
  if (count > placeBytes.size() / size || (element && count > valueBytes.size() / element)) {
    throw Broken("a sparse accessor leaves its buffer view");
  }
  for (size_t i = 0; i < count; ++i) {
    // An index may have 1, 2 or 4 bytes. Starting from 0 leaves the upper bytes clear when the
    // copy fills only the lower ones.
    uint32_t place = 0;
    std::memcpy(&place, placeBytes.data() + i * size, size);
    if (place >= into.count) throw Broken("a sparse accessor points nowhere");
    std::memcpy(into.bytes.data() + place * element, valueBytes.data() + i * element, element);
  }
}

// Turns each component type into floats. Within the class this name hides the free function
// Floats, which is why that one is called as ::Floats.
std::vector<float> GlbReader::Floats(const Accessor& accessor, int width) const {
  if (accessor.width != width) throw Broken("an accessor has the wrong element type");
  std::vector<float> values(accessor.count * static_cast<size_t>(width));
  if (values.empty()) return values;
  // The first parameter only tells the type T. For normalized values most becomes 1: a byte of 127
  // gives 1, while -128 would give about -1.008 and is held at -1.
  auto convert = [&]<class T>(T, float most) {
    for (size_t i = 0; i < values.size(); ++i) {
      T value;
      std::memcpy(&value, accessor.bytes.data() + i * sizeof(T), sizeof(T));
      values[i] = static_cast<float>(value);
      if (accessor.normalized) values[i] = std::max(values[i] / most, -1.0f);
    }
  };
  switch (accessor.type) {
    case 5120: convert(int8_t{}, 127); break;
    case 5121: convert(uint8_t{}, 255); break;
    case 5122: convert(int16_t{}, 32767); break;
    case 5123: convert(uint16_t{}, 65535); break;
    case 5125: convert(uint32_t{}, 1); break;
    // Only 5126, the floats, gets here, as Read has refused unknown types. Their bytes can be
    // copied in one go, and values that aren't finite become 0 instead of ending the reading.
    default:
      std::memcpy(values.data(), accessor.bytes.data(), accessor.bytes.size());
      for (float& value : values) {
        if (!std::isfinite(value)) value = 0;
      }
  }
  return values;
}

// Only unsigned types remain after the check. As the vector starts with zeros, 1- and 2-byte
// numbers are widened by filling their lower bytes.
std::vector<uint32_t> GlbReader::Whole(const Accessor& accessor) const {
  std::vector<uint32_t> values(accessor.count * static_cast<size_t>(accessor.width));
  if (accessor.type == 5126 || accessor.type == 5120 || accessor.type == 5122)
    throw Broken("indices are not whole numbers");
  size_t size = static_cast<size_t>(ComponentSize(accessor.type));
  for (size_t i = 0; i < values.size(); ++i) std::memcpy(&values[i], accessor.bytes.data() + i * size, size);
  return values;
}

// ---- pictures and materials

void GlbReader::ReadPictures() {
  // Each image gets an entry, even one without bytes, because textures refer to images by their
  // position. A picture in another file keeps just its link.
  for (const Json& from : List("images")) {
    ModelData::Picture& picture = model_.pictures.emplace_back();
    picture.name = String(from, "name");
    picture.type = String(from, "mimeType");
    std::string link = String(from, "uri");
    if (In(from, "bufferView").is_number_integer()) {
      auto bytes = View(from["bufferView"].get<int64_t>());
      Spend(bytes.size());
      picture.bytes.assign(bytes.begin(), bytes.end());
    } else if (link.starts_with("data:")) {
      // The type stands between "data:" and the first ';' or ',': "data:image/png;base64,..."
      // gives "image/png". It replaces the type stated beside the link.
      picture.type = link.substr(5, link.find_first_of(";,") - 5);
      picture.bytes = Base64::Decode(std::string_view(link).substr(std::min(link.find(',') + 1, link.size())));
    } else {
      picture.link = link;
    }
  }
  const Json& samplers = List("samplers");
  for (const Json& from : List("textures")) {
    ModelData::Texture& texture = model_.textures.emplace_back();
    const Json& webp = In(In(In(from, "extensions"), "EXT_texture_webp"), "source");
    // The WebP picture takes precedence. If its index is unusable, the ordinary source is taken,
    // and only a wrong index there throws.
    if (IsCount(webp) && webp.get<size_t>() < model_.pictures.size())
      texture.picture = webp.get<int>();
    else
      texture.picture = Index(from, "source", model_.pictures.size());
    int sampler = Index(from, "sampler", samplers.size());
    if (sampler < 0) continue;
    const Json& how = samplers[static_cast<size_t>(sampler)];
    // Only 9728, the nearest pixel, turns smoothing off. A missing filter isn't equal to it and so
    // stays smooth.
    texture.smooth = In(how, "magFilter") != 9728;
    auto wrap = [&](const char* name) {
      const Json& kind = In(how, name);
      return kind == 33071   ? ModelData::Texture::Clamp
             : kind == 33648 ? ModelData::Texture::Mirror
                             : ModelData::Texture::Repeat;
    };
    texture.wrapX = wrap("wrapS");
    texture.wrapY = wrap("wrapT");
  }
}

// Without a texture the index is -1, and the other values are still filled in. Textures must have
// been read before.
ModelData::TextureUse GlbReader::Use(const Json& from, const char* name) const {
  ModelData::TextureUse use;
  const Json& info = In(from, name);
  use.texture = Index(info, "index", model_.textures.size());
  const Json& transform = In(In(info, "extensions"), "KHR_texture_transform");
  use.uvSet = In(info, "texCoord") == 1 ? 1 : 0;
  // The transform's own UV set overrides the one chosen above, so it has to be looked at second.
  if (transform.contains("texCoord")) use.uvSet = transform["texCoord"] == 1 ? 1 : 0;
  std::array<float, 2> pair;
  if (::Floats(transform, "scale", pair)) use.scale = {pair[0], pair[1]};
  if (::Floats(transform, "offset", pair)) use.offset = {pair[0], pair[1]};
  use.rotation = Float(transform, "rotation", 0);
  // The file counts from the top, we from the bottom.
  use.offset.y = 1 - use.offset.y - use.scale.y;
  return use;
}

namespace {
// Glass lets light through instead of having an alpha: here it gets one. 0 for everything else, also for what says to
// be glass but neither bends light nor mirrors.
float GlassOpacity(const Json& extensions, float alpha) {
  constexpr float Least = 0.25f;
  if (!extensions.contains("KHR_materials_transmission")) return 0;
  float through = Float(In(extensions, "KHR_materials_transmission"), "transmissionFactor", 1);
  // Both defaults count as glass, so only a file that states an index of about 1, or no specular
  // reflection, switches it off.
  bool bends = Float(In(extensions, "KHR_materials_ior"), "ior", 1.5f) > 1.001f;
  bool mirrors = Float(In(extensions, "KHR_materials_specular"), "specularFactor", 1) > 0;
  // With an alpha of 1, a transmission of 0.4 gives 0.6, while 0.9 would give 0.1 and is raised to
  // 0.25, so that clear glass doesn't vanish. Glass thus never gets 0, which means "no glass" to
  // the caller.
  return through > 0 && bends && mirrors ? std::clamp((1 - through) * alpha, Least, 1.0f) : 0;
}
}  // namespace

void GlbReader::ReadMaterials() {
  for (const Json& from : List("materials")) {
    ModelData::Material& material = model_.materials.emplace_back();
    material.name = String(from, "name");
    const Json& surface = In(from, "pbrMetallicRoughness");
    const Json& extensions = In(from, "extensions");
    std::array<float, 4> color;
    if (::Floats(surface, "baseColorFactor", color)) material.baseColor = {color[0], color[1], color[2], color[3]};
    material.metallic = Float(surface, "metallicFactor", 1);
    material.roughness = Float(surface, "roughnessFactor", 1);
    material.baseMap = Use(surface, "baseColorTexture");
    material.surfaceMap = Use(surface, "metallicRoughnessTexture");
    material.normalMap = Use(from, "normalTexture");
    material.bump = Float(In(from, "normalTexture"), "scale", 1);
    material.occlusionMap = Use(from, "occlusionTexture");
    material.occlusion = Float(In(from, "occlusionTexture"), "strength", 1);
    material.emissionMap = Use(from, "emissiveTexture");
    std::array<float, 3> light;
    // The strength multiplies a stated factor only; alone it has no effect.
    if (::Floats(from, "emissiveFactor", light)) {
      material.emission = Vector3{light[0], light[1], light[2]} *
                          Float(In(extensions, "KHR_materials_emissive_strength"), "emissiveStrength", 1);
    }
    std::string alpha = String(from, "alphaMode", "OPAQUE");
    material.alpha = alpha == "MASK"    ? ModelData::Material::Mask
                     : alpha == "BLEND" ? ModelData::Material::Blend
                                        : ModelData::Material::Opaque;
    material.cutoff = Float(from, "alphaCutoff", 0.5f);
    material.bothSides = In(from, "doubleSided") == true;
    material.unlit = extensions.contains("KHR_materials_unlit");
    // This comes last because it overrides both the alpha mode and the base color's alpha read
    // above: glass is blended even if the file calls it opaque.
    if (float opacity = GlassOpacity(extensions, material.baseColor.a)) {
      material.alpha = ModelData::Material::Blend;
      material.baseColor.a = opacity;
    }
  }
}

// ---- nodes, skins, clips

void GlbReader::ReadNodes() {
  const Json& nodes = List("nodes");
  if (nodes.size() > MostNodes) throw Broken("it has too many nodes");
  for (const Json& from : nodes) {
    ModelData::Node& node = model_.nodes.emplace_back();
    node.name = String(from, "name");
    node.mesh = Index(from, "mesh", model_.meshes.size());
    // Skins are read after the nodes, since their joints point at nodes. Their number is therefore
    // taken from the file, not from model_.
    node.skin = Index(from, "skin", List("skins").size());
    std::array<float, 16> matrix;
    std::array<float, 4> four;
    std::array<float, 3> three;
    // The matrix comes first, so separate values replace its parts where both are given. All of
    // this is still in the file's world and is mirrored once, below; the scale is the same in both
    // worlds.
    if (::Floats(from, "matrix", matrix)) TakeApart(Matrix4{matrix}, node);
    if (::Floats(from, "translation", three)) node.position = {three[0], three[1], three[2]};
    if (::Floats(from, "rotation", four)) node.rotation = Quaternion{four[0], four[1], four[2], four[3]}.Unit();
    if (::Floats(from, "scale", three)) node.scale = {three[0], three[1], three[2]};
    node.position = ToWorld(node.position);
    node.rotation = ToWorld(node.rotation);
  }
  // Children may stand later in the list than their parent, so they are linked in a second pass,
  // when all nodes exist.
  for (size_t i = 0; i < nodes.size(); ++i) {
    for (const Json& child : In(nodes[i], "children")) {
      if (!IsCount(child) || child.get<size_t>() >= nodes.size()) throw Broken("a child is missing");
      int index = child.get<int>();
      ModelData::Node& below = model_.nodes[static_cast<size_t>(index)];
      // This also catches a child that is named twice by the same parent.
      if (below.parent >= 0) throw Broken("a node has two parents");
      below.parent = static_cast<int>(i);
      model_.nodes[i].children.push_back(index);
    }
  }
  // Every node hangs below a root at most as deep as there are nodes, or they hang in a ring.
  std::vector<int> depth(nodes.size(), -1);
  // Climbs from each node to one of known depth or past a root, then writes the depths of the
  // nodes on the way, so that none is climbed twice. For a chain A, B, C that starts at C, steps
  // is 3 and known is 0: C gets 2, B 1, A 0. A ring has no end and no known depth, so steps
  // outgrows the number of nodes.
  for (size_t i = 0; i < nodes.size(); ++i) {
    size_t steps = 0;
    int at = static_cast<int>(i);
    while (at >= 0 && depth[static_cast<size_t>(at)] < 0) {
      if (++steps > nodes.size()) throw Broken("its nodes hang in a ring");
      at = model_.nodes[static_cast<size_t>(at)].parent;
    }
    int known = at < 0 ? 0 : depth[static_cast<size_t>(at)] + 1;
    if (static_cast<size_t>(known) + steps > 1000) throw Broken("its nodes are nested too deep");
    for (int mark = static_cast<int>(i), left = static_cast<int>(steps); left > 0; --left) {
      depth[static_cast<size_t>(mark)] = known + left - 1;
      mark = model_.nodes[static_cast<size_t>(mark)].parent;
    }
  }
  for (const Json& from : List("scenes")) {
    ModelData::Scene& scene = model_.scenes.emplace_back();
    scene.name = String(from, "name");
    for (const Json& root : In(from, "nodes")) {
      if (!IsCount(root) || root.get<size_t>() >= nodes.size()) throw Broken("a scene's node is missing");
      scene.roots.push_back(root.get<int>());
    }
    // Some exporters name nodes that stand below others: these come with the others, or alone.
    std::vector<bool> named(nodes.size());
    // The first pass drops repeated roots, the second those with a named node anywhere above. If 2
    // hangs below 1, the roots 2, 1, 2 become 2, 1 and then 1. The climb ends because rings were
    // refused before.
    std::erase_if(scene.roots, [&](int root) {
      bool twice = named[static_cast<size_t>(root)];
      named[static_cast<size_t>(root)] = true;
      return twice;
    });
    std::erase_if(scene.roots, [&](int root) {
      int above = model_.nodes[static_cast<size_t>(root)].parent;
      while (above >= 0 && !named[static_cast<size_t>(above)]) above = model_.nodes[static_cast<size_t>(above)].parent;
      return above >= 0;
    });
  }
  // Stays -1 if the file names no scene to begin with.
  model_.defaultScene = Index(json_, "scene", model_.scenes.size());
}

void GlbReader::ReadSkins() {
  for (const Json& from : List("skins")) {
    ModelData::Skin& skin = model_.skins.emplace_back();
    for (const Json& joint : In(from, "joints")) {
      if (!IsCount(joint) || joint.get<size_t>() >= model_.nodes.size()) throw Broken("a joint is missing");
      skin.joints.push_back(joint.get<int>());
    }
    skin.root = Index(from, "skeleton", model_.nodes.size());
    skin.inverseBind.resize(skin.joints.size());
    // Without matrices the skin keeps one default Matrix4 per joint, so inverseBind and joints
    // have the same length either way.
    if (!In(from, "inverseBindMatrices").is_number_integer()) continue;
    std::vector<float> values = Floats(Read(from["inverseBindMatrices"].get<int64_t>()), 16);
    // More matrices than joints are allowed; the surplus is ignored.
    if (values.size() < skin.joints.size() * 16) throw Broken("a skin lacks matrices");
    for (size_t i = 0; i < skin.joints.size(); ++i) {
      Matrix4& matrix = skin.inverseBind[i];
      std::copy_n(values.begin() + static_cast<ptrdiff_t>(i * 16), 16, matrix.m.begin());
      // Mirroring x on both sides of the matrix negates the first row and the first column. Their
      // common corner would change twice and so stays as it is, which is why axis starts at 1.
      for (int axis = 1; axis < 4; ++axis) {
        matrix(0, axis) = -matrix(0, axis);
        matrix(axis, 0) = -matrix(axis, 0);
      }
    }
  }
}

void GlbReader::ReadClips() {
  using Track = ModelData::Track;
  for (const Json& from : List("animations")) {
    ModelData::Clip& clip = model_.clips.emplace_back();
    clip.name = String(from, "name");
    const Json& samplers = In(from, "samplers");
    for (const Json& channel : In(from, "channels")) {
      const Json& target = In(channel, "target");
      Track track;
      track.node = Index(target, "node", model_.nodes.size());
      int sampler = Index(channel, "sampler", samplers.size());
      std::string path = String(target, "path");
      // Tracks without a node, without a sampler or for an unknown property are left out before
      // their values are unpacked, so they cost no memory.
      if (track.node < 0 || sampler < 0) continue;
      if (path != "translation" && path != "rotation" && path != "scale" && path != "weights") continue;
      track.path = path == "translation" ? Track::Position
                   : path == "rotation"  ? Track::Rotation
                   : path == "scale"     ? Track::Scale
                                         : Track::Weights;
      const Json& how = samplers[static_cast<size_t>(sampler)];
      std::string curve = String(how, "interpolation", "LINEAR");
      track.curve = curve == "STEP" ? Track::Step : curve == "CUBICSPLINE" ? Track::Cubic : Track::Linear;
      if (!In(how, "input").is_number_integer() || !In(how, "output").is_number_integer())
        throw Broken("a track is incomplete");
      track.times = Floats(Read(how["input"].get<int64_t>()), 1);
      Accessor values = Read(how["output"].get<int64_t>());
      // Passing the accessor's own width makes the check in Floats succeed; whether it fits the
      // path is tested below.
      track.values = Floats(values, values.width);
      int width = track.path == Track::Rotation ? 4 : track.path == Track::Weights ? 1 : 3;
      // A cubic key has three entries, the value between its two tangents, so 10 keys of a
      // rotation need 30. It is a minimum, since weights have one number per key and shape.
      size_t keys = track.times.size() * (track.curve == Track::Cubic ? 3 : 1);
      if (track.times.empty() || values.width != width || values.count < keys) throw Broken("a track lacks values");
      // Equal times may follow each other. The order is also what makes times.back() the end of
      // the track below.
      if (!std::is_sorted(track.times.begin(), track.times.end())) throw Broken("a track runs backwards");
      size_t step = static_cast<size_t>(width);
      // Applies the same mirroring as ToWorld. Tangents change their signs just like values, so
      // cubic tracks need no case of their own.
      for (size_t i = 0; i + step <= track.values.size(); i += step) {
        if (track.path == Track::Position) track.values[i] = -track.values[i];
        if (track.path == Track::Rotation) {
          track.values[i + 1] = -track.values[i + 1];
          track.values[i + 2] = -track.values[i + 2];
        }
      }
      // The clip lasts as long as its longest track. The time must be read before the track is
      // moved away.
      clip.length = std::max(clip.length, track.times.back());
      clip.tracks.push_back(std::move(track));
    }
  }
}
