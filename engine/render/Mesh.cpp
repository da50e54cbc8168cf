/*
 * Keeps triangle meshes in memory and mirrors them into OpenGL buffers. After the arrays are
 * edited, Changed() checks and measures them and marks the device's copy stale; the next arrays()
 * then has Send() upload it. SendBeside() may fill the buffers earlier on another thread, which
 * leaves Send() just the vertex array to set up. Positions and normals share one buffer, and the
 * other values are interleaved in a second one as fields_ describes. Levels of detail swap the
 * index buffer for one that holds the mesh's own triangles first and theirs behind.
 */
#include "engine/render/Mesh.h"

#include <epoxy/gl.h>

#include "base/Log.h"
#include "base/Workers.h"
#include "engine/device/Device.h"
#include "engine/shapes/MeshShape.h"

namespace {
constexpr size_t MostNarrow = 65536;  // corners that indices of two bytes reach

// Drivers keep a buffer until the context that filled it, mostly the one of the workers, frees it, and go through all
// that wait for this with every call. So they go together, and over there.
void GiveBack(std::initializer_list<GLuint> buffers) {
  static std::vector<GLuint>& gone = *new std::vector<GLuint>;  // outlives every mesh
  // Just the call that finds the list empty posts a job. Names that arrive before it runs join the
  // same batch, and the exchange empties the list, so that the next call posts again.
  if (gone.empty()) {
    Workers::Post([] {
      Workers::Do([all = std::exchange(gone, {})] {
        auto free = [all] { glDeleteBuffers(static_cast<GLsizei>(all.size()), all.data()); };
        // The names are held by value, since this may run long after the list was emptied. When
        // nothing can be shared, the same deletion is posted instead.
        if (!Device::Share(free)) Workers::Post(free);
      });
    });
  }
  gone.insert(gone.end(), buffers);
}

// Copies the vectors as raw floats, so V must be exactly `parts` floats without padding: three
// Vector2 become six values.
template <class V>
UvSet Flatten(const std::vector<V>& from, int parts) {
  UvSet to;
  to.parts = parts;
  to.values.resize(from.size() * static_cast<size_t>(parts));
  // An empty vector may hand out a null pointer, which memcpy must not get even for no bytes.
  if (!from.empty()) std::memcpy(to.values.data(), from.data(), to.values.size() * sizeof(float));
  return to;
}
}  // namespace

UvSet::UvSet(const std::vector<Vector2>& from) { *this = Flatten(from, 2); }
UvSet::UvSet(const std::vector<Vector3>& from) { *this = Flatten(from, 3); }
UvSet::UvSet(const std::vector<Vector4>& from) { *this = Flatten(from, 4); }

// Parts that the set doesn't have read as 0, so a corner of two parts (0.5, 1) gives (0.5, 1, 0,
// 0).
Vector4 UvSet::operator[](size_t corner) const {
  const float* at = &values[corner * static_cast<size_t>(parts)];
  return {at[0], at[1], parts > 2 ? at[2] : 0, parts > 3 ? at[3] : 0};
}

// `own` and `added` are the corner counts of the two meshes, needed because either set may be
// empty. With 4 own corners without values and 3 added ones of two parts, there are 8 zeros, then
// 6 values: 14 floats.
void UvSet::Append(size_t own, const UvSet& other, size_t added) {
  if (empty() && other.empty()) return;
  // An empty set has no say in the width, whatever its `parts` still holds.
  const int wide = std::max(empty() ? 0 : parts, other.empty() ? 0 : other.parts);
  auto in = [wide](const UvSet& set) {
    if (set.parts == wide) return set.values;
    std::vector<float> wider;
    for (size_t i = 0; i < set.size(); ++i) {
      Vector4 value = set[i];
      wider.insert(wider.end(), &value.x, &value.x + wide);
    }
    return wider;
  };
  // Widened before the resize below, which already counts in the new width.
  if (parts != wide) {
    values = in(*this);
    parts = wide;
  }
  values.resize(own * static_cast<size_t>(wide));
  std::vector<float> more = in(other);
  values.insert(values.end(), more.begin(), more.end());
  values.resize((own + added) * static_cast<size_t>(wide));
}

