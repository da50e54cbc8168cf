/*
 * Turns what one view sees into a short series of OpenGL draws. Begin resets the list for a sight
 * and a purpose. Collect and the Add methods turn things into items, each with a sort key. Pack
 * sorts the keys, joins neighbours that look alike into batches, and writes camera, lights,
 * instances and bones into one byte buffer. Send uploads that buffer and draws the batches, while
 * Note tells a PictureRecord what would be drawn, so both need Pack first. Items hold plain
 * pointers and indices to meshes, materials, overrides and lights, so those must stay as they are
 * from collecting until the last Send or Note.
 */
#include "engine/render/DrawList.h"

#include <epoxy/gl.h>

#include <bit>

#include "base/PerRun.h"
#include "base/data/Hash.h"
#include "engine/device/VertexStream.h"
#include "engine/render/Camera.h"
#include "engine/render/PictureRecord.h"
#include "engine/render/Quality.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Clock.h"

namespace {

// The blocks of assets/shaders/parts/scene.glsl.
enum Binding : GLuint { CameraBlock, LightsBlock, AmbientBlock, InstancesBlock, BonesBlock };

// Copied byte for byte into the camera block and hashed by Note, so order and types must match the
// shader's block. Whole matrices and four-float vectors leave no gaps.
struct CameraValues {
  Matrix4 toClip, toSun;
  Vector4 eye, facing, picture, clock, fog, tone, curve, curveEnd;
};
// The fourth numbers carry more: place.w is one over the range, color.w the cosine of a spot's
// inner cone or 0 for other lamps, cone.w the cosine of the outer cone.
struct LampValues {
  Vector4 place, color, cone;
};
// sunDirection points towards the sun, with the strength of its shadow in w. sunColor.w is the
// number of lamps in use, also where there is no sun.
struct LightValues {
  Vector4 sunDirection, sunColor;
  LampValues lamps[8];
};

Vector4 With(Vector3 v, float w = 0) { return {v.x, v.y, v.z, w}; }

// Nine vectors for the soft light and three for the reflection probe: its place, and the two
// corners of its box.
constexpr size_t AmbientVectors = 12;

// A mesh to be drawn during one frame only. forOne is kept apart from camera, so that a request
// for one camera never becomes one for all of them, whatever camera holds by then.
struct Once {
  Own<Mesh> mesh;
  Own<Material> material;
  Matrix4 world;
  int layer, part;
  Ref<Camera> camera;
  bool forOne;
  Overrides values;
  int64_t frame;
};
// Collect hands out pointers to the values in here, so nothing may be added between collecting and
// the end of the drawing.
PerRun<std::vector<Once>> once;
PerRun<Event<DrawList&>> collecting_;

// Nearest first for what is opaque, in steps within which what looks alike stays together; farthest first for what is
// seen through.
uint64_t OrderOf(int queue, uint64_t look, const Mesh* mesh, int part, float depth, int order) {
  // The queue fills the top 13 bits, 51 to 63, so it outweighs everything else in the key.
  auto first = static_cast<uint64_t>(std::clamp(queue, 0, 8191)) << 51;
  // The bits of floats that aren't negative sort like the floats themselves, so depths can be
  // compared as whole numbers. What lies behind the eye counts as depth 0.
  uint32_t bits = std::bit_cast<uint32_t>(std::max(depth, 0.0f));
  if (queue > 2500) {
    // The renderer's order comes before the depth: -1 becomes 32767 and is drawn before 0, which
    // becomes 32768, however far away either is. Subtracting the depth's bits turns them round, so
    // that the farthest comes first.
    return first | static_cast<uint64_t>(std::clamp(order + 32768, 0, 65535)) << 32 | (0xffffffffu - bits);
  }
  // A mix that brings equal look, mesh and part side by side. If two kinds happen to share a
  // value, they only break up a batch, since Together compares the items themselves.
  uint64_t kind =
      look ^ (reinterpret_cast<uintptr_t>(mesh) >> 5) * 0x9e3779b97f4a7c15u ^ static_cast<uint64_t>(part) * 0x85ebca6bu;
  // What is left of the float is its exponent and the highest bit after it. Depths from 4 up to 6
  // share a step, 6 up to 8 the next. The lowest 16 bits of the key take finer depth, to order
  // equal things within a step.
  constexpr int Step = 22;  // of a float's bits: two steps for each doubling of the depth
  return first | static_cast<uint64_t>(bits >> Step) << 41 | (kind >> 37 & 0x1ffffff) << 16 | (bits >> 6 & 0xffff);
}

}  // namespace

// Hands out a list that nobody holds, or makes one if all are taken. Lists are kept for their
// memory and device buffer. Each has its own allocation, so a reference stays good when the vector
// grows.
DrawList& DrawList::Take() {
  static auto& lists = *new std::vector<std::unique_ptr<DrawList>>;
  for (const auto& list : lists) {
    if (!std::exchange(list->taken_, true)) return *list;
  }
  lists.push_back(std::make_unique<DrawList>());
  lists.back()->taken_ = true;
  return *lists.back();
}

void DrawList::Begin(const Sight& sight, const Purpose& purpose) {
  sight_ = sight;
  purpose_ = purpose;
  // From here on, the code for lights finds nothing to do in a shadow's list: sets stay empty, and
  // items keep the common soft light.
  if (purpose_.shadow) purpose_.lights = false;
  paint_ = nullptr;
  throughGlass_ = !purpose.shadow && Glass::IsSeenBy(sight.camera) ? sight.camera : nullptr;
  items_.clear();
  // Entry 0 is the cut of whole, solid things. Its empty range makes TrianglesOf take the mesh's
  // part.
  cuts_.assign(1, {});
  keys_.clear();
  batches_.clear();
  bones_.clear();
  poses_.clear();
  lightSets_.clear();
  ambients_.clear();
  // Must come before the soft light is stored below, which has these suns added.
  AddOtherSuns();
  // While there is a lamp anywhere, what is lit uses the variant with lamps, even if no lamp
  // reaches its layer. See LightUse.
  lamps_ = purpose_.lights && !Quality::Now().plainLight && Light::AnyLamp();
  // Entry 0 is the soft light that things share unless AmbientFor finds them a better one.
  ambients_.push_back({Environment::Now().ambient + otherSuns_, nullptr, {}, 0});
  // -1 means that LightsFor hasn't gathered the layer's lights yet.
  std::fill(std::begin(lightsOfLayer_), std::end(lightsOfLayer_), -1);
  crowded_ = 0;
}

