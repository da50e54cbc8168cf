/*
 * Brings the corners that graphics have painted to the screen. Pack lays them into one array,
 * MakeBatches joins neighbours that one draw call can serve, and Send uploads the changed range
 * and draws the batches in order, going down into nested canvases where they stand. The Draw
 * methods call Update before Send. Signatures sum up what affects the picture, and HookUpCanvases
 * ties all of this to the frame: overlays are drawn directly, canvases in the world or before a
 * camera go into the draw list.
 */
#include "base/data/Hash.h"
#include "engine/device/Device.h"
#include "engine/device/GpuProgram.h"
#include "engine/device/RenderTarget.h"
#include "engine/interface/graphics/BothSides.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/GlyphAtlas.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"
#include "engine/render/Glass.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace {

// The program of all canvases, whole or with only a part of its work, and the places of what it is given.
struct CanvasProgram {
  // Has to stay the first member, as the others are looked up in it while they are initialised.
  GpuProgram program;
  int toClip = program.Find("toClip"), letters = program.Find("letters"),
      coloredLetters = program.Find("coloredLetters"), picture = program.Find("picture"),
      maskPicture = program.Find("maskPicture"), multiplied = program.Find("multiplied"), masks = program.Find("masks"),
      maskRows = program.Find("maskRows"), maskShapes = program.Find("maskShapes"), maskPart = program.Find("maskPart");

  static const CanvasProgram& Get(size_t effort) {
    // The order has to match the values of Effort, which serve as the index.
    static const auto* all = new CanvasProgram[3]{
        {GpuProgram("canvas", {"LIGHT"})}, {GpuProgram("canvas", {"PICTURES"})}, {GpuProgram("canvas")}};
    return all[effort];  // as long as the device lives
  }
};

// Two triangles for each four corners.
std::span<const uint32_t> QuadIndices(size_t corners) {
  // One list serves all canvases and only grows. The second quad adds 4, 5, 6, 4, 6, 7. A returned
  // span holds until a call with more corners makes the list move.
  static std::vector<uint32_t> indices;
  for (auto corner = static_cast<uint32_t>(indices.size() / 6 * 4); corner < corners; corner += 4) {
    for (uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(corner + i);
  }
  return std::span<const uint32_t>(indices).first(corners / 4 * 6);
}

// Asks the root, so nested canvases follow the setting of the outermost one.
const OverWorld* OverOf(const Canvas& canvas) {
  const auto* over = canvas.Root().node().Get<OverWorld>();
  return over && over->enabled() ? over : nullptr;
}

}  // namespace

void CanvasPicture::Pack() {
  corners_.clear();
  for (Entry& entry : entries_) {
    entry.first = static_cast<uint32_t>(corners_.size());
    entry.room = 0;
    if (!entry.graphic) continue;
    const std::vector<Corner>& own = entry.graphic->painted_->corners;
    // Texts get some room to change in their place.
    size_t room = own.size() <= 8 ? own.size() : (own.size() + 31) / 32 * 32;
    corners_.insert(corners_.end(), own.begin(), own.end());
    // The spare corners are all zero, so their triangles have no area and draw nothing. Twelve
    // corners get room for 32, forty for 64.
    corners_.resize(entry.first + room);
    entry.room = static_cast<uint32_t>(room);
  }
  packed_ = true;
  ++changes_;
  // Every place may have moved, so the next Send has to upload everything.
  changedFrom_ = 0;
  changedTo_ = corners_.size();
  MakeBatches();
}

