#pragma once
#include <memory>

#include "base/Event.h"
#include "engine/render/Environment.h"
#include "engine/render/Glass.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "engine/render/Sight.h"

class PictureRecord;
class ReflectionProbe;
class VertexStream;

// The base of things that draw themselves in their turn among the transparent ones: a canvas in the world.
class Whole {
 public:
  virtual void Draw(const Sight& sight) = 0;
  // The same as before if it would draw the same picture, as long as Device::Changes() stands still.
  virtual uint64_t Signature(const Sight& sight) = 0;
  virtual Bounds Reach() const = 0;  // in the world, of what the signature was asked for

 protected:
  ~Whole() = default;
};

// Draws all that one camera, or the sun, sees: collected, sorted by queue and then by depth, and drawn together where
// only the values of materials differ. Its memory serves the next picture.
class DrawList {
 public:
  struct Purpose {
    bool shadow = false;  // depth alone
    bool lights = true;   // or things show their own colours
    bool fog = true, tone = true;
    bool linear = false;  // light as it is, not as displays show it
    bool reflections = true;
    bool bending = true;  // also what follows bones
    // A picture may come about over several frames: some of what is solid in each, all else in the last.
    int part = 0, parts = 1;
    const Texture* sunDepth = nullptr;
    Matrix4 toSun;               // from the world into the shadow map
    const Light* sun = nullptr;  // whose map that is
    Vector2 picture{1, 1};       // its size in pixels
  };

  // Lists taken in turn, so that a camera can draw while another one collects.
  static DrawList& Take();
  void Give() { taken_ = false; }

  void Begin(const Sight& sight, const Purpose& purpose);
  void Collect();  // all renderers in sight, and what was asked for this frame
  void Add(const Renderer& renderer, const Mesh& mesh, const Material& material, int part, uint32_t arrays = 0,
           int bones = -1);
  int AddBones(std::span<const Matrix4> pose);  // for Add; below 0 where there are none
  // What renderers add from now on wears it; none: their own. `fades`: not where the camera sees through it.
  void Paint(const Material* paint, bool fades = false) {
    paint_ = paint;
    paintFades_ = fades;
  }
  void AddSky(const Own<Material>& sky);
  void AddWhole(Whole& whole, Vector3 center, int queue, int order = 0);
  static Event<DrawList&>& collecting();  // whoever draws as a whole adds itself here, for each camera
  void AddMesh(const Mesh& mesh, const Material& material, int part, const Matrix4& world, int layer,
               const Overrides* values, int order = 0);
  // Corners that only the material's shader understands. They are never painted, and throw no shadow.
  void AddStream(const Renderer& renderer, const VertexStream& stream, const Material& material, const Matrix4& world,
                 const Overrides* values);
  // Sorts it, and lays out all the device needs: to be seen from where it was collected, or from each of several eyes.
  void Pack(std::span<const Sight> eyes = {});
  void Send(int eye = 0);  // draws; the first one first
  // Notes what it draws: as long as Device::Changes() stands still, the same things make the same picture. `also`:
  // what else the whole picture depends on.
  void Note(PictureRecord& record, uint64_t also) const;

  // For those who draw corners of their own, given as they are in the picture, with any material: sets all but the
  // arrays. `picture` takes the place of the material's main one.
  static void Prepare(const Material& material, int pass, const Matrix4& toClip, const Texture* picture);

  const Sight& sight() const { return sight_; }
  const Purpose& purpose() const { return purpose_; }
  size_t size() const { return items_.size(); }
  int draws() const { return static_cast<int>(batches_.size()); }