// ---- collecting

Event<DrawList&>& DrawList::collecting() { return collecting_; }

void DrawList::Collect() {
  for (Renderer* renderer : Renderer::All()) {
    if (!(sight_.layers >> (renderer->node().layer & 31) & 1) || renderer->hiddenByOthers()) continue;
    // One test for both purposes: a shadow's list leaves out those that throw none, a picture's
    // list those that are there only for their shadow.
    if (renderer->shadows == (purpose_.shadow ? Shadows::Off : Shadows::Only)) continue;
    if (!purpose_.bending && renderer->follows()) continue;
    if (sight_.Sees(renderer->WorldBounds())) renderer->List(*this);
  }
  int64_t frame = Clock::Frame();
  // Requests of this frame stay, since several cameras may collect them one after another.
  std::erase_if(*once, [&](const Once& one) { return one.frame != frame; });
  for (const Once& one : *once) {
    if (one.forOne && one.camera != sight_.camera) continue;
    if (purpose_.shadow || !(sight_.layers >> (one.layer & 31) & 1)) continue;
    if (sight_.Sees(one.mesh->bounds.Transformed(one.world))) {
      AddMesh(*one.mesh, *one.material, one.part, one.world, one.layer, &one.values);
    }
  }
  if (!purpose_.shadow) collecting_.Get()(*this);
}

// The box is centred on the eye, so one never gets nearer to it. The last corner of the
// projection, (3, 3), is 0 with perspective and not 0 without, which is how this file tells the
// two apart.
void DrawList::AddSky(const Own<Material>& sky) {
  if (!sky || sky->Ended()) return;
  // Its shader puts it behind everything; it is so large that both eyes of a headset see it far away.
  const float size = sight_.projection(3, 3) != 0 ? 2 : 1000;
  Matrix4 world = Matrix4::Pose(sight_.eye, {}, One * size);
  AddMesh(*Mesh::Box(), *sky, 0, world, 0, nullptr);
}

void DrawOnce(const Own<Mesh>& mesh, const Own<Material>& material, const Matrix4& world, int layer, Camera* camera,
              int part, const Overrides& values) {
  if (!mesh || !material) return;
  // Entries come in the order of their frames, so a look at the first one tells whether old ones
  // are left. Without this they would pile up when no list is collected.
  if (!once->empty() && once->front().frame != Clock::Frame()) once->clear();  // where nothing is drawn
  once->push_back({mesh, material, world, layer, part, camera, camera != nullptr, values, Clock::Frame()});
}

// arrays 0 stands for the mesh's own vertex arrays. bones is what AddBones returned, where -1
// means that nothing bends.
void DrawList::Add(const Renderer& renderer, const Mesh& mesh, const Material& material, int part, uint32_t arrays,
                   int bones) {
  const Renderer::Placed& placed = renderer.placed();
  Item item;
  item.renderer = &renderer;
  item.whole = nullptr;
  item.mesh = &mesh;
  item.stream = nullptr;
  // Paint takes the place of the material, and of the overrides too, as those were meant for the
  // material it hides.
  item.material = paint_ ? paint_ : &material;
  item.overrides = paint_ ? nullptr : renderer.OverridesOf(part);
  item.arrays = arrays ? arrays : mesh.arrays();
  item.part = static_cast<int16_t>(part);
  item.level = static_cast<uint8_t>(LevelOf(renderer, mesh));
  item.use = placed.stretched ? Shader::Stretched : 0;
  item.mirrored = placed.mirrored;
  item.bones = bones;
  // Replaces the use set above instead of adding to it, so a bent thing doesn't also ask for the
  // stretched variant. The bits for light are added afterwards.
  if (bones >= 0) item.use = Shader::Skinned;
  std::memcpy(item.rows, placed.rows, sizeof item.rows);
  // This has to run before crowded_ is read, because gathering the layer's lights is what marks
  // the layer as crowded. Only then are lamps chosen for the thing itself.
  item.lights = LightsFor(renderer.node().layer);
  if (crowded_ >> (renderer.node().layer & 31) & 1)
    item.lights = LightsNear(renderer.node().layer, renderer.WorldBounds());
  item.ambient = purpose_.lights ? AmbientFor(renderer, *item.material) : 0;
  if (ambients_[item.ambient].probe) item.use |= Shader::Reflecting;
  item.use |= LightUse(item.lights, renderer.receivesShadows);
  // Paint that doesn't fade covers everything as if it were solid, so it skips the glass. With
  // paint that fades, AddGlass leaves the glass parts out.
  if (throughGlass_ && (!paint_ || paintFades_)) return AddWithGlass(item, renderer);
  AddItem(item, renderer.WorldBounds().center(), item.material->queue(), renderer.order);
}

// Many things can share a mesh: what stands beside the glass stays solid.
void DrawList::AddWithGlass(Item& item, const Renderer& renderer) {
  const auto addSolid = [&] { AddItem(item, renderer.WorldBounds().center(), item.material->queue(), renderer.order); };
  const std::vector<Glass::Cut>& cuts = Glass::CutsOf(renderer, throughGlass_);
  if (cuts.empty()) return addSolid();
  // A first cut without a range means that the whole thing is glass.
  if (cuts.front().triangles.count == 0) return AddGlass(item, *cuts.front().glass, {}, renderer.order);
  // Cuts are taken in rising order, and the solid pieces are what lies between them. With a part
  // from 0 to 300 and cuts from 60 to 90 and from 150 to 210, the solid ones are 0 to 60, 90 to
  // 150 and 210 to 300. The range must be read before item.cut changes.
  const Mesh::Part all = TrianglesOf(item);
  int at = all.first;
  const auto addUpTo = [&](int end) {
    if (end <= at) return;
    item.cut = Keep({{at, end - at}});
    addSolid();
  };
  for (const Glass::Cut& cut : cuts) {
    addUpTo(cut.triangles.first);
    AddGlass(item, *cut.glass, cut.triangles, renderer.order);
    at = cut.triangles.first + cut.triangles.count;
  }
  addUpTo(all.first + all.count);
}

// Items keep a 16-bit index, since the vector may move as it grows. So one list has room for 65536
// cuts, entry 0 among them.
uint16_t DrawList::Keep(const Cut& cut) {
  cuts_.push_back(cut);
  return static_cast<uint16_t>(cuts_.size() - 1);
}