void CanvasPicture::MakeBatches() {
  batches_.clear();
  for (size_t i = 0; i < entries_.size(); ++i) {
    const Entry& entry = entries_[i];
    // A nested canvas gets a batch of its own, which also keeps what comes after it from joining
    // what came before; otherwise the order of painting would change.
    if (entry.nested) {
      batches_.push_back({0, 0, i, false, entry.nested});
      continue;
    }
    if (!entry.room) continue;
    if (!batches_.empty() && !batches_.back().nested) {
      Batch& last = batches_.back();
      const Entry& before = entries_[last.entry];
      // Entries without a texture fit in with any. Text, picture A, text, picture B become two
      // batches if the rest agrees: the first three, then B.
      if (entry.TogetherWith(before) && (!entry.texture || !last.pictures || entry.texture == before.texture)) {
        // Send reads the texture from the entry that stands for the batch, so the first one with a
        // texture takes over that part.
        if (entry.texture && !last.pictures) {
          last.pictures = true;
          last.entry = i;
        }
        // Reaches to the end of this entry's room. Skipped entries have no room, so nothing
        // foreign lies between.
        last.count = entry.first + entry.room - last.first;
        continue;
      }
    }
    batches_.push_back({entry.first, entry.room, i, entry.texture != nullptr, nullptr});
  }
}

void CanvasPicture::UseMasks(const Entry& entry) {
  const CanvasProgram& canvas = CanvasProgram::Get(static_cast<size_t>(Effort::Full));
  // Each mask takes two rows, which turn a place into one measured from the mask's middle, and one
  // shape.
  Vector4 rows[MostMasks * 2], shapes[MostMasks], part{0, 0, 0, 0};
  size_t count = 0;
  const Texture* maskPicture = nullptr;
  if (entry.masked) {
    const Shade& shade = shades_[static_cast<size_t>(entry.shade)];
    auto add = [&](const Mask& mask) {
      // Masks beyond the limit are left out.
      if (count == MostMasks) return;
      rows[count * 2] = mask.across;
      rows[count * 2 + 1] = mask.up;
      shapes[count++] = mask.shape;
      const Texture* picture = mask.graphic ? mask.graphic->Outline().picture : nullptr;
      part = picture ? Vector4{mask.part.x, mask.part.y, mask.part.width, mask.part.height} : Vector4{0, 0, 0, 0};
      if (picture) maskPicture = picture;
    };
    // Brush cuts only upright quads itself. For others the clip becomes one more mask, moved to
    // its middle and given by half its size; a practically endless clip needs none.
    if (!entry.graphic->painted_->upright && shade.clip.width < 1e7f) {
      Vector2 middle = shade.clip.center();
      add({{1, 0, -middle.x, 0},
           {0, 1, -middle.y, 0},
           {shade.clip.width / 2, shade.clip.height / 2, 0, 0},
           {},
           nullptr,
           {}});
    }
    // A negative number marks an unused place.
    for (int mask : shade.masks) {
      if (mask >= 0) add(masks_[static_cast<size_t>(mask)]);
    }
  }
  // Also without one: drivers compile a program anew for other kinds of textures, even if it doesn't read them.
  Device::Bind(2, maskPicture);
  // Set at zero as well, or the program would go on with the count of an earlier batch.
  canvas.program.Set(canvas.masks, static_cast<int>(count));
  if (!count) return;
  canvas.program.Set(canvas.maskRows, std::span<const Vector4>(rows, count * 2));
  canvas.program.Set(canvas.maskShapes, std::span<const Vector4>(shapes, count));
  canvas.program.Set(canvas.maskPart, part);
}

// A canvas that moves on another one, or over the screen, rests on whole pixels as well.
static Matrix4 OnWholePixels(Matrix4 place) {
  // Only at natural size and unturned: then 10.4 can become 10 without any change of form.
  // Elements 12 and 13 hold the shift.
  if (std::abs(place.m[0] - 1) < 1e-3f && std::abs(place.m[5] - 1) < 1e-3f && std::abs(place.m[1]) < 1e-4f) {
    place.m[12] = std::round(place.m[12]);
    place.m[13] = std::round(place.m[13]);
  }
  return place;
}