// Device names, levels and the solid form stay with the original. The copy therefore begins stale
// and makes buffers of its own when it is first drawn.
Mesh::Mesh(const Mesh& other)
    : Object(other),
      name(other.name),
      positions(other.positions),
      normals(other.normals),
      tangents(other.tangents),
      colors(other.colors),
      uv{other.uv[0], other.uv[1], other.uv[2], other.uv[3]},
      joints(other.joints),
      weights(other.weights),
      binds(other.binds),
      shapes(other.shapes),
      indices(other.indices),
      parts(other.parts),
      bounds(other.bounds),
      wide_(other.wide_) {
  Expect(other.readable_, "Mesh " + name + " can't be copied: its arrays were given back");
}

Mesh::~Mesh() {
  // Others may still hold the solid form, so it gets the arrays instead of losing them with the
  // mesh.
  if (shape_) shape_->TakeOver(std::move(positions), std::move(indices));
  if (!corners_) return;
  // SendBeside() can have filled the buffers without a vertex array having been made, so this one
  // is asked for separately.
  if (arrays_) {
    Device::ForgetArrays(arrays_);
    glDeleteVertexArrays(1, &arrays_);
  }
  // After SetLevels() the index buffer's name is 0, which glDeleteBuffers ignores. The buffer of
  // the levels goes with its own shared pointer.
  GiveBack({corners_, rest_, indexBuffer_});
}

// ---- filling

void Mesh::SetTriangles(std::vector<uint32_t> triangles) {
  indices = std::move(triangles);
  parts = {{0, static_cast<int>(indices.size())}};
}

void Mesh::AddPart(std::span<const uint32_t> triangles) {
  // Noted before the insert, so that the part begins where its triangles will land: with 36
  // indices present, 6 more make {36, 6}.
  parts.push_back({static_cast<int>(indices.size()), static_cast<int>(triangles.size())});
  indices.insert(indices.end(), triangles.begin(), triangles.end());
}

// Made when first asked for, and then the same object until Changed() drops it.
const std::shared_ptr<MeshShape>& Mesh::Solid() const {
  if (!shape_) shape_ = std::make_shared<MeshShape>(positions, indices);
  return shape_;
}

// Checks come first, as the loops after them index by corner without looking. Everything derived
// from the old arrays is then measured again or dropped.
void Mesh::Changed() {
  size_t corners = positions.size();
  for (size_t length : {normals.size(), tangents.size(), colors.size(), joints.size(), weights.size(), uv[0].size(),
                        uv[1].size(), uv[2].size(), uv[3].size()}) {
    Expect(length == 0 || length == corners, "Mesh " + name + " has " + std::to_string(corners) + " corners, but " +
                                                 std::to_string(length) + " values for them");
  }
  if (parts.empty() && !indices.empty()) parts = {{0, static_cast<int>(indices.size())}};
  for (uint32_t index : indices) Expect(index < corners, "Mesh " + name + " has no corner " + std::to_string(index));
  for (const Part& part : parts) {
    Expect(part.first >= 0 && part.count >= 0 && static_cast<size_t>(part.first + part.count) <= indices.size(),
           "A part of mesh " + name + " lies outside of its indices");
  }
  bounds = {};
  for (Vector3 position : positions) bounds.Add(position);
  // One entry for each bind, also for bones that move nothing. The loop below adds more if a
  // joint's number lies beyond them.
  boneBounds_.assign(binds.size(), {});
  for (size_t i = 0; i < joints.size() && i < weights.size(); ++i) {
    const float shares[] = {weights[i].x, weights[i].y, weights[i].z, weights[i].w};
    for (size_t j = 0; j < 4; ++j) {
      // A slot without weight doesn't move the corner, so the bone it names must not grow: weights
      // (0.7, 0.3, 0, 0) touch just the first two slots' bones.
      if (shares[j] <= 0) continue;
      if (joints[i][j] >= boneBounds_.size()) boneBounds_.resize(joints[i][j] + size_t{1});
      boneBounds_[joints[i][j]].Add(positions[i]);
    }
  }
  // 65536 corners still fit, as their highest index is 65535; one more needs indices of four
  // bytes.
  wide_ = corners > MostNarrow;
  // Their indices point at the old corners.
  levels_ = {};
  if (shape_) std::exchange(shape_, nullptr)->Close();
  ++version_;
  stale_ = true;
  // Buffers that SendBeside() filled before this change hold old values, so Send() has to fill
  // them again.
  filled_ = false;
}