// Takes its item by value, so the caller's cut stays untouched. What is seen to a share of 0 adds
// nothing.
void DrawList::AddGlass(Item item, const Glass& glass, Mesh::Part triangles, int order) {
  constexpr int Queue = 3000;
  constexpr float Least = 0.2f;
  if (glass.seen == 0 || paint_) return;  // paint tells what is seen, and through this one sees
  // What is transparent by itself, such as the glass of goggles, is there or not.
  if (item.material->transparent()) {
    item.cut = Keep({triangles});
    if (glass.seen > Least) AddItem(item, glass.middle, item.material->queue(), order);
    return;
  }
  // The same triangles go in twice: first only their depth, then their colours, blended. With the
  // depth in place, the far sides of a thing don't show through its near ones. AddItem's keys keep
  // the two in this order.
  for (const Cut::Kind kind : {Cut::GlassDepth, Cut::GlassColors}) {
    item.cut = Keep({triangles, kind, glass.seen});
    AddItem(item, glass.middle, Queue, glass.order);
  }
}

// Returns where the pose starts, counted in floats, or -1 if there is none. A bone takes 12
// floats, as its last row is left out.
int DrawList::AddBones(std::span<const Matrix4> pose) {
  if (pose.empty()) return -1;
  size_t step = static_cast<size_t>(Device::Capabilities().blockStep) / sizeof(float);
  // Each pose is bound as a block of its own, and OpenGL wants such offsets to be multiples of the
  // device's step. With a step of 256 bytes, or 64 floats, a pose after one of three bones starts
  // at 64, not at 36.
  size_t at = (bones_.size() + step - 1) / step * step;
  bones_.resize(at + pose.size() * 12);
  // The starts only ever rise, which Note needs for its binary search.
  poses_.emplace_back(static_cast<int>(at), pose.size() * 12);
  float* to = &bones_[at];
  for (const Matrix4& bone : pose) {
    for (int row = 0; row < 3; ++row) {
      for (int column = 0; column < 4; ++column) *to++ = bone(row, column);
    }
  }
  return static_cast<int>(at);
}

// For meshes without a renderer. They use the finest level, the common soft light and their
// layer's lamps, and a part that the mesh doesn't have is ignored.
void DrawList::AddMesh(const Mesh& mesh, const Material& material, int part, const Matrix4& world, int layer,
                       const Overrides* values, int order) {
  if (part < 0 || part >= mesh.PartCount()) return;
  Item item;
  item.renderer = nullptr;
  item.whole = nullptr;
  item.mesh = &mesh;
  item.stream = nullptr;
  item.material = &material;
  item.overrides = values && !values->Empty() ? values : nullptr;
  item.arrays = mesh.arrays();
  item.part = static_cast<int16_t>(part);
  item.level = 0;
  // Taken for stretched without a look at the matrix. A negative determinant tells that it turns
  // the triangles inside out.
  item.use = Shader::Stretched;
  item.mirrored = world.Determinant3() < 0;
  item.bones = -1;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) item.rows[row * 4 + column] = world(row, column);
  }
  item.lights = LightsFor(layer);
  item.ambient = 0;
  item.use |= LightUse(item.lights, true);
  AddItem(item, world.Point(mesh.bounds.center()), material.queue(), order);
}

void DrawList::AddStream(const Renderer& renderer, const VertexStream& stream, const Material& material,
                         const Matrix4& world, const Overrides* values) {
  // Streams appear in neither shadows nor painted pictures, and one without arrays has nothing to
  // draw.
  if (paint_ || purpose_.shadow || !stream.arrays()) return;
  // The braces matter: they leave mesh null, by which TrianglesOf knows to ask the stream for its
  // count.
  Item item{};
  item.renderer = &renderer;
  item.stream = &stream;
  item.material = &material;
  item.overrides = values;
  item.arrays = stream.arrays();
  item.bones = -1;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) item.rows[row * 4 + column] = world(row, column);
  }
  item.lights = LightsFor(renderer.node().layer);
  item.use = LightUse(item.lights, false);
  AddItem(item, renderer.WorldBounds().center(), material.queue(), renderer.order);
}

bool DrawList::IsNow(const Renderer* renderer, int queue) const {
  const int last = purpose_.parts - 1;
  if (last == 0) return true;
  // What is seen through, and what has no renderer, waits for the last part, when the solid things
  // of the earlier ones are there already.
  if (!renderer || queue >= 2500) return purpose_.part == last;
  // The address decides the part, so each renderer falls into exactly one, and the same one as
  // long as it lives. With 3 parts, about a third of them go into each.
  const uint64_t mixed = (reinterpret_cast<uintptr_t>(renderer) >> 4) * 0x9e3779b97f4a7c15u;
  return static_cast<int>((mixed >> 40) % static_cast<uint64_t>(purpose_.parts)) == purpose_.part;
}

void DrawList::AddItem(Item& item, Vector3 center, int queue, int order) {
  if (!IsNow(item.renderer, queue)) return;
  // Measured along the view's axis, not as the distance from the eye.
  float depth = Dot(center - sight_.eye, sight_.forward);
  item.pass = 0;
  if (purpose_.shadow) {
    // What is seen through throws no shadow.
    if (queue > 2500) return;
    static const Own<Material> solid = Material::Of("Standard/Depth");
    // A shadow needs only depth. With one material for all that has no holes, things of different
    // materials can share a batch.
    if (!item.material->HasHoles() && solid) {
      item.material = solid.Get();
      item.overrides = nullptr;
    }
    // Shadows are drawn with both faces, so neither stretching nor mirroring matters, and dropping
    // both lets more items join.
    item.use = static_cast<uint16_t>((item.use & ~Shader::Stretched) | Shader::Shadow);
    item.mirrored = false;
  }
  const Material& material = *item.material;
  item.look = material.look().hash;
  // Bones and textures are bound once for a whole draw, so an item with its own can't share one.
  item.alone = item.bones >= 0 || (item.overrides && item.overrides->HasTextures());
  auto passes = static_cast<int>(purpose_.shadow ? 1 : material.shader().passes().size());
  for (int pass = 0; pass < passes; ++pass) {
    if (!material.HasPass(pass)) continue;
    item.pass = static_cast<int16_t>(pass);
    uint64_t key = OrderOf(queue, item.look, item.mesh, item.part + item.level * 1024, depth, order);
    // The lowest bit is given up to put the depth of glass before its colours, as the rest of
    // their keys is the same.
    if (const Cut::Kind kind = cuts_[item.cut].kind) key = (key & ~uint64_t{1}) | (kind == Cut::GlassColors);
    // Only the keys get sorted. Items stay where they are and are named by index.
    keys_.push_back({key, static_cast<uint32_t>(items_.size())});
    items_.push_back(item);
  }
}

