/*
 * Puts a new root node into a binary glTF file without decoding its meshes. Read splits the file
 * into its JSON document and a view of the binary chunk, TryComputeBounds measures the scene by
 * the min and max that its accessors state, and Write hangs the scene's roots below one new node
 * and joins the file again. Normalize runs all three, while AddRoot leaves out the measuring
 * because its caller brings the numbers. A step that fails sets the reason, and the caller gets
 * empty bytes.
 */
#include "app/files/models/GlbHeaderRewriter.h"

#include <sys/mman.h>

namespace QUELT::GlbTools {

namespace {

// 12 bytes of the file's header (magic, version, length) and 8 of the first chunk's (length,
// type).
constexpr size_t Header = 20;  // bytes before the document

// Lowest byte first, whatever the machine: 1, 2, 0, 0 is 513. The caller makes sure that four
// bytes are there.
uint32_t ReadUInt32(std::span<const uint8_t> from, size_t at) {
  return from[at] | static_cast<uint32_t>(from[at + 1]) << 8 | static_cast<uint32_t>(from[at + 2]) << 16 |
         static_cast<uint32_t>(from[at + 3]) << 24;
}

// In large pages of memory: asking for small ones takes ten times as long as copying.
void MakeRoom(GlbHeaderRewriter::Bytes& into, size_t bytes) {
  constexpr uintptr_t Page = 4096;
  into.reserve(bytes);
  // The advice is for whole pages only, so the start is rounded up and the end down, which leaves
  // out memory of others. Room from 5000 to 20000 gives 8192 to 16384. It has to come after
  // reserve and before the bytes are filled in, as pages already in use gain little from it.
  const auto first = (reinterpret_cast<uintptr_t>(into.data()) + Page - 1) / Page * Page;
  const uintptr_t end = (reinterpret_cast<uintptr_t>(into.data()) + bytes) / Page * Page;
  if (end > first)
    madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);  // where it isn't possible, it is slower
}

// An entry of a list by an index from the file; none where there is no such one.
const Json* Entry(const Json& list, const Json& index) {
  const std::optional<int64_t> at = index.is_number() ? AsWhole(index) : std::nullopt;
  return at && *at >= 0 && static_cast<size_t>(*at) < list.size() ? &list[static_cast<size_t>(*at)] : nullptr;
}

// Walks the nodes of a scene and measures what they show.
struct Measuring {
  // All of these belong to the caller; min and max grow in place during the walk.
  const Json &nodes, &meshes, &accessors;
  Vector3 &min, &max;
  std::string& reason;
  size_t steps = 0;

  bool Refuse(const char* why) {
    reason = why;
    return false;
  }

  // A full matrix wins. Without one the place is made of translation, rotation and scale, and a
  // missing one of these changes nothing.
  static Matrix4 PlaceOf(const Json& node) {
    const Json& matrix = PartOf(node, "matrix");
    if (matrix.is_array() && matrix.size() == 16) {
      Matrix4 place;
      for (int column = 0; column < 4; ++column) {
        for (int row = 0; row < 4; ++row) {
          // glTF stores matrices column by column: the x of the translation, row 0 in column 3, is
          // number 12.
          const Json& value = matrix[static_cast<size_t>(column * 4 + row)];
          place(row, column) = value.is_number() ? value.get<float>() : 0;
        }
      }
      return place;
    }
    const Vector4 turn = GlbHeaderRewriter::ReadVec4(PartOf(node, "rotation"), {0, 0, 0, 1});
    return Matrix4::Pose(GlbHeaderRewriter::ReadVec3(PartOf(node, "translation"), {}), {turn.x, turn.y, turn.z, turn.w},
                         GlbHeaderRewriter::ReadVec3(PartOf(node, "scale"), One));
  }