// Adds up the normals of the faces around each corner. Corners are shared by index, so two at the
// same place with different indices keep a hard edge between them.
void Mesh::ComputeNormals() {
  normals.assign(positions.size(), {});
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    uint32_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
    Vector3 normal = Cross(positions[b] - positions[a], positions[c] - positions[a]);  // as long as the face is large
    normals[a] += normal;
    normals[b] += normal;
    normals[c] += normal;
  }
  for (Vector3& normal : normals) normal = normal.Unit();
}

// Needs normals and the first texture places, and does nothing without them. Sums for each corner
// the directions in which u and v grow over its faces, then makes a tangent at right angles to the
// normal.
void Mesh::ComputeTangents() {
  if (uv[0].empty() || normals.empty()) return;
  std::vector<Vector3> along(positions.size()), up(positions.size());
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    uint32_t corner[3] = {indices[i], indices[i + 1], indices[i + 2]};
    Vector3 a = positions[corner[1]] - positions[corner[0]], b = positions[corner[2]] - positions[corner[0]];
    Vector4 t0 = uv[0][corner[0]], t1 = uv[0][corner[1]], t2 = uv[0][corner[2]];
    float u1 = t1.x - t0.x, v1 = t1.y - t0.y, u2 = t2.x - t0.x, v2 = t2.y - t0.y, area = u1 * v2 - u2 * v1;
    // The face has hardly any area in the texture, so it gives no direction, and the divisions
    // below would blow up.
    if (std::abs(area) < 1e-12f) continue;
    for (uint32_t one : corner) {
      // Solves a = u1 * along + v1 * up and b = u2 * along + v2 * up. With texture places (0, 0),
      // (1, 0) and (0, 1) the area is 1, and what is added is simply a and b.
      along[one] += (a * v2 - b * v1) / area;
      up[one] += (b * u1 - a * u2) / area;
    }
  }
  tangents.resize(positions.size());
  for (size_t i = 0; i < positions.size(); ++i) {
    Vector3 normal = normals[i], tangent = (along[i] - normal * Dot(normal, along[i])).Unit();
    // No face gave a usable direction, so one across the normal is chosen. An almost upright
    // normal takes Right, because its cross product with Up would nearly vanish.
    if (tangent == Vector3{}) tangent = Cross(normal, std::abs(normal.y) < 0.9f ? Up : Right).Unit();
    // w is -1 where the texture is mirrored, that is, where the third axis made from normal and
    // tangent points against growing v.
    tangents[i] = {tangent.x, tangent.y, tangent.z, Dot(Cross(normal, tangent), up[i]) < 0 ? -1.0f : 1.0f};
  }
}

int Mesh::TriangleCount() const {
  int count = 0;
  for (const Part& part : parts) count += part.count / 3;
  return count;
}

int Mesh::ShapeIndex(std::string_view name) const {
  for (size_t i = 0; i < shapes.size(); ++i) {
    if (shapes[i].name == name) return static_cast<int>(i);
  }
  return -1;
}

void Mesh::Forget() {
  if (!readable_) return;
  // Must come before readable_ is cleared, since Send() does nothing for a mesh that isn't
  // readable.
  Send();
  readable_ = false;
  if (shape_) shape_->TakeOver(std::move(positions), std::move(indices));
  auto drop = [](auto& array) { array = {}; };
  drop(positions);
  drop(normals);
  drop(tangents);
  drop(colors);
  drop(joints);
  drop(weights);
  drop(indices);
  for (UvSet& set : uv) drop(set);
  if (shapes.empty()) return;
}