// For what draws itself. Its item has no material, and that is how Pack, Send and Note recognise
// it. The object must live until the list has been used.
void DrawList::AddWhole(Whole& whole, Vector3 center, int queue, int order) {
  if (purpose_.shadow || !IsNow(nullptr, queue)) return;
  Item item{};
  item.whole = &whole;
  item.alone = true;
  float depth = Dot(center - sight_.eye, sight_.forward);
  keys_.push_back({OrderOf(queue, 0, nullptr, 0, depth, order), static_cast<uint32_t>(items_.size())});
  items_.push_back(item);
}

uint8_t DrawList::LightUse(uint16_t lights, bool shaded) const {
  if (!purpose_.lights) return 0;
  const LightSet& set = lightSets_[lights];
  // Shadows can only be had from the one sun whose depth was drawn. A layer with another main sun
  // goes without.
  bool sun = set.sun >= 0 && Light::All()[static_cast<size_t>(set.sun)] == purpose_.sun;
  return static_cast<uint8_t>(
      (shaded && sun && purpose_.sunDepth ? Shader::Shaded : 0) | (set.count || lamps_ ? Shader::Lamps : 0) |
      (purpose_.fog && Environment::Now().fog ? Shader::Foggy : 0) | (purpose_.linear ? Shader::Linear : 0));
}

int DrawList::LevelOf(const Renderer& renderer, const Mesh& mesh) const {
  if (mesh.LevelCount() == 1) return 0;
  // A forced level beyond the last one means the last one.
  if (renderer.forcedLevel >= 0) return std::min(renderer.forcedLevel, mesh.LevelCount() - 1);
  const Bounds& bounds = renderer.WorldBounds();
  // Estimates the size on the screen from the diagonal of the bounds. At 90 degrees the
  // projection's factor is 1, so a diagonal of 2 in a picture 1000 high makes 1000, and from 10
  // away 100 pixels.
  float pixels = bounds.size().Length() * sight_.projection(1, 1) * purpose_.picture.y / 2;
  if (sight_.projection(3, 3) == 0) {  // the nearer, the larger
    // Measured to the nearest point of the bounds, which is the eye itself once it is inside. The
    // lower limit avoids a division by 0.
    pixels /= std::max(Distance(sight_.eye, Min(Max(sight_.eye, bounds.min), bounds.max)), 0.001f);
  }
  return mesh.LevelFor(pixels * Quality::Now().detail);
}

namespace {

// The brightest that throws shadows; without any, the brightest.
int MainSun(uint32_t layers) {
  const std::span<Light* const> all = Light::All();
  int best = -1;
  for (size_t i = 0; i < all.size(); ++i) {
    const Light& light = *all[i];
    if (light.kind != Light::Kind::Sun || !(light.layers & layers) || light.intensity <= 0) continue;
    const Light* known = best < 0 ? nullptr : all[static_cast<size_t>(best)];
    // Pairs compare their first values first, so a sun with shadows beats a brighter one without.
    // Between equals the earlier stays.
    if (!known || std::pair(light.shadows, light.intensity) > std::pair(known->shadows, known->intensity))
      best = static_cast<int>(i);
  }
  return best;
}

}  // namespace

// Further suns, which people place, join the soft light: it is brighter from their side.
void DrawList::AddOtherSuns() {
  constexpr float Straight = 1.0625f;  // what a surface that faces one side gets of it
  // Cleared before the early return, because Begin adds it to the soft light in either case.
  otherSuns_ = {};
  if (!purpose_.lights) return;
  const std::span<Light* const> all = Light::All();
  const int main = MainSun(~0u);
  for (size_t i = 0; i < all.size(); ++i) {
    const Light& light = *all[i];
    // Only suns that light every layer can join, as the soft light knows no layers. PackLights
    // divides by Pi, so a surface that faces the sun gets Pi / 1.0625 * 1.0625 / Pi = 1 times its
    // colour, as if lit directly.
    if (light.kind == Light::Kind::Sun && static_cast<int>(i) != main && light.layers == ~0u && light.intensity > 0)
      otherSuns_.Add(-light.node().forward(), light.Linear() * (Pi / Straight));
  }
}

// The sun and the lamps of a layer; layers with the same ones share them.
uint16_t DrawList::LightsFor(int layer) {
  // A reference, so that the answer found below is remembered for the layer until the next Begin.
  int& known = lightsOfLayer_[layer & 31];
  if (known >= 0) return static_cast<uint16_t>(known);
  LightSet set;
  std::fill(std::begin(set.lamps), std::end(set.lamps), -1);
  const std::span<Light* const> all = Light::All();
  // Without lights the set stays empty but is stored all the same, so that item.lights names a set
  // that exists.
  if (purpose_.lights) set.sun = MainSun(1u << (layer & 31));
  for (size_t i = 0; i < all.size() && purpose_.lights; ++i) {
    const Light& light = *all[i];
    if (light.kind == Light::Kind::Sun || !(light.layers >> (layer & 31) & 1) || light.intensity <= 0) continue;
    if (set.count == MostLamps) {
      // The set keeps the first lamps that fit. Add then picks the best for each thing with
      // LightsNear, while meshes without a renderer and streams stay with these.
      crowded_ |= 1u << (layer & 31);
      break;
    }
    // Shares count in sixteenths, so 16 is the full light.
    set.shares[set.count] = 16;
    set.lamps[set.count++] = static_cast<int>(i);
  }
  // Equal sets get the same index, without which Together would keep things of different layers
  // apart.
  auto found = std::find(lightSets_.begin(), lightSets_.end(), set);
  known = static_cast<int>(found - lightSets_.begin());
  if (found == lightSets_.end()) lightSets_.push_back(set);
  return static_cast<uint16_t>(known);
}