  // A file whose nodes hold each other would never end.
  bool Recurse(const Json& index, const Matrix4& parent, int depth) {
    constexpr int Deepest = 400;
    constexpr size_t Most = 2'000'000;
    // Depth alone isn't enough. Where each node lists the next one twice, 21 levels already make
    // 2,097,151 visits, so `steps` counts over the whole walk and not for one branch.
    if (depth > Deepest || ++steps > Most) return Refuse("Node graph is circular or too deep.");
    const Json* node = Entry(nodes, index);
    if (!node) return Refuse("Node index out of range.");
    if (!node->is_object()) return Refuse("Malformed node entry.");
    // The node's own place applies first, then that of its parents.
    const Matrix4 world = parent * PlaceOf(*node);
    // Bones decide where a skinned mesh shows, so the min and max in the file don't tell its size.
    // One such node refuses the whole file instead of giving a wrong size.
    if (node->contains("skin")) return Refuse("Skinned node detected; falling back.");
    if (node->contains("mesh")) {
      const Json* mesh = Entry(meshes, (*node)["mesh"]);
      if (!mesh) return Refuse("Mesh index out of range.");
      const Json& primitives = PartOf(*mesh, "primitives");
      for (size_t i = 0; primitives.is_array() && i < primitives.size(); ++i) {
        if (!Add(PartOf(primitives[i], "attributes"), world)) return false;
      }
    }
    const Json& children = PartOf(*node, "children");
    for (size_t i = 0; children.is_array() && i < children.size(); ++i) {
      if (!Recurse(children[i], world, depth + 1)) return false;
    }
    return true;
  }

  bool Add(const Json& attributes, const Matrix4& world) {
    if (!attributes.is_object()) return true;
    if (attributes.contains("JOINTS_0")) return Refuse("Skinned primitive detected; falling back.");
    // Having nothing to measure is no failure; the primitive is passed over and the walk goes on.
    if (!attributes.contains("POSITION")) return true;
    const Json* accessor = Entry(accessors, attributes["POSITION"]);
    if (!accessor) return Refuse("Accessor index out of range.");
    const Json &low = PartOf(*accessor, "min"), &high = PartOf(*accessor, "max");
    const auto holds = [](const Json& list) {
      return list.is_array() && list.size() >= 3 &&
             std::all_of(list.begin(), list.begin() + 3, [](const Json& one) { return one.is_number(); });
    };
    if (!holds(low) || !holds(high)) return Refuse("POSITION accessor missing min/max.");
    constexpr int Float = 5126;
    const Json& kind = PartOf(*accessor, "componentType");
    // Integer positions state their min and max as stored integers, not as lengths. A missing type
    // is taken as float.
    if (!kind.is_null() && kind != Float) return Refuse("Non-FLOAT POSITION accessor (quantized?); falling back.");
    const Vector3 a = GlbHeaderRewriter::ReadVec3(low, {}), b = GlbHeaderRewriter::ReadVec3(high, {});
    // All eight corners are needed, because after a turn any of them can be the outermost. The
    // bits of `corner` choose the sides: 5 is binary 101 and takes a.x, b.y and a.z. For a turned
    // mesh the result can be larger than the mesh itself, but not smaller than its stated box.
    for (int corner = 0; corner < 8; ++corner) {
      const Vector3 point = world.Point({corner & 1 ? a.x : b.x, corner & 2 ? a.y : b.y, corner & 4 ? a.z : b.z});
      min = Min(min, point);
      max = Max(max, point);
    }
    return true;
  }
};

}  // namespace

// `otherwise` stands in only for a list that is missing or too short. In a long enough list an
// entry that is no number becomes 0, so a scale of 2, null, 2 reads as 2, 0, 2.
Vector3 GlbHeaderRewriter::ReadVec3(const Json& value, Vector3 otherwise) {
  if (!value.is_array() || value.size() < 3) return otherwise;
  const auto number = [&](size_t i) { return value[i].is_number() ? value[i].get<float>() : 0; };
  return {number(0), number(1), number(2)};
}