// `other` must be a different mesh, as its arrays are read while these grow. Joints, weights,
// binds and shapes aren't joined. Call Changed() afterwards to have the result checked and sent.
void Mesh::Append(const Mesh& other, const Matrix4& by, bool newParts) {
  uint32_t before = static_cast<uint32_t>(positions.size());
  size_t added = other.positions.size(), total = before + added;
  // If only one of the meshes has a kind of value, the other gets a plain one.
  auto join = [&](auto& to, const auto& from, auto plain) {
    if (to.empty() && from.empty()) return;
    // Matters when this mesh had none of these values: its old corners get the plain one. The last
    // resize does the same for the added corners.
    to.resize(before, plain);
    to.insert(to.end(), from.begin(), from.end());
    to.resize(total, plain);
  };
  // A mirroring matrix turns triangles inside out. Two corners of each are swapped below to keep
  // them clockwise from their front, and the tangents' w changes sign.
  bool mirrors = by.Determinant3() < 0;
  Matrix4 turned = by.Inverse();
  for (Vector3 position : other.positions) positions.push_back(by.Point(position));
  join(normals, other.normals, Vector3{0, 1, 0});
  join(tangents, other.tangents, Vector4{1, 0, 0, 1});
  join(colors, other.colors, Color{1, 1, 1, 1});
  // The matrix itself would tilt normals wrongly under uneven scale. With x doubled, a slope along
  // (1, -1) becomes (2, -1), and its normal (1, 1) must become (0.5, 1) to stay at right angles.
  for (size_t i = before; i < total && !other.normals.empty(); ++i) {  // by the inverse's transpose
    Vector3 n = normals[i];
    normals[i] = Vector3{turned(0, 0) * n.x + turned(1, 0) * n.y + turned(2, 0) * n.z,
                         turned(0, 1) * n.x + turned(1, 1) * n.y + turned(2, 1) * n.z,
                         turned(0, 2) * n.x + turned(1, 2) * n.y + turned(2, 2) * n.z}
                     .Unit();
  }
  // Tangents lie in the surface, so they go through the matrix itself.
  for (size_t i = before; i < total && !other.tangents.empty(); ++i) {
    Vector3 along = by.Direction({tangents[i].x, tangents[i].y, tangents[i].z}).Unit();
    tangents[i] = {along.x, along.y, along.z, mirrors ? -tangents[i].w : tangents[i].w};
  }
  for (int set = 0; set < 4; ++set) uv[set].Append(before, other.uv[set], added);
  for (size_t i = 0; i < other.parts.size(); ++i) {
    // With newParts the count grows in each round, so each part of the other mesh gets one of its
    // own. Otherwise missing numbers are filled up with empty parts.
    size_t to = newParts ? parts.size() : i;
    while (parts.size() <= to) parts.push_back({static_cast<int>(indices.size()), 0});
    const Part& from = other.parts[i];
    std::vector<uint32_t> triangles;
    triangles.reserve(static_cast<size_t>(from.count));
    for (int at = from.first; at + 2 < from.first + from.count; at += 3) {
      const uint32_t* corner = &other.indices[static_cast<size_t>(at)];
      triangles.insert(triangles.end(),
                       {before + corner[0], before + corner[mirrors ? 2 : 1], before + corner[mirrors ? 1 : 2]});
    }
    // Goes in at the end of its part, and later parts move back: 3 indices added to the first of
    // {0, 6}, {6, 3} give {0, 9}, {9, 3}. This counts on the parts lying in the order of their
    // numbers.
    indices.insert(indices.begin() + parts[to].first + parts[to].count, triangles.begin(), triangles.end());
    parts[to].count += static_cast<int>(triangles.size());
    while (++to < parts.size()) parts[to].first += static_cast<int>(triangles.size());
  }
}

// ---- the device's copy

namespace {

// Indices pass through GL_ARRAY_BUFFER as well, because binding them as element buffer would
// change the vertex array that happens to be bound. Null data just reserves the space.
void Fill(GLuint& buffer, const void* data, size_t size) {
  if (!buffer) glGenBuffers(1, &buffer);
  glBindBuffer(GL_ARRAY_BUFFER, buffer);
  glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(size), data, GL_STATIC_DRAW);
}

// Puts `more` right behind `indices`, which SetLevels() relies on when it moves the levels' parts.
void FillIndices(GLuint& buffer, std::span<const uint32_t> indices, std::span<const uint32_t> more, bool wide) {
  size_t first = indices.size_bytes(), all = first + more.size_bytes();
  std::vector<uint16_t> narrow;
  if (!wide) {
    narrow.assign(indices.begin(), indices.end());
    narrow.insert(narrow.end(), more.begin(), more.end());
    // `all` was counted for four bytes each: 48 indices are 192 there and 96 here.
    return Fill(buffer, narrow.data(), all / 2);
  }
  if (more.empty()) return Fill(buffer, indices.data(), first);
  Fill(buffer, nullptr, all);
  glBufferSubData(GL_ARRAY_BUFFER, 0, static_cast<GLsizeiptr>(first), indices.data());
  glBufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(first), static_cast<GLsizeiptr>(more.size_bytes()),
                  more.data());
}