uint16_t DrawList::LightsNear(int layer, const Bounds& thing) {
  struct Near {
    float weight;
    int lamp;
  };
  // Kept between calls to spare allocations, so only one thread may collect at a time.
  static std::vector<Near> lamps;
  lamps.clear();
  const std::span<Light* const> all = Light::All();
  for (size_t i = 0; i < all.size(); ++i) {
    const Light& light = *all[i];
    if (light.kind == Light::Kind::Sun || !(light.layers >> (layer & 31) & 1) || light.intensity <= 0) continue;
    const Vector3 from = light.node().position(), nearest = Min(Max(from, thing.min), thing.max);
    const float share = Distance(from, nearest) / std::max(light.range, 0.01f);
    // The weight falls evenly to 0 at the end of the lamp's range, measured from the nearest point
    // of the thing. Lamps that don't reach it are left out.
    if (share < 1) lamps.push_back({light.intensity * light.range * (1 - share), static_cast<int>(i)});
  }
  const size_t count = std::min<size_t>(lamps.size(), MostLamps);
  // Sorts one more than fit, because the weight of the first one left out is needed below.
  std::partial_sort(lamps.begin(), lamps.begin() + static_cast<ptrdiff_t>(std::min(count + 1, lamps.size())),
                    lamps.end(), [](const Near& a, const Near& b) { return a.weight > b.weight; });
  const float out = lamps.size() > count ? lamps[count].weight : 0;
  constexpr float Fading = 0.3f;  // of its weight: so near to the first that is left out, it begins to go
  LightSet set;
  std::fill(std::begin(set.lamps), std::end(set.lamps), -1);
  set.sun = lightSets_[LightsFor(layer)].sun;
  for (size_t i = 0; i < count; ++i) {
    // A lamp fades as its weight nears that of the first one left out, so nothing jumps when they
    // change places. With weights 10 and 8 this is 2 / 3, stored as 11 sixteenths; with 7 or less
    // left out, it is full. Coarse steps also make equal sets likelier.
    const float share = out > 0 ? Clamp01((lamps[i].weight - out) / (Fading * lamps[i].weight)) : 1;
    set.shares[set.count] = static_cast<uint8_t>(std::lround(share * 16));
    set.lamps[set.count++] = lamps[i].lamp;
  }
  // Looks only at the latest 64, to keep the search short. A set missed this way is merely stored
  // twice.
  const size_t recent = lightSets_.size() > 64 ? lightSets_.size() - 64 : 0;
  const auto found = std::find(lightSets_.begin() + static_cast<ptrdiff_t>(recent), lightSets_.end(), set);
  if (found != lightSets_.end()) return static_cast<uint16_t>(found - lightSets_.begin());
  lightSets_.push_back(set);
  return static_cast<uint16_t>(lightSets_.size() - 1);
}

namespace {

// Shiny enough to show what is around it.
bool Mirrors(const Material& material) {
  constexpr float Shiny = 0.6f, Metal = 0.5f;
  static const PropertyId smoothness("_Smoothness"), metallic("_Metallic"), reflect("_QueltReflect");
  return material.GetFloat(smoothness) >= Shiny || material.GetFloat(metallic) >= Metal ||
         material.GetFloat(reflect) > 0;
}

}  // namespace

// Returns an index into ambients_, with 0 for the common light. Things in the same small cell and
// with the same probe share an entry, whose light was measured for the first of them.
uint16_t DrawList::AmbientFor(const Renderer& renderer, const Material& material) {
  const Environment& around = Environment::Now();
  bool measured = renderer.lightFromPlace && !around.grids.empty();
  // Matte things share their light with others. With a light for each place, batches would break up.
  bool mirrors = purpose_.reflections && renderer.mirrorsPlace && !ReflectionProbe::All().empty() && Mirrors(material);
  if (!measured && !mirrors) return 0;
  Vector3 place = renderer.WorldBounds().center();
  ReflectionProbe* probe = mirrors ? ReflectionProbe::For(place) : nullptr;
  if (!measured && !probe) return 0;
  std::array<int, 3> cell{};
  if (measured) {
    constexpr float Cell = 0.25f;
    // Rounds down, also below 0: 0.6 falls into cell 2 and -0.1 into cell -1. Cutting off the
    // fraction would make the cell around 0 twice as wide.
    for (int i = 0; i < 3; ++i) cell[static_cast<size_t>(i)] = static_cast<int>(std::floor(place[i] / Cell));
  }
  // People must not flicker as they walk from cell to cell: what bends gets its own.
  if (!measured || !renderer.follows()) {
    // Searches the latest 32 entries from the end, but not entry 0, which is the common light.
    size_t last = ambients_.size(), first = last > 32 ? last - 32 : 1;
    for (size_t i = last; i-- > first;) {
      if (ambients_[i].probe == probe && ambients_[i].cell == cell) return static_cast<uint16_t>(i);
    }
  }
  ambients_.push_back({(measured ? around.AmbientAt(place) : around.ambient) + otherSuns_, probe, cell, 0});
  return static_cast<uint16_t>(ambients_.size() - 1);
}

// ---- packing

bool DrawList::Together(const Item& a, const Item& b) const {
  // Compares what DrawBatch sets once for a whole batch. Material values and most overrides may
  // differ, as each instance brings its own.
  return a.look == b.look && a.arrays == b.arrays && a.part == b.part && a.level == b.level && a.pass == b.pass &&
         a.use == b.use && a.mirrored == b.mirrored && a.lights == b.lights && a.ambient == b.ambient && !a.alone &&
         !b.alone && a.cut == b.cut;
}

// Reserves bytes at the next multiple of the device's step and returns their offset: with a step
// of 256 and 300 bytes used, 512. The buffer may move as it grows, so pointers into it must be
// fetched anew after each call.
size_t DrawList::Block(size_t bytes) {
  size_t step = static_cast<size_t>(Device::Capabilities().blockStep), at = (used_ + step - 1) / step * step;
  if (buffer_.size() < at + bytes) buffer_.resize((at + bytes) * 2);
  std::fill(buffer_.begin() + static_cast<ptrdiff_t>(used_), buffer_.begin() + static_cast<ptrdiff_t>(at), std::byte{});
  used_ = at + bytes;
  return at;
}