Vector4 GlbHeaderRewriter::ReadVec4(const Json& value, Vector4 otherwise) {
  if (!value.is_array() || value.size() < 4) return otherwise;
  const Vector3 first = ReadVec3(value, {});
  return {first.x, first.y, first.z, value[3].is_number() ? value[3].get<float>() : 0};
}

void GlbHeaderRewriter::WriteUInt32(Bytes& into, uint32_t value) {
  for (int shift = 0; shift < 32; shift += 8) into.push_back(static_cast<uint8_t>(value >> shift));
}

bool GlbHeaderRewriter::TryComputeBounds(const Json& document, Vector3& min, Vector3& max, std::string& reason) {
  // The document is const, so a missing list couldn't be added by the lookups below; they rely on
  // this check.
  for (const char* list : {"accessors", "meshes", "nodes", "scenes"}) {
    if (!PartOf(document, list).is_array()) {
      reason = "Missing required glTF top-level arrays.";
      return false;
    }
  }
  const Json *scene = Entry(document["scenes"], document.contains("scene") ? document["scene"] : Json(0)),
             &roots = scene ? PartOf(*scene, "nodes") : PartOf(document, "");
  if (!roots.is_array() || roots.empty()) {
    reason = "Scene has no root nodes.";
    return false;
  }
  constexpr float Nothing = std::numeric_limits<float>::infinity();
  // Starts inside out, min at plus and max at minus infinity, so that the first point sets both.
  // If min.x is still infinite after the walk, no point was measured.
  min = One * Nothing;
  max = -min;
  Measuring measuring{document["nodes"], document["meshes"], document["accessors"], min, max, reason};
  for (const Json& root : roots) {
    if (!measuring.Recurse(root, Matrix4(), 0)) return false;
  }
  if (min.x != Nothing) return true;
  reason = "No geometry found in scene.";
  return false;
}

bool GlbHeaderRewriter::Read(std::span<const uint8_t> glb, File& file, std::string& reason) {
  const auto refuse = [&](std::string why) {
    reason = std::move(why);
    return false;
  };
  if (glb.size() < Header) return refuse("GLB too short.");
  if (ReadUInt32(glb, 0) != MagicGltf || ReadUInt32(glb, 4) != 2 || ReadUInt32(glb, 8) > glb.size())
    return refuse("Not a valid GLB 2.0 binary.");
  if (ReadUInt32(glb, 16) != ChunkJson) return refuse("First chunk is not JSON.");
  const size_t length = ReadUInt32(glb, 12), second = Header + length;
  // Has to come before `text` is made, which would otherwise reach past the end of the bytes.
  if (length > glb.size() - Header) return refuse("The JSON chunk runs past the end of the file.");
  std::string_view text(reinterpret_cast<const char*>(glb.data()) + Header, length);
  while (!text.empty() && (text.back() == '\0' || text.back() == ' ')) text.remove_suffix(1);
  Reading<Json> document = ReadJson(text);
  if (!document) return refuse("JSON parse failed: " + document.why);
  if (!document->is_object()) return refuse("JSON parse failed: it is no object");
  file.document = std::move(*document);
  // A second chunk needs 8 bytes for its own length and type before it can be looked at.
  file.hasBinary = glb.size() >= second + 8 && ReadUInt32(glb, second + 4) == ChunkBin;
  if (!file.hasBinary) return true;
  const size_t bytes = ReadUInt32(glb, second);
  if (bytes > glb.size() - second - 8) return refuse("The binary chunk runs past the end of the file.");
  // A view, not a copy: the caller's bytes have to stay until Write has copied them.
  file.binary = glb.subspan(second + 8, bytes);
  return true;
}