void CanvasPicture::Send(const Matrix4& pixelsToClip) {
  // The layout has to follow Corner: each field gives its input, the number of values, their type
  // and where they start. Input 5 takes kind, above, below and the unused byte together.
  if (!stream_) {
    stream_.emplace(VertexStream({{0, 3},
                                  {4, 2, VertexField::Float, offsetof(Corner, u)},
                                  {3, 4, VertexField::Share, offsetof(Corner, color)},
                                  {5, 4, VertexField::Byte, offsetof(Corner, kind)},
                                  {8, 4, VertexField::Float, offsetof(Corner, shape)}},
                                 sizeof(Corner)));
  }
  if (changedFrom_ < changedTo_) {
    // Another number of corners needs other indices, so all is filled anew, as it is when more
    // than half has changed. Otherwise just the changed range is sent.
    if (stream_->count() != static_cast<int>(corners_.size() / 4 * 6) ||
        changedTo_ - changedFrom_ > corners_.size() / 2) {
      stream_->Fill<Corner>(corners_, QuadIndices(corners_.size()));
    } else {
      stream_->Change(changedFrom_ * sizeof(Corner), &corners_[changedFrom_],
                      (changedTo_ - changedFrom_) * sizeof(Corner));
    }
    changedFrom_ = changedTo_ = 0;
  }

  const Canvas& root = canvas_->Root();
  const bool inWorld = root.kind() != Canvas::Kind::Overlay;
  const OverWorld* over = inWorld ? OverOf(root) : nullptr;
  // An OverWorld with no distance lets nothing in the world hide the canvas; one with a distance
  // is handled in Draw by changing the depth.
  const bool nothingHides = over && over->within == 0;
  bool ready[3] = {};  // the programs know where this canvas lies
  for (const Batch& batch : batches_) {
    if (batch.nested) {
      if (!batch.nested->canvas_->ActiveAndEnabled()) continue;
      batch.nested->Send(pixelsToClip * OnWholePixels(toPixels_ * batch.nested->toWorld_));
      // The nested canvas may have given the same programs its own place, so they have to be told
      // again.
      std::fill(std::begin(ready), std::end(ready), false);
      continue;
    }
    const Entry& entry = entries_[batch.entry];
    const Texture* texture = batch.pictures ? entry.texture : nullptr;
    int first = static_cast<int>(batch.first / 4 * 6), count = static_cast<int>(batch.count / 4 * 6);
    // A material that has ended is passed over, and the entry is drawn with the common program
    // instead.
    if (entry.own && !entry.own->Ended()) {
      for (size_t pass = 0; pass < entry.own->shader().passes().size(); ++pass) {
        if (!entry.own->HasPass(static_cast<int>(pass))) continue;
        DrawList::Prepare(*entry.own, static_cast<int>(pass), pixelsToClip,
                          texture != &Texture::White() ? texture : nullptr);
        stream_->Draw(first, count);
      }
      // The material's passes may have bound other textures where the letters were.
      std::fill(std::begin(ready), std::end(ready), false);
      continue;
    }
    const auto effort = static_cast<size_t>(entry.effort);
    const CanvasProgram& canvas = CanvasProgram::Get(effort);
    Device::Use(canvas.program);
    // The first batch of each program sets what is the same for the whole canvas; later ones skip
    // it.
    if (!std::exchange(ready[effort], true)) {
      canvas.program.Set(canvas.toClip, pixelsToClip);
      canvas.program.Set(canvas.letters, 0);
      canvas.program.Set(canvas.picture, 1);
      canvas.program.Set(canvas.maskPicture, 2);
      canvas.program.Set(canvas.coloredLetters, 3);
      Device::Bind(0, &GlyphAtlas::Letters());
      Device::Bind(3, &GlyphAtlas::ColoredLetters());
    }
    DrawState state = DrawState::Flat(true);
    if (inWorld) state.depth = nothingHides ? Compare::Always : entry.depth;
    Device::SetState(state);
    Device::Bind(1, texture);
    // The colours of a target come out multiplied by its alpha.
    canvas.program.Set(canvas.multiplied, dynamic_cast<const RenderTarget*>(texture) ? 1.0f : 0.0f);
    if (entry.effort == Effort::Full) UseMasks(entry);
    stream_->Draw(first, count);
  }
}

void CanvasPicture::Draw(const Matrix4& worldToClip, float pixelsPerWorldUnit) {
  Update(pixelsPerWorldUnit);
  // Only an overlay is rounded, since its units are pixels; in the world, rounding would make the
  // canvas jump.
  Send(worldToClip * (canvas_->Root().kind() == Canvas::Kind::Overlay ? OnWholePixels(toWorld_) : toWorld_));
}