// What was collected once serves all the eyes: only the camera's block is written for each.
// Without eyes, the sight given to Begin is used.
void DrawList::Pack(std::span<const Sight> eyes) {
  std::sort(keys_.begin(), keys_.end());
  used_ = 0;
  eyes_.clear();
  for (const Sight& eye : eyes) {
    sight_ = eye;
    PackCamera();
    eyes_.emplace_back(eye, camera_);
  }
  if (eyes.empty()) PackCamera();
  PackLights();
  // The largest block that is bound at once. It limits how many instances fit into a batch.
  size_t most = static_cast<size_t>(std::min(Device::Capabilities().uniformBytes, 65536));
  for (size_t at = 0; at < keys_.size();) {
    const Item& first = items_[keys_[at].item];
    if (!first.material) {
      batches_.push_back({keys_[at++].item, 0, 0});
      continue;
    }
    size_t values = first.material->values().size() * sizeof(float), stride = sizeof first.rows + values;
    // With 20 values an instance takes 48 + 80 = 128 bytes, so a block of 16384 bytes holds 128 of
    // them. A longer run goes on in the next batch.
    size_t end = at + 1, limit = std::min(keys_.size(), at + most / stride);
    while (end < limit && Together(first, items_[keys_[end].item])) ++end;
    size_t block = Block((end - at) * stride);
    std::byte* to = buffer_.data() + block;
    batches_.push_back({keys_[at].item, static_cast<int>(end - at), block});
    for (; at < end; ++at, to += stride) {
      const Item& item = items_[keys_[at].item];
      std::memcpy(to, item.rows, sizeof item.rows);
      if (values > 0) std::memcpy(to + sizeof item.rows, item.material->values().data(), values);
      // Written over the copy of the material's values, so things with different overrides can
      // still be drawn together.
      if (item.overrides)
        item.overrides->Apply(item.material->shader(), reinterpret_cast<float*>(to + sizeof item.rows));
    }
  }
  if (!bones_.empty()) {
    boneBlock_ = Block(bones_.size() * sizeof(float));
    std::memcpy(buffer_.data() + boneBlock_, bones_.data(), bones_.size() * sizeof(float));
  }
  filled_ = used_;
  Block(most);  // so that every block the shaders name lies within the buffer, whole
}

void DrawList::PackCamera() {
  const Environment& around = Environment::Now();
  const Environment::Tone& tone = around.tone;
  bool flat = sight_.projection(3, 3) != 0;
  Vector2 size = purpose_.picture;
  CameraValues values;
  values.toClip = sight_.toClip;
  values.toSun = purpose_.toSun;
  // The last number tells the shader whether there is perspective.
  values.eye = With(sight_.eye, flat ? 0 : 1);
  values.facing = With(sight_.forward);
  values.picture = {size.x, size.y, 1 / size.x, 1 / size.y};
  values.clock = {static_cast<float>(Clock::Time()), static_cast<float>(Clock::RealTime()), 0, 0};
  const Color& fog = around.fogColor;
  // A density of 0 stands for no fog.
  values.fog = {ToLinear(fog.r), ToLinear(fog.g), ToLinear(fog.b), around.fog && purpose_.fog ? around.fogDensity : 0};
  values.tone = {tone.exposure, tone.scale, tone.byChannel, tone.on && purpose_.tone ? 1.0f : 0.0f};
  values.curve = {tone.curve[0], tone.curve[1], tone.curve[2], tone.curve[3]};
  // The second number is the width of one point of the sun's depth texture, or 0 without one.
  values.curveEnd = {tone.curve[4], purpose_.sunDepth ? 1 / static_cast<float>(purpose_.sunDepth->width()) : 0, 0.02f,
                     0};
  camera_ = Block(sizeof values);
  std::memcpy(buffer_.data() + camera_, &values, sizeof values);
}

void DrawList::PackLights() {
  std::span<Light* const> all = Light::All();
  for (LightSet& set : lightSets_) {
    LightValues values{};
    if (set.sun >= 0) {
      const Light& sun = *all[static_cast<size_t>(set.sun)];
      bool shadow = purpose_.sunDepth && purpose_.sun == &sun;
      // A strength of 0 means no shadow, also for a sun that isn't the one whose depth was drawn.
      values.sunDirection = With(-sun.node().forward(), shadow ? sun.shadowStrength : 0);
      values.sunColor = With(sun.Linear());
    }
    // Set after the colour, which would otherwise overwrite it with 0.
    values.sunColor.w = static_cast<float>(set.count);
    for (int i = 0; i < set.count; ++i) {
      const Light& light = *all[static_cast<size_t>(set.lamps[i])];
      LampValues& lamp = values.lamps[i];
      bool spot = light.kind == Light::Kind::Spot;
      lamp.place = With(light.node().position(), 1 / std::max(light.range, 0.01f));
      // Cosines of half the angles. A spot of 60 degrees with a softness of 0.5 has its outer edge
      // at 30 degrees, 0.866, and its inner one at 15, 0.966. Below, the inner is kept a little
      // above the outer, so that the edge has a width even without softness.
      float outer = std::cos(light.angle * ToRadians / 2),
            inner = std::cos(light.angle * (1 - Clamp01(light.soft)) * ToRadians / 2);
      lamp.color =
          With(light.Linear() * (static_cast<float>(set.shares[i]) / 16), spot ? std::max(inner, outer + 0.001f) : 0);
      lamp.cone = With(light.node().forward(), outer);
    }
    set.block = Block(sizeof values);
    std::memcpy(buffer_.data() + set.block, &values, sizeof values);
  }
  for (AmbientSet& set : ambients_) {
    // The factors of each value, so that the shader only multiplies and adds.
    const auto& c = set.light.c;
    const float scale = 1 / Pi;
    // Spherical harmonics, weighted for light that falls on a surface from all around. c[6] counts
    // twice because its function contains 3z² - 1: the square takes 0.743125, and a third of that,
    // 0.247708, goes off the constant sum.
    Vector3 sums[9] = {c[0] * 0.886227f - c[6] * 0.247708f,
                       c[1] * 1.023328f,
                       c[2] * 1.023328f,
                       c[3] * 1.023328f,
                       c[4] * 0.858086f,
                       c[5] * 0.858086f,
                       c[6] * 0.743125f,
                       c[7] * 0.858086f,
                       c[8] * 0.429043f};
    Vector4 values[AmbientVectors]{};
    for (int i = 0; i < 9; ++i) values[i] = With(sums[i] * scale);
    // Without a probe the last three vectors stay 0. With one, the last number is its texture's
    // smallest mip level.
    if (set.probe) {
      Bounds box = set.probe->WorldBox();
      values[9] = With(set.probe->node().position(), set.probe->intensity);
      values[10] = With(box.min, set.probe->boxed ? 1 : 0);
      values[11] = With(box.max, static_cast<float>(set.probe->texture()->MipCount() - 1));
    }
    set.block = Block(sizeof values);
    std::memcpy(buffer_.data() + set.block, values, sizeof values);
  }
}

// ---- drawing