 private:
  static constexpr int MostLamps = 8;
  struct Item {
    const Renderer* renderer;
    Whole* whole;
    const Mesh* mesh;
    const VertexStream* stream;  // in place of a mesh
    const Material* material;
    const Overrides* overrides;
    uint64_t look;
    uint32_t arrays;
    int16_t part, pass;
    uint8_t level;
    uint16_t lights, ambient;  // which block of each
    uint16_t use;
    bool mirrored, alone;
    uint16_t cut = 0;  // which one of them; 0: it is drawn whole and solid
    int bones;         // where they begin among the packed ones; below 0: none
    float rows[12];
  };
  struct Cut {
    Mesh::Part triangles;  // of the mesh; none: all
    // Of a body of glass, first only the depth is drawn, then the colours of what is left in sight.
    enum Kind : uint8_t { Solid, GlassDepth, GlassColors } kind = Solid;
    float seen = 1;
  };
  struct Key {
    uint64_t order;
    uint32_t item;
    bool operator<(const Key& o) const { return order != o.order ? order < o.order : item < o.item; }
  };
  struct Batch {
    uint32_t item;
    int instances;
    size_t values;
  };

  bool IsNow(const Renderer* renderer, int queue) const;  // in this part of the picture
  void AddItem(Item& item, Vector3 center, int queue, int order);
  void AddWithGlass(Item& item, const Renderer& renderer);
  void AddGlass(Item item, const Glass& glass, Mesh::Part triangles, int order);
  uint16_t Keep(const Cut& cut);
  int LevelOf(const Renderer& renderer, const Mesh& mesh) const;
  uint16_t LightsFor(int layer);
  uint16_t LightsNear(int layer, const Bounds& thing);  // where there are more lamps than one thing can have
  void AddOtherSuns();
  uint8_t LightUse(uint16_t lights, bool shaded) const;
  uint16_t AmbientFor(const Renderer& renderer, const Material& material);
  bool Together(const Item& a, const Item& b) const;
  size_t Block(size_t bytes);  // room in the buffer, where the device wants blocks to begin
  void PackCamera();
  void PackLights();
  static Bounds BoundsOf(const Item& item);  // in the world
  Mesh::Part TrianglesOf(const Item& item) const;
  void DrawBatch(const Batch& batch);
  void Note(PictureRecord& record, const Item& item, std::span<const std::byte> values) const;

  Sight sight_;
  Purpose purpose_;
  const Material* paint_ = nullptr;
  bool paintFades_ = false;
  const Camera* throughGlass_ = nullptr;  // the camera, if there is anything that it sees through
  std::vector<Item> items_;
  std::vector<Cut> cuts_;
  std::vector<Key> keys_;
  std::vector<Batch> batches_;
  std::vector<std::byte> buffer_;
  size_t used_ = 0, filled_ = 0, camera_ = 0, boneBlock_ = 0;
  std::vector<std::pair<Sight, size_t>> eyes_;  // with the block of each
  struct {
    int lights = -1, ambient = -1;
  } sent_;
  std::vector<float> bones_;
  std::vector<std::pair<int, size_t>> poses_;  // where each begins among them, and how many numbers it has
  struct LightSet {
    int sun = -1, lamps[MostLamps], count = 0;  // among Light::All
    uint8_t shares[MostLamps] = {};             // of sixteen: one that is about to give way to another fades
    size_t block = 0;
    bool operator==(const LightSet&) const = default;
  };
  std::vector<LightSet> lightSets_;
  int lightsOfLayer_[32];
  uint32_t crowded_ = 0;  // layers with more lamps than that
  // There are some, on or off: surfaces are ready for them, and to switch one on holds up nothing. Not with plain
  // light.
  bool lamps_ = false;
  Harmonics otherSuns_;  // the first throws the shadows, the others are soft light
  struct AmbientSet {
    Harmonics light;
    ReflectionProbe* probe;
    std::array<int, 3> cell;  // things at rest nearby share what they get
    size_t block;
  };
  std::vector<AmbientSet> ambients_;
  uint32_t deviceBuffer_ = 0;
  bool taken_ = false;
};

// Draws a mesh in this frame without a node, in the sight of one camera or of all.
void DrawOnce(const Own<Mesh>& mesh, const Own<Material>& material, const Matrix4& world, int layer = 0,
              Camera* camera = nullptr, int part = 0, const Overrides& values = {});