// What stands close before a canvas may not hide it: then all of it has the depth of a place so much nearer to the eye,
// but never right before that.
static Matrix4 Nearer(const Sight& sight, Vector3 canvas, float metres) {
  constexpr float Nearest = 0.5f;  // of its way
  Matrix4 toClip = sight.toClip;
  // At 3 metres away and 2 nearer, the result is 1.5 rather than 1, because at least half the way
  // is kept.
  const float away = Dot(canvas - sight.eye, sight.forward), nearer = std::max(away - metres, away * Nearest);
  const bool isFlat = sight.projection(3, 3) != 0;
  // A flat projection doesn't divide by distance, and a canvas behind the eye has no nearer place,
  // so both keep the usual matrix.
  if (isFlat || away <= 0) return toClip;
  const float depth = sight.projection(2, 2) + sight.projection(2, 3) / nearer;
  // Makes z a fixed multiple of w, so after the division every point has the same depth, while its
  // place on the screen stays.
  for (int column = 0; column < 4; ++column) toClip(2, column) = depth * toClip(3, column);
  return toClip;
}

// One with two sides is turned round for an eye behind it.
static Matrix4 FacingEye(const Sight& sight, const Node& canvas, const Matrix4& toClip) {
  const auto* sides = canvas.Get<BothSides>();
  const Vector3 front = canvas.position(), back = canvas.forward();
  // Forward points away from the readers in front. An eye in front, or within the depth, sees the
  // canvas as it is.
  if (!sides || !sides->enabled() || Dot(sight.eye - front, back) <= sides->depth) return toClip;
  // Half a turn around the middle of the depth carries the front to the back: with a depth of 0.2
  // it lands 0.2 behind. Being turned, not mirrored, the letters stay readable.
  const Vector3 middle = front + back * (sides->depth / 2);
  return toClip * Matrix4::Pose(middle, Quaternion::Around(canvas.rotation() * Up, 180)) * Matrix4::Pose(-middle, {});
}

void CanvasPicture::Draw(const Sight& sight) {
  const OverWorld* over = OverOf(*canvas_);
  const bool isNearer = over && over->within > 0;
  const Matrix4 toClip = isNearer ? Nearer(sight, over->node().position(), over->within) : sight.toClip;
  Draw(FacingEye(sight, canvas_->node(), toClip), PixelsPerUnit(sight));
}

uint64_t CanvasPicture::Signature(const Sight& sight) {
  Update(PixelsPerUnit(sight));
  // Switching OverWorld on or off changes what is seen without touching a corner, so it is mixed
  // in separately.
  return Hash::Mix(Signature(), OverOf(*canvas_) != nullptr);
}

uint64_t CanvasPicture::Signature() const {
  uint64_t all = Hash::Mix(Hash::Mix(changes_, this), toWorld_);
  for (const Batch& batch : batches_) {
    // An inactive nested canvas counts as 0, so hiding or showing it alters the result.
    if (batch.nested) all = Hash::Mix(all, batch.nested->canvas_->ActiveAndEnabled() ? batch.nested->Signature() : 0);
    const Material* own = batch.nested ? nullptr : entries_[batch.entry].own;
    if (!own || own->Ended()) continue;
    // A material's values can change without any repacking. A shader that uses time counts as
    // changed in every frame.
    std::span<const float> values = own->values();
    all = Hash::Mix(Hash::Mix(all, values.data(), values.size_bytes()), own->look().hash);
    if (own->shader().usesTime()) all = Hash::Mix(all, Clock::Frame());
  }
  return all;
}

// Texts may stand out of their boxes, and boxes out of the canvas.
Bounds CanvasPicture::Reach() const {
  Bounds all;
  for (Vector2 corner : {Vector2{reach_.x, reach_.y},
                         {reach_.right(), reach_.top()},
                         {reach_.x, reach_.top()},
                         {reach_.right(), reach_.y}})
    all.Add(toWorld_.Point({corner.x, corner.y, 0}));
  for (const Batch& batch : batches_) {
    // Nested canvases may stand out as well, and go down to their own nested ones.
    if (batch.nested) all.Add(batch.nested->Reach());
  }
  return all;
}