namespace {
// OpenGL demands that the offset be a multiple of the device's step, which offsets from Block are.
void BindBlock(Binding binding, uint32_t buffer, size_t at, size_t bytes) {
  glBindBufferRange(GL_UNIFORM_BUFFER, binding, buffer, static_cast<GLintptr>(at), static_cast<GLsizeiptr>(bytes));
}

// As long as it lives, each point covers as much of what is behind it, whatever its shader says of its alpha. The state
// that is set meanwhile blends by alpha.
struct AsGlass {
  // With seen at 0.3, the picture becomes 0.3 of the new colour and 0.7 of what was there. The
  // picture's own alpha stays as it was.
  explicit AsGlass(float seen) {
    glBlendColor(0, 0, 0, seen);
    glBlendFuncSeparate(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA, GL_ZERO, GL_ONE);
  }
  ~AsGlass() { glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA); }
};
}  // namespace

// Eye 0 has to come first, as only it uploads the buffer. The other eyes draw from the same bytes
// with another camera block.
void DrawList::Send(int eye) {
  if (!eyes_.empty()) std::tie(sight_, camera_) = eyes_[static_cast<size_t>(eye)];
  if (!deviceBuffer_) glGenBuffers(1, &deviceBuffer_);
  glBindBuffer(GL_UNIFORM_BUFFER, deviceBuffer_);
  if (eye == 0) {
    // Asks for new storage before filling it, so the driver needn't wait for earlier draws that
    // still read the old one.
    glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(buffer_.size()), nullptr, GL_STREAM_DRAW);
    glBufferSubData(GL_UNIFORM_BUFFER, 0, static_cast<GLsizeiptr>(used_), buffer_.data());
  }
  BindBlock(CameraBlock, deviceBuffer_, camera_, sizeof(CameraValues));
  if (purpose_.sunDepth) Device::Bind(Shader::SunDepthUnit, purpose_.sunDepth);
  // Forgets which lights and soft light are bound, so that the first batch binds its own.
  sent_ = {};
  for (const Batch& batch : batches_) {
    const Item& item = items_[batch.item];
    if (item.material) {
      DrawBatch(batch);
      continue;
    }
    // It may bind and set what it likes, so the camera block, the mirroring and the memory of what
    // was sent are set up anew after it.
    item.whole->Draw(sight_);
    Device::SetMirrored(false);
    BindBlock(CameraBlock, deviceBuffer_, camera_, sizeof(CameraValues));
    sent_ = {};
  }
  Device::SetMirrored(false);
}

// Reads the packed bytes instead of the scene, so it judges by just what the shaders would get.
// Nothing is drawn.
void DrawList::Note(PictureRecord& record, uint64_t also) const {
  CameraValues camera;
  std::memcpy(&camera, buffer_.data() + camera_, sizeof camera);
  camera.clock = {};  // those who use it say so themselves
  record.Begin(Hash::Mix(also, camera), sight_, Device::Viewport());
  // Has to advance once for each item, those that draw themselves included, or instances would be
  // matched with the wrong values.
  size_t at = 0;  // among the keys: batches follow their order
  for (const Batch& batch : batches_) {
    const Item& first = items_[batch.item];
    if (!first.material) {
      ++at;
      record.Add({.id = reinterpret_cast<uintptr_t>(first.whole),
                  .look = first.whole->Signature(sight_),
                  .bounds = first.whole->Reach()},
                 {});
      continue;
    }
    const size_t stride = sizeof first.rows + first.material->values().size() * sizeof(float);
    for (size_t i = 0; i < static_cast<size_t>(batch.instances); ++i, ++at)
      Note(record, items_[keys_[at].item],
           std::span(buffer_).subspan(batch.values + i * stride + sizeof first.rows, stride - sizeof first.rows));
  }
  record.End();
}

Mesh::Part DrawList::TrianglesOf(const Item& item) const {
  if (const Mesh::Part& cut = cuts_[item.cut].triangles; cut.count > 0) return cut;
  return item.mesh ? item.mesh->PartOf(item.part, item.level) : Mesh::Part{0, item.stream->count()};
}

Bounds DrawList::BoundsOf(const Item& item) {
  // An item without a renderer came from AddMesh, so it has a mesh whose bounds can be moved to
  // its place.
  if (item.renderer) return item.renderer->WorldBounds();
  Matrix4 world;
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) world(row, column) = item.rows[row * 4 + column];
  }
  return item.mesh->bounds.Transformed(world);
}

void DrawList::Note(PictureRecord& record, const Item& item, std::span<const std::byte> values) const {
  const Mesh::Part part = TrianglesOf(item);
  const bool bends = item.bones >= 0;
  // What changes the picture without being among the values. The order matters, as the id below
  // takes the pass from drawn[4]. The cast requires that only a SkinnedRenderer follows.
  const uint64_t drawn[] = {
      item.look,
      item.arrays,
      static_cast<uint64_t>(part.first),
      static_cast<uint64_t>(part.count),
      static_cast<uint64_t>(item.pass),
      item.use,
      item.mirrored,
      cuts_[item.cut].kind,
      std::bit_cast<uint32_t>(cuts_[item.cut].seen),
      item.renderer && item.renderer->follows() ? static_cast<const SkinnedRenderer*>(item.renderer)->revision() : 0};
  uint64_t look = Hash::Mix(Hash::Mix(0, drawn), values.data(), values.size());
  // Hashes the light's bytes and not its index, since the same lights may get another index in the
  // next frame.
  look = Hash::Mix(look, buffer_.data() + lightSets_[item.lights].block, sizeof(LightValues));
  const AmbientSet& ambient = ambients_[item.ambient];
  look = Hash::Mix(look, ambient.probe);
  // The light around people changes with every breath, but not so that one sees it before they move.
  if (!bends) look = Hash::Mix(look, buffer_.data() + ambient.block, sizeof(Vector4) * AmbientVectors);
  if (item.overrides && item.overrides->HasTextures()) {
    for (const Shader::Property& property : item.material->shader().properties()) {
      if (property.kind == Shader::Kind::Texture) look = Hash::Mix(look, item.overrides->TextureOf(property.id));
    }
  }
  // A shader that uses time looks different in each frame, so the frame's number goes in.
  if (item.material->shader().usesTime()) look = Hash::Mix(look, Clock::Frame());
  const void* const which[] = {item.renderer, item.mesh, item.material};
  // The id tells which thing it is, the look how it appears. Where it stands is in neither, but
  // goes to the record as rows or pose.
  PictureRecord::Thing thing{.id = Hash::Mix(Hash::Mix(0, which), drawn[4] << 32 | static_cast<uint64_t>(item.part)),
                             .look = look,
                             .mesh = item.mesh};
  thing.bounds = BoundsOf(item);
  if (!bends) return record.Add(thing, item.rows);
  // item.bones is the start of a pose, so this finds exactly the one that AddBones stored, with
  // its length.
  const auto pose = std::ranges::lower_bound(poses_, item.bones, {}, &std::pair<int, size_t>::first);
  record.Add(thing, std::span(bones_).subspan(static_cast<size_t>(pose->first), pose->second));
}