GlbHeaderRewriter::Bytes GlbHeaderRewriter::Write(File& file, const std::string& name, Vector3 translation,
                                                  Vector3 scale, std::string& reason) {
  Json& document = file.document;
  const std::optional<int64_t> which = document.contains("scene") ? AsWhole(document["scene"]) : 0;
  Json *nodes = document.contains("nodes") ? &document["nodes"] : nullptr,
       *scenes = document.contains("scenes") ? &document["scenes"] : nullptr;
  // Checked here once more because AddRoot comes without TryComputeBounds, so nothing about the
  // scenes is known yet.
  const bool whole = nodes && scenes && nodes->is_array() && scenes->is_array() && which && *which >= 0 &&
                     static_cast<size_t>(*which) < scenes->size() && (*scenes)[static_cast<size_t>(*which)].is_object();
  Json* scene = whole ? &(*scenes)[static_cast<size_t>(*which)] : nullptr;
  if (!scene || !PartOf(*scene, "nodes").is_array()) {
    reason = "Scene has no root nodes.";
    return {};
  }
  const auto triple = [](Vector3 v) { return Json::array({FromFloat(v.x), FromFloat(v.y), FromFloat(v.z)}); };
  // The index that the new node is about to get: with nodes 0 to 4 it is 5. As it goes to the end,
  // all other indices in the file stay right.
  const size_t root = nodes->size();
  nodes->push_back({{"name", name},
                    {"translation", triple(translation)},
                    {"scale", triple(scale)},
                    {"children", (*scene)["nodes"]}});
  (*scene)["nodes"] = Json::array({root});

  std::string text = WriteJson(document);
  // glTF wants chunks in multiples of four bytes, the JSON filled up with spaces: 1001 bytes
  // become 1004.
  text.resize((text.size() + 3) / 4 * 4, ' ');
  const size_t padded = (file.binary.size() + 3) / 4 * 4,
               total = Header + text.size() + (file.hasBinary ? 8 + padded : 0);
  // The format holds lengths in 32 bits, so the casts below are right only after this check.
  if (total > std::numeric_limits<uint32_t>::max()) {
    reason = "The file would be too long.";
    return {};
  }
  Bytes glb;
  MakeRoom(glb, total);
  for (const uint32_t value :
       {MagicGltf, 2u, static_cast<uint32_t>(total), static_cast<uint32_t>(text.size()), ChunkJson})
    WriteUInt32(glb, value);
  glb.insert(glb.end(), text.begin(), text.end());
  if (!file.hasBinary) return glb;
  WriteUInt32(glb, static_cast<uint32_t>(padded));
  WriteUInt32(glb, ChunkBin);
  glb.insert(glb.end(), file.binary.begin(), file.binary.end());
  // Adds the up to three zero bytes that fill the binary chunk. The room is reserved already, so
  // nothing moves.
  glb.resize(total);
  return glb;
}

GlbHeaderRewriter::Bytes GlbHeaderRewriter::Normalize(std::span<const uint8_t> glb, float targetSize,
                                                      std::string& reason) {
  reason.clear();
  File file;
  Vector3 min, max;
  if (!Read(glb, file, reason) || !TryComputeBounds(file.document, min, max, reason)) return {};
  const Vector3 size = max - min;
  const float largest = std::max({size.x, size.y, size.z});
  // Written as "not larger" so that NaN is refused together with zero.
  if (!(largest > std::numeric_limits<float>::denorm_min())) {
    reason = "Degenerate bounds (zero size).";
    return {};
  }
  const float scale = targetSize / largest;
  // Brings the middle of the box to zero. If x runs from 2 to 6 and the target is 2, the scale is
  // 0.5 and the translation 8 * -0.25 = -2, so 2 lands at -1 and 6 at 1.
  return Write(file, "NormalizedRoot", (min + max) * (-0.5f * scale), One * scale, reason);
}

GlbHeaderRewriter::Bytes GlbHeaderRewriter::AddRoot(std::span<const uint8_t> glb, const std::string& name,
                                                    Vector3 translation, Vector3 scale, std::string& reason) {
  reason.clear();
  File file;
  // Nothing is measured, so files that TryComputeBounds refuses, such as skinned ones, can get a
  // root this way.
  return Read(glb, file, reason) ? Write(file, name, translation, scale, reason) : Bytes();
}

}  // namespace QUELT::GlbTools