void SetCorners(GLuint buffer, bool normals) {
  glBindBuffer(GL_ARRAY_BUFFER, buffer);
  glEnableVertexAttribArray(0);
  glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Mesh::Corner), nullptr);
  // The vertex array may have had normals before, so the attribute must be switched off
  // explicitly.
  if (!normals) return glDisableVertexAttribArray(1);
  glEnableVertexAttribArray(1);
  glVertexAttribPointer(1, 3, GL_FLOAT, GL_FALSE, sizeof(Mesh::Corner), reinterpret_cast<const void*>(sizeof(Vector3)));
}

}  // namespace

uint32_t Mesh::arrays() const {
  if (stale_) Send();
  return arrays_;
}

void Mesh::SendBeside() {
  // Fills buffers only, since contexts share those but not vertex arrays. If sharing fails,
  // filled_ stays false and Send() fills them itself.
  if (readable_) filled_ = Device::Share([this] { FillBuffers(); });
}

void Mesh::Send() const {
  if (!readable_) return;
  stale_ = false;
  Device::Open();
  Device::NoteChange();
  // What was filled ahead counts once; a later send fills anew.
  if (!std::exchange(filled_, false)) FillBuffers();
  if (!arrays_) glGenVertexArrays(1, &arrays_);
  // Attributes and the element buffer are recorded in the bound vertex array, so this must precede
  // the calls below.
  Device::BindArrays(arrays_);
  SetCorners(corners_, !normals.empty());
  // An earlier send may have switched on fields that the mesh no longer has; BindRest() enables
  // the present ones.
  for (GLuint location = 2; location < 12; ++location) glDisableVertexAttribArray(location);
  BindRest();
}

void Mesh::FillBuffers() const {
  size_t count = positions.size();
  std::vector<Corner> corners(count);
  for (size_t i = 0; i < count; ++i) corners[i] = {positions[i], normals.empty() ? Vector3{} : normals[i]};
  Fill(corners_, corners.data(), count * sizeof(Corner));

  fields_.clear();
  restSize_ = 0;
  // Each field begins where the one before ended, and the final restSize_ is the stride. Tangents,
  // colours and a set of two parts lie at 0, 16 and 20, with a stride of 28.
  auto add = [&](int location, int parts, int bytes, bool asBytes = false, bool asShorts = false) {
    fields_.push_back({static_cast<uint8_t>(location), static_cast<uint8_t>(parts), asBytes, asShorts, restSize_});
    restSize_ += bytes;
  };
  if (!tangents.empty()) add(2, 4, 16);
  if (!colors.empty()) add(3, 4, 4, true);
  for (int set = 0; set < 4; ++set) {
    // Sets 0 and 1 take locations 4 and 5, sets 2 and 3 take 8 and 9, because 6 and 7 belong to
    // joints and weights. The default case below reverses this.
    if (!uv[set].empty()) add(set < 2 ? 4 + set : 6 + set, uv[set].parts, uv[set].parts * 4);
  }
  if (!joints.empty()) add(6, 4, 8, false, true);
  if (!weights.empty()) add(7, 4, 16);

  std::vector<std::byte> rest(count * static_cast<size_t>(restSize_));
  for (const Field& field : fields_) {
    for (size_t i = 0; i < count; ++i) {
      void* to = &rest[i * static_cast<size_t>(restSize_) + static_cast<size_t>(field.offset)];
      switch (field.location) {
        case 2: std::memcpy(to, &tangents[i], 16); break;
        case 3: {
          const Color& color = colors[i];
          const float shares[] = {color.r, color.g, color.b, color.a};
          for (int part = 0; part < 4; ++part) {
            // Rounds to the nearest: 0.5 becomes 127.5 + 0.5 = 128.
            static_cast<uint8_t*>(to)[part] = static_cast<uint8_t>(Clamp01(shares[part]) * 255 + 0.5f);
          }
          break;
        }
        case 6: std::memcpy(to, &joints[i], 8); break;
        case 7: std::memcpy(to, &weights[i], 16); break;
        default: {
          const UvSet& set = uv[field.location < 6 ? field.location - 4 : field.location - 6];
          std::memcpy(to, &set.values[i * field.count], static_cast<size_t>(field.count) * 4);
        }
      }
    }
  }
  Fill(rest_, rest.data(), rest.size());
  FillIndices(indexBuffer_, indices, {}, wide_);
}

