#pragma once
#include <unordered_map>

#include "engine/device/VertexStream.h"
#include "engine/interface/graphics/Graphic.h"
#include "engine/render/DrawList.h"

// Draws one canvas. Keeps the corners of all its graphics in order, and the pieces in which the device gets them. Only
// changed graphics are painted again; moving the canvas as a whole changes nothing.
class CanvasPicture final : public Object, public Whole {
 public:
  explicit CanvasPicture(Canvas& canvas) : canvas_(&canvas) {}
  static CanvasPicture& Of(Canvas& canvas);

  // Into the active target, given where the world is in it and how many pixels a unit of the world takes there.
  void Draw(const Matrix4& worldToClip, float pixelsPerWorldUnit);
  void Update(float pixelsPerWorldUnit);   // the part of it that needs no device
  void Draw(const Sight& sight) override;  // before its camera, or in the world
  uint64_t Signature(const Sight& sight) override;
  uint64_t Signature() const;  // of what was last updated
  Bounds Reach() const override;
  void Add(Graphic& graphic) { dirty_.push_back(&graphic); }
  size_t Draws() const { return batches_.size(); }
  bool hasFrontOnly = false;  // in the world, it isn't seen from behind, rather than the wrong way round

 private:
  static constexpr size_t MostMasks = 4;
  enum class Effort : uint8_t { Light, Pictures, Full };  // how much of the program it takes
  struct Entry {
    Graphic* graphic;
    CanvasPicture* nested;
    uint32_t first, room;  // its corners
    int shade;
    const Texture* texture;
    const Material* own;  // with a shader of its own
    Compare depth;        // against the world
    bool masked;
    Effort effort;
    bool TogetherWith(const Entry& other) const {
      return effort == other.effort && own == other.own && !own && depth == other.depth && masked == other.masked &&
             (!masked || shade == other.shade);
    }
  };
  // The sum of the groups, clips and masks above a graphic.
  struct Shade {
    int outer;
    const Node* node;
    float alpha = 1;
    Rect clip;
    int masks[MostMasks] = {-1, -1, -1, -1};
    bool below = true;  // false: of the graphic on the node itself, which is faded with it but not cut by it
    bool operator==(const Shade&) const = default;
  };
  struct Mask {
    Vector4 across, up;          // rows from pixels of the canvas to pixels from its middle
    Vector4 shape;               // half its size, its radius, its softness
    Rect core;                   // pixels that it leaves as they are
    Graphic* graphic = nullptr;  // whose picture it goes by
    Rect part;
    bool operator==(const Mask&) const = default;
  };
  struct Batch {
    uint32_t first, count;
    size_t entry;  // that has its texture, masks and material
    bool pictures;
    CanvasPicture* nested;
  };

  bool Place(float pixelsPerWorldUnit);
  float SharpestLately(float wanted);
  void Measure();
  void Send(const Matrix4& pixelsToClip);
  float PixelsPerUnit(const Sight& sight) const;  // of the world
  void Collect();
  static bool Raised(const Node& node);
  int ShadeOf(const Node* node);
  int ShadeOf(const Graphic& graphic);
  void RefreshShades(bool check);
  void Refresh(Shade& shade);
  int AddMask(Rect area, const Node& node, float radius, float softness, Graphic* graphic, Rect part);
  void Paint(Entry& entry);      // if anything about it is new
  void Paint(Graphic& graphic);  // if it is in the picture
  void PaintAnew(Graphic& graphic, const Matrix4& place, bool sameShape, Rect clip, float alpha);
  bool Masked(const Entry& entry) const;
  void Pack();
  void MakeBatches();
  void UseMasks(const Entry& entry);

  Canvas* canvas_;
  uint32_t tree_ = 0, shadesSeen_ = 0, letters_ = 0;
  Matrix4 toPixels_, toWorld_;            // between the world and the pixels of this canvas
  float density_ = 0, wanted_ = 0;        // pixels in a unit
  float sharpest_ = 0, sharpBefore_ = 0;  // wanted in the world, lately and just before that
  int64_t lately_ = 0;
  int64_t wantedSince_ = 0, drawnAt_ = -100;
  bool follows_ = false;  // on the picture of the last frame
  std::vector<Entry> entries_;
  std::vector<Shade> shades_;
  std::vector<Mask> masks_;
  std::unordered_map<const Node*, int> known_;  // shades by node, while collecting
  std::vector<Graphic*> dirty_, settling_;
  std::vector<Corner> corners_;
  std::vector<Batch> batches_;
  size_t changedFrom_ = 0, changedTo_ = 0;
  bool packed_ = false;
  uint32_t changes_ = 0;  // of corners, masks or the order of drawing
  Rect reach_;            // in pixels, around all of it
  uint32_t reachOf_ = 0;  // the change for which it was measured
  std::optional<VertexStream> stream_;
};

// Draws the canvases over the screen, in their order, into the active target.
void DrawOverlays();
void UpdateOverlays();  // without drawing
// Canvases join the picture of each frame: over the screen, before their cameras and in the world.
void HookUpCanvases();