void DrawList::DrawBatch(const Batch& batch) {
  const Item& item = items_[batch.item];
  const Material& material = *item.material;
  const Material::Look& look = material.look();
  uint32_t textures = look.textureBits;
  const Shader& shader = material.shader();
  for (const Shader::Property& property : shader.properties()) {
    if (property.kind != Shader::Kind::Texture) continue;
    const Texture* texture = look.textures[static_cast<size_t>(property.place)].Get();
    // Only items that are alone can have textures of their own, so looking at the batch's first
    // item is enough.
    if (item.alone && item.overrides) {
      if (const Texture* above = item.overrides->TextureOf(property.id)) {
        texture = above;
        // The program is chosen by which textures are there, so one that only the overrides bring
        // has to be counted too.
        textures |= 1u << property.place;
      }
    }
    Device::Bind(property.place, texture && !texture->Ended() ? texture : property.picture);
  }
  const uint32_t quick = Quality::Now().plainLight && !purpose_.shadow ? Shader::Quick : 0;
  const Cut& cut = cuts_[item.cut];
  const bool colors = cut.kind == Cut::GlassColors;
  const GpuProgram& program = material.Program(item.pass, textures, item.use | quick);
  Device::Use(program);
  DrawState state = look.states[static_cast<size_t>(item.pass)];
  if (purpose_.shadow) state.faces = Faces::Both;
  // Depth of glass writes no colours, and its colours write no depth. Both replace the material's
  // own blending.
  if (cut.kind != Cut::Solid) {
    state.source = colors ? Factor::SourceAlpha : Factor::One;
    state.target = colors ? Factor::OneMinusSourceAlpha : Factor::Zero;
    state.writeDepth = !colors;
    if (!colors) state.colors = 0;
  }
  Device::SetState(state);
  // Must begin after SetState, which sets the blending it changes, and lasts until the function
  // returns, so the draw falls within it.
  std::optional<AsGlass> asGlass;
  if (colors) asGlass.emplace(cut.seen);
  // A mirrored thing in a mirrored view is the right way round again.
  Device::SetMirrored(item.mirrored != sight_.mirrored);
  Device::BindArrays(item.arrays);
  size_t most = static_cast<size_t>(std::min(Device::Capabilities().uniformBytes, 65536));
  // Binds a full block from the batch's start, however few instances it has. The room that Pack
  // leaves at the end makes this possible for the last one too.
  BindBlock(InstancesBlock, deviceBuffer_, batch.values, most);
  if (sent_.lights != item.lights) {
    BindBlock(LightsBlock, deviceBuffer_, lightSets_[item.lights].block, sizeof(LightValues));
    sent_.lights = item.lights;
  }
  if (sent_.ambient != item.ambient) {
    BindBlock(AmbientBlock, deviceBuffer_, ambients_[item.ambient].block, sizeof(Vector4) * AmbientVectors);
    if (const ReflectionProbe* probe = ambients_[item.ambient].probe)
      Device::Bind(Shader::ReflectionUnit, probe->texture());
    sent_.ambient = item.ambient;
  }
  // boneBlock_ counts in bytes and item.bones in floats, hence the factor.
  if (item.bones >= 0)
    BindBlock(BonesBlock, deviceBuffer_, boneBlock_ + static_cast<size_t>(item.bones) * sizeof(float), most);
  if (item.stream) return Device::Draw(0, item.stream->count(), true, batch.instances);
  const Mesh::Part part = TrianglesOf(item);
  Device::Draw(part.first, part.count, item.mesh->wideIndices(), batch.instances);
}

// Readies all but the geometry for drawing with one material outside a list. It binds no lights,
// soft light or bones. The viewport must be set before, as the picture's size is taken from it.
void DrawList::Prepare(const Material& material, int pass, const Matrix4& toClip, const Texture* picture) {
  static uint32_t buffer = 0;
  static std::vector<std::byte> bytes;
  size_t most = static_cast<size_t>(std::min(Device::Capabilities().uniformBytes, 65536)),
         step = static_cast<size_t>(Device::Capabilities().blockStep);
  size_t first = (sizeof(CameraValues) + step - 1) / step * step;
  // The instance block is bound at full size, so all of it has to exist, though only one instance
  // is filled in.
  bytes.assign(first + most, std::byte{});
  CameraValues camera{};
  camera.toClip = toClip;
  PixelRect area = Device::Viewport();
  auto width = static_cast<float>(area.width), height = static_cast<float>(area.height);
  camera.picture = {width, height, 1 / width, 1 / height};
  camera.clock = {static_cast<float>(Clock::Time()), static_cast<float>(Clock::RealTime()), 0, 0};
  std::memcpy(bytes.data(), &camera, sizeof camera);
  // The one instance stays where its mesh puts it: these are the first three rows of the identity.
  // The material's values follow at once, as in Pack.
  const float rows[12] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};
  std::memcpy(bytes.data() + first, rows, sizeof rows);
  std::memcpy(bytes.data() + first + sizeof rows, material.values().data(), material.values().size_bytes());
  if (!buffer) glGenBuffers(1, &buffer);
  glBindBuffer(GL_UNIFORM_BUFFER, buffer);
  glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(bytes.size()), bytes.data(), GL_STREAM_DRAW);
  BindBlock(CameraBlock, buffer, 0, sizeof camera);
  BindBlock(InstancesBlock, buffer, first, most);

  const Material::Look& look = material.look();
  uint32_t textures = look.textureBits;
  for (const Shader::Property& property : material.shader().properties()) {
    if (property.kind != Shader::Kind::Texture) continue;
    const Texture* texture = look.textures[static_cast<size_t>(property.place)].Get();
    // The given picture takes the place of the material's main texture and counts as present when
    // the program is chosen.
    if (property.main && picture) {
      texture = picture;
      textures |= 1u << property.place;
    }
    Device::Bind(property.place, texture && !texture->Ended() ? texture : property.picture);
  }
  Device::Use(material.Program(pass, textures, 0));
  Device::SetState(look.states[static_cast<size_t>(pass)]);
}