// The vertex array to be set up must already be bound.
void Mesh::BindRest() const {
  glBindBuffer(GL_ARRAY_BUFFER, rest_);
  for (const Field& field : fields_) {
    const void* offset = reinterpret_cast<const void*>(static_cast<intptr_t>(field.offset));
    glEnableVertexAttribArray(field.location);
    // Joints are numbers of bones, so the shader gets them as integers. Colours in bytes are
    // normalized instead, 255 to 1.
    if (field.shorts)
      glVertexAttribIPointer(field.location, 4, GL_UNSIGNED_SHORT, restSize_, offset);
    else
      glVertexAttribPointer(field.location, field.count, field.bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, field.bytes,
                            restSize_, offset);
  }
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, levels_.buffer ? *levels_.buffer : indexBuffer_);
}

// ---- levels of detail

namespace {
// The deleter hands the buffer to GiveBack() once the last holder lets go, so copies of Levels may
// share it.
std::shared_ptr<const uint32_t> MakeIndices(std::span<const uint32_t> indices, std::span<const uint32_t> more,
                                            bool wide) {
  GLuint buffer = 0;
  FillIndices(buffer, indices, more, wide);
  return {new GLuint(buffer), [](const GLuint* gone) {
            GiveBack({*gone});
            delete gone;
          }};
}
}  // namespace

// Touches no mesh, just what it is given, and uses the same limit for narrow indices as Changed().
// If it can't share, the buffer stays empty and SetLevels() makes it.
void Mesh::SendBeside(Levels& levels, std::span<const uint32_t> indices, size_t corners) {
  Device::Share([&] { levels.buffer = MakeIndices(indices, levels.indices, corners > MostNarrow); });
}

void Mesh::SetLevels(Levels levels) {
  Expect(readable_ && !parts.empty() && levels.parts.size() % parts.size() == 0,
         "Mesh " + name + " can't have these levels of detail");
  arrays();  // so that they are there to be completed
  if (!levels.buffer) levels.buffer = MakeIndices(indices, levels.indices, wide_);
  Device::BindArrays(arrays_);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, *levels.buffer);
  // The levels' buffer begins with the same triangles, so the mesh's own one is no longer needed.
  glDeleteBuffers(1, &indexBuffer_);
  indexBuffer_ = 0;
  // The parts were counted from the start of the levels' indices, which now follow the mesh's own:
  // behind 36 of those, a first of 0 becomes 36.
  for (Part& part : levels.parts) part.first += static_cast<int>(indices.size());
  levels.indices = {};
  levels_ = std::move(levels);
  ++version_;
}

int Mesh::LevelFor(float pixels) const {
  // The lower limit keeps the logarithm finite. 64 pixels give -log2(256) = -8; with slope 1 and
  // bias 9 that is level 1, and 32 pixels give level 2.
  float size = -std::log2(std::max(pixels, 1e-3f) * 4);
  return std::clamp(static_cast<int>(std::floor(levels_.slope * size + levels_.bias)), 0, LevelCount() - 1);
}

// Level 0 is the mesh itself. With 3 parts, part 1 of level 2 is entry (2 - 1) * 3 + 1 = 4.
Mesh::Part Mesh::PartOf(int part, int level) const {
  return level <= 0 ? parts[static_cast<size_t>(part)]
                    : levels_.parts[static_cast<size_t>(level - 1) * parts.size() + static_cast<size_t>(part)];
}

// The caller owns the result. It shares the other values and the indices with the mesh, and
// records their layout as it is now, so a later change of the fields doesn't reach it.
uint32_t Mesh::MakeArrays(uint32_t corners) const {
  // Fills rest_ and fields_, which BindRest() reads.
  if (stale_) Send();
  GLuint made;
  glGenVertexArrays(1, &made);
  Device::BindArrays(made);
  SetCorners(corners, !normals.empty());
  BindRest();
  return made;
}

// restSize_ is 0 until the buffers have been filled. A box with tangents and one set of two parts
// takes 24 * (24 + 24) + 36 * 2 = 1224 bytes.
size_t Mesh::Bytes() const {
  return positions.size() * (sizeof(Corner) + static_cast<size_t>(restSize_)) + indices.size() * (wide_ ? 4 : 2);
}