float CanvasPicture::PixelsPerUnit(const Sight& sight) const {
  const Canvas& root = canvas_->Root();
  const Matrix4& world = root.node().world();
  // Keeps a canvas scaled to nothing from causing a division by zero.
  float unit = std::max(world.Direction({1, 0, 0}).Length(), 1e-9f);
  if (root.kind() == Canvas::Kind::Camera) return root.Scale() / unit;
  // As many pixels as its nearest point takes.
  Rect rect = canvas_->node().Need<Box>().rect();
  const Matrix4& place = canvas_->node().world();
  // Limits the eye's place to the rectangle in the canvas's own space, which gives the point
  // nearest to it.
  Vector3 eye = place.Inverse().Point(sight.eye);
  Vector3 nearest = place.Point({std::clamp(eye.x, rect.x, rect.right()), std::clamp(eye.y, rect.y, rect.top()), 0});
  // The pixels that one unit takes at distance 1. With a viewport 1000 high and a factor of 1 that
  // is 500, and 250 at distance 2. The lower limit on the distance keeps the density finite when
  // the eye touches the canvas.
  float height = static_cast<float>(Device::Viewport().height) / 2 * sight.projection(1, 1);
  bool flat = sight.projection(3, 3) != 0;
  return flat ? height : height / std::max(Distance(nearest, sight.eye), 0.05f);
}

namespace {

// Leaves out canvases that have a view; they come through the draw list of that camera.
template <class F>
void EachOverlay(F call) {
  for (Canvas* canvas : Canvas::Sorted()) {
    if (canvas->Root().kind() != Canvas::Kind::World && !canvas->view()) call(CanvasPicture::Of(*canvas));
  }
}

}  // namespace

void DrawOverlays() {
  Vector2 size = Screen::Size();
  Matrix4 toClip;
  // Column by column: x from 0 to the width becomes -1 to 1, likewise y, and z is dropped.
  toClip.m = {2 / size.x, 0, 0, 0, 0, 2 / size.y, 0, 0, 0, 0, 0, 0, -1, -1, 0, 1};
  EachOverlay([&](CanvasPicture& picture) { picture.Draw(toClip, 1); });
}

void UpdateOverlays() {
  EachOverlay([](CanvasPicture& picture) { picture.Update(1); });
}

void HookUpCanvases() {
  Frames::overlay().Listen(Action<RenderTarget&>([](RenderTarget&) { DrawOverlays(); }));
  Frames::signatures().Listen(Action<uint64_t&>([](uint64_t& all) {
    EachOverlay([&](CanvasPicture& picture) {
      // Signature() itself updates nothing, so without this it would describe the previous state.
      picture.Update(1);
      all = Hash::Mix(all, picture.Signature());
    });
  }));
  DrawList::collecting().Listen(Action<DrawList&>([](DrawList& list) {
    constexpr int Queue = 3000;
    for (Canvas* canvas : Canvas::Sorted()) {
      const View* view = canvas->view();
      // World canvases go to every camera, others just to their own.
      if (canvas->Root().kind() != Canvas::Kind::World && (!view || view != list.sight().camera)) continue;
      // Layers are bits of a mask; the & 31 keeps the shift within its 32 bits.
      if (!(list.sight().layers >> (canvas->node().layer & 31) & 1)) continue;
      Bounds bounds;
      for (Vector3 corner : canvas->node().Need<Box>().Corners()) bounds.Add(corner);
      CanvasPicture& picture = CanvasPicture::Of(*canvas);
      const Node& place = canvas->node();
      // Forward points away from the front, so a positive result means that the eye is behind.
      if (picture.hasFrontOnly && Dot(list.sight().eye - place.position(), place.forward()) > 0) continue;
      if (place.Get<BothSides>() && Glass::HasFaded(place, list.sight().camera)) continue;  // words go with their board
      Bounds all = picture.Reach();
      all.Add(bounds);
      // What stands out of the box counts for being seen, but the centre handed on is that of the
      // box alone, so long text doesn't shift it.
      if (list.sight().Sees(all)) list.AddWhole(picture, bounds.center(), Queue, canvas->order());
    }
  }));
}
