/*
 * Keeps the graphics of a canvas as a list of entries in drawing order and repaints those whose
 * shape, place, alpha or clip changed. Update leads the work: it picks the pixel density, collects
 * the entries anew when the tree's version has moved on, refreshes the shades and then paints. A
 * shade is the sum of what the nodes above hand down, and entries refer to it by index. New
 * corners are copied into place while they fit the room of their entry; otherwise packed_ is
 * cleared, and Update packs everything again before it turns to the nested canvases.
 */
#include "engine/interface/graphics/CanvasPicture.h"

#include "base/Rects.h"
#include "engine/device/Texture.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/GlyphAtlas.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/render/Material.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

// Decides what is drawn, and with what colours and clips. The device's side is in CanvasDraw.cpp.

namespace {

constexpr int64_t Settled = 3;  // frames after which something that was scaled or turned is at rest
constexpr Rect Everything{-1e8f, -1e8f, 2e8f, 2e8f};

// Edges that touch count as inside.
bool Contains(const Rect& outer, const Rect& inner) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.right() <= outer.right() && inner.top() <= outer.top();
}

// An inset larger than half the size leaves no width or height rather than a negative one: 10 wide
// and inset by 8 gives 0.
Rect Inset(const Rect& rect, float x, float y) {
  return {rect.x + x, rect.y + y, std::max(rect.width - 2 * x, 0.0f), std::max(rect.height - 2 * y, 0.0f)};
}

// Leaves out the last four values, as the place is compared apart. A graphic that only moves is
// thus not taken for one that is scaled or turned.
bool SameShape(const Matrix4& a, const Matrix4& b) {
  for (size_t i = 0; i < 12; ++i) {
    if (std::abs(a.m[i] - b.m[i]) > 1e-4f * std::max(1.0f, std::abs(a.m[i]))) return false;
  }
  return true;
}
// The limit is on the squared length, so it's about 0.003 of a pixel.
bool SamePlace(const Matrix4& a, const Matrix4& b) { return (a.place() - b.place()).LengthSquared() < 1e-5f; }

// Letters in the world and those that move are drawn at one of few sizes, never smaller than they show.
float Step(float density) { return std::exp2(std::ceil(std::log2(std::max(density, 0.01f)) * 2 - 0.01f) / 2); }

bool HasOwnShader(const Material* material) { return material && !material->shader().name().starts_with("Interface/"); }

}  // namespace

CanvasPicture& CanvasPicture::Of(Canvas& canvas) {
  if (!*canvas.picture) canvas.picture = Own<Object>(Make<CanvasPicture>(canvas));
  return static_cast<CanvasPicture&>(**canvas.picture);
}

// Answers whether everything must be painted anew, because pixels have another size.
bool CanvasPicture::Place(float pixelsPerWorldUnit) {
  const Matrix4& world = canvas_->node().world();
  // The lower bound keeps 1 / density_ finite for a canvas that is scaled to nothing.
  float wanted = std::max(world.Direction({1, 0, 0}).Length() * pixelsPerWorldUnit, 1e-6f);
  int64_t now = Clock::Frame();
  float before = density_;
  if (std::abs(wanted - wanted_) > wanted * 1e-4f) {
    wanted_ = wanted;
    wantedSince_ = now;
  }
  if (canvas_->Root().kind() == Canvas::Kind::World) {
    const float sharpest = SharpestLately(wanted);
    // Between these limits the density stays, so a camera that comes slowly nearer doesn't repaint
    // everything each frame. With a sharpest of 100, Step gives 128, which holds until the need
    // rises above 142 or falls below 64.
    if (density_ < sharpest * 0.9f || density_ > sharpest * 2) density_ = Step(sharpest);
  } else if (density_ == 0 || now - drawnAt_ > Settled || now - wantedSince_ >= Settled || density_ < wanted * 0.5f ||
             density_ > wanted * 2) {
    // Over the screen, the old density stays while the scale is still changing. It's replaced at
    // the first drawing, after a pause in drawing, once the wish has held for three frames, or
    // when it's off by more than a factor of two.
    density_ = wanted_;
  }
  // Has to be asked before drawnAt_ is set to this frame.
  follows_ = now - drawnAt_ <= 1;
  drawnAt_ = now;
  Rect rect = canvas_->node().Need<Box>().rect();
  // Pixels count from the lower left corner of the canvas's box. At a density of 2, pixel 10 lies
  // 5 units from that corner.
  toWorld_ = world * Matrix4::Pose({rect.x, rect.y, 0}, {}, One * (1 / density_));
  toPixels_ = toWorld_.Inverse();
  return density_ != before;
}

// Several cameras may see what hangs in the world, a map from far above as well: the one that needs it sharpest counts.
float CanvasPicture::SharpestLately(float wanted) {
  constexpr int64_t Lately = 12;  // frames
  const int64_t now = Clock::Frame();
  if (now - lately_ >= Lately) {
    // Two spans of 12 frames are kept, so a need counts for at least 12 frames and less than 24.
    // If 200 is wanted in frame 0 and 50 from then on, the answer falls to 50 in frame 24. After a
    // longer pause the old value is dropped.
    sharpBefore_ = now - lately_ < 2 * Lately ? sharpest_ : 0;
    sharpest_ = 0;
    lately_ = now;
  }
  sharpest_ = std::max(sharpest_, wanted);
  return std::max(sharpest_, sharpBefore_);
}

void CanvasPicture::Measure() {
  // Notes the current change and leaves if the last measuring was already for it.
  if (std::exchange(reachOf_, changes_) == changes_) return;
  reach_ = {};
  for (const Entry& entry : entries_) {
    if (!entry.graphic || entry.graphic->painted_->corners.empty()) continue;
    const Rect& seen = entry.graphic->painted_->seen;
    // No width means that nothing has been taken in yet, so the empty rectangle at the origin
    // doesn't stretch the result.
    if (reach_.width <= 0) {
      reach_ = seen;
      continue;
    }
    const float x = std::min(reach_.x, seen.x), y = std::min(reach_.y, seen.y);
    reach_ = {x, y, std::max(reach_.right(), seen.right()) - x, std::max(reach_.top(), seen.top()) - y};
  }
}

void CanvasPicture::Update(float pixelsPerWorldUnit) {
  Matrix4 before = toPixels_;
  bool all = Place(pixelsPerWorldUnit);
  bool collected = tree_ != *canvas_->treeVersion;
  if (collected) Collect();
  // After collecting, the shades are new and their indices no longer match the old ones, so there
  // is nothing to compare. Each entry is then passed to Paint below, which finds the differences
  // itself.
  if (collected || shadesSeen_ != *canvas_->shadeVersion || !(before == toPixels_)) RefreshShades(!collected);

  // Painting a text can fill the atlas, which then empties itself and gives out new places, so
  // texts painted earlier in the same round point to the wrong letters. If three rounds don't
  // suffice, letters_ stays behind and the next Update starts with a full repaint.
  for (int tries = 0; tries < 3; ++tries) {
    // When the letters lost their places, all texts need them again.
    if (letters_ != GlyphAtlas::Generation()) {
      letters_ = GlyphAtlas::Generation();
      all = true;
    }
    if (all || collected) {
      for (Entry& entry : entries_) {
        if (!entry.graphic) continue;
        if (all) entry.graphic->painted_->stale = true;
        Paint(entry);
      }
      dirty_.clear();
    }
    // Goes by index because the list may grow while it's walked, which would break iterators.
    for (size_t i = 0; i < dirty_.size(); ++i) Paint(*dirty_[i]);
    dirty_.clear();
    if (letters_ == GlyphAtlas::Generation()) break;
  }

  // Graphics that were scaled or turned are drawn sharply again when they rest.
  int64_t now = Clock::Frame();
  // Taken out first, since painting may put graphics into settling_ again.
  std::vector<Graphic*> waiting = std::exchange(settling_, {});
  for (Graphic* graphic : waiting) {
    if (now - graphic->painted_->shapedAt < Settled) {
      settling_.push_back(graphic);
    } else {
      graphic->painted_->stale = true;
      Paint(*graphic);
    }
  }
  // Comes after all painting, as each Paint above may have cleared packed_.
  if (!packed_) Pack();
  Measure();
  for (const Batch& batch : batches_) {
    if (batch.nested) batch.nested->Update(pixelsPerWorldUnit);
  }
}

void CanvasPicture::Collect() {
  tree_ = *canvas_->treeVersion;
  entries_.clear();
  dirty_.clear();  // may hold some that have ended
  settling_.clear();
  // Shade 0 has no node and stands for the canvas itself. Graphics with nothing above them that
  // fades or cuts use it.
  shades_.assign(1, {-1, nullptr, 1, Everything});
  known_.clear();
  for (const Canvas::Part& part : canvas_->Parts()) {
    if (part.canvas) {
      entries_.push_back({nullptr, &Of(*part.canvas), 0, 0, 0, nullptr, nullptr, Compare::Off, false, Effort::Full});
    } else if (auto* graphic = As<Graphic>(*part.visual)) {
      Graphic::Painted& painted = *graphic->painted_;
      // Lets Paint find the entry from the graphic without a search.
      painted.entry = static_cast<uint32_t>(entries_.size());
      painted.listed = false;
      // The waiting list was just emptied, so those still in motion must join it again, or they
      // would never be drawn sharply.
      if (painted.shapedAt >= 0) settling_.push_back(graphic);
      entries_.push_back(
          {graphic, nullptr, 0, 0, ShadeOf(*graphic), nullptr, nullptr, Compare::Off, false, Effort::Full});
    }
  }
  packed_ = false;
}

// ---- groups, clips and masks

// A canvas with an order of its own lies above everything: a list that opens isn't cut off by its page.
bool CanvasPicture::Raised(const Node& node) {
  const Canvas* canvas = node.Get<Canvas>();
  return canvas && canvas->hasOwnOrder() && canvas->ActiveAndEnabled();
}

// Asks for the parent first, so an outer shade always has a lower index than those within it.
// RefreshShades relies on this order. Nodes that add nothing share the shade of their parent.
int CanvasPicture::ShadeOf(const Node* node) {
  if (!node) return 0;
  if (auto found = known_.find(node); found != known_.end()) return found->second;
  int shade = ShadeOf(node->parent());
  auto works = [](const Component* component) { return component && component->ActiveAndEnabled(); };
  if (works(node->Get<Group>()) || works(node->Get<ClipBox>()) || works(node->Get<ShapeMask>()) || Raised(*node)) {
    shades_.push_back({shade, node});
    shade = static_cast<int>(shades_.size()) - 1;
  }
  return known_[node] = shade;
}

// Begins at the parent, since a clip or mask on the graphic's own node cuts only what is below it.
// A group on that node does fade the graphic, which takes a shade of its own; it isn't put into
// known_, where children would find it.
int CanvasPicture::ShadeOf(const Graphic& graphic) {
  int shade = ShadeOf(graphic.node().parent());
  const Group* group = graphic.node().Get<Group>();
  if (!group || !group->ActiveAndEnabled()) return shade;
  shades_.push_back({shade, &graphic.node()});
  shades_.back().below = false;
  return static_cast<int>(shades_.size()) - 1;
}

void CanvasPicture::RefreshShades(bool check) {
  shadesSeen_ = *canvas_->shadeVersion;
  std::vector<Shade> before = shades_;
  std::vector<Mask> masksBefore = std::exchange(masks_, {});
  shades_[0].alpha = Quiet::Left(*canvas_);
  // Going upwards, each outer shade is already up to date when an inner one copies from it.
  for (size_t i = 1; i < shades_.size(); ++i) Refresh(shades_[i]);
  bool sameMasks = masksBefore == masks_;
  if (!sameMasks) ++changes_;
  if (!check || (before == shades_ && sameMasks)) return;
  for (Entry& entry : entries_) {
    if (!entry.graphic) continue;
    const Shade& now = shades_[static_cast<size_t>(entry.shade)];
    // A mask can change while its index stays the same, so equal shades aren't proof enough. Masks
    // fill their places from the front, so the first tells whether there are any.
    if (!(before[static_cast<size_t>(entry.shade)] == now) || (!sameMasks && now.masks[0] >= 0))
      entry.graphic->MarkForPaint();
  }
}

void CanvasPicture::Refresh(Shade& shade) {
  const Shade& outer = shades_[static_cast<size_t>(shade.outer)];
  shade.alpha = outer.alpha;
  shade.clip = outer.clip;
  std::copy(std::begin(outer.masks), std::end(outer.masks), std::begin(shade.masks));
  const Node& node = *shade.node;
  if (Raised(node)) {
    shade.clip = Everything;
    std::fill(std::begin(shade.masks), std::end(shade.masks), -1);
  }
  if (const Group* group = node.Get<Group>(); group && group->ActiveAndEnabled()) {
    // A group that ignores its parents still starts from the alpha of the whole canvas. With 1 for
    // the canvas, 0.2 outside and 0.5 here, it gets 0.5 instead of 0.1.
    shade.alpha = (group->ignoresParents() ? shades_[0].alpha : outer.alpha) * group->alpha();
  }
  if (!shade.below) return;
  // Adds one area as a clip if that is enough, otherwise as a mask in the first free place. When
  // masks 0, 1, 2 and 3 are taken and 4 comes, turning the row and writing the last place leaves
  // 1, 2, 3 and 4.
  auto add = [&](Rect area, float radius, float softness, Graphic* graphic, Rect part) {
    int mask = AddMask(area, node, radius, softness, graphic, part);
    if (mask < 0) {  // nothing but an upright rectangle
      Vector3 low = (toPixels_ * node.world()).Point({area.x, area.y, 0}),
              high = (toPixels_ * node.world()).Point({area.right(), area.top(), 0});
      // Both ends are rounded and the size follows from them, so areas that touch share an edge.
      // From 10.4 to 20.6 becomes 10 to 21, which is 11 wide.
      Rect pixels{std::round(low.x), std::round(low.y), 0, 0};
      pixels.width = std::round(high.x) - pixels.x;
      pixels.height = std::round(high.y) - pixels.y;
      shade.clip = Common(shade.clip, pixels);
      return;
    }
    // With too many, the outermost gives way.
    if (shade.masks[MostMasks - 1] >= 0)
      std::rotate(std::begin(shade.masks), std::begin(shade.masks) + 1, std::end(shade.masks));
    *std::find_if(std::begin(shade.masks), std::end(shade.masks) - 1, [](int one) { return one < 0; }) = mask;
  };
  if (const ClipBox* clip = node.Get<ClipBox>(); clip && clip->ActiveAndEnabled())
    add(clip->area(), 0, clip->softness(), nullptr, {});
  if (const ShapeMask* mask = node.Get<ShapeMask>(); mask && mask->ActiveAndEnabled()) {
    Graphic* graphic = node.Get<Graphic>();
    Graphic::Silhouette shape = graphic ? graphic->Outline() : Graphic::Silhouette{};
    const Box* box = node.Get<Box>();
    // The rounding and the picture come from the graphic on the same node; without one, the mask
    // is the plain box.
    add(box ? box->rect() : Rect{}, shape.radius, 0, shape.picture ? graphic : nullptr, shape.part);
  }
}

// Below 0 when a clip does as well.
int CanvasPicture::AddMask(Rect area, const Node& node, float radius, float softness, Graphic* graphic, Rect part) {
  Matrix4 place = toPixels_ * node.world();
  Vector3 right = place.Direction({1, 0, 0}), up = place.Direction({0, 1, 0});
  float wide = right.Length(), high = up.Length();
  if (wide < 1e-6f || high < 1e-6f) return -1;
  // Mirrored axes don't count as upright, because the plain clip takes its size as high minus low
  // and would get a negative one.
  bool upright = std::abs(right.y) < 1e-4f * wide && std::abs(up.x) < 1e-4f * high && right.x > 0 && up.y > 0;
  if (upright && radius <= 0 && softness <= 0 && !graphic) return -1;
  Mask mask;
  mask.graphic = graphic;
  mask.part = part;
  Vector3 middle = place.Point({area.x + area.width / 2, area.y + area.height / 2, 0});
  Vector2 half{area.width * wide / 2, area.height * high / 2};
  if (upright) {  // as images are snapped
    float left = std::round(middle.x - half.x), end = std::round(middle.x + half.x);
    float bottom = std::round(middle.y - half.y), top = std::round(middle.y + half.y);
    middle = {(left + end) / 2, (bottom + top) / 2, 0};
    half = {(end - left) / 2, (top - bottom) / 2};
  }
  // The rows of the inverse, scaled back to pixels.
  float area2 = right.x * up.y - right.y * up.x;
  // Axes that are almost parallel have no usable inverse.
  if (std::abs(area2) < 1e-9f) return -1;
  // The inverse gives units of the node; multiplying by the length of each axis turns them into
  // pixels. For a node turned by a quarter and scaled by 2, right is (0, 2) and up is (-2, 0), so
  // area2 is 4 and x becomes (0, 1): a pixel 3 above the middle lies 3 across.
  Vector2 x{up.y / area2 * wide, -up.x / area2 * wide}, y{-right.y / area2 * high, right.x / area2 * high};
  mask.across = {x.x, x.y, -(x.x * middle.x + x.y * middle.y), 0};
  mask.up = {y.x, y.y, -(y.x * middle.x + y.y * middle.y), 0};
  // The radius can't exceed half the shorter side: 20 on an area of 60 by 24 pixels becomes 12.
  float scale = std::sqrt(wide * high), round = std::min({radius * scale, half.x, half.y});
  mask.shape = {half.x, half.y, round, softness * scale};
  // Turned masks and those with a picture get no core, so Masked finds no room in them for a
  // graphic to do without the mask.
  if (upright && !graphic) {
    mask.core =
        Inset({middle.x - half.x, middle.y - half.y, half.x * 2, half.y * 2}, softness * scale, softness * scale);
  }
  masks_.push_back(mask);
  return static_cast<int>(masks_.size()) - 1;
}

// ---- painting

// Whether it reaches into what its masks take away, so that it needs them.
bool CanvasPicture::Masked(const Entry& entry) const {
  const Graphic::Painted& painted = *entry.graphic->painted_;
  if (painted.corners.empty()) return false;
  const Shade& shade = shades_[static_cast<size_t>(entry.shade)];
  if (!painted.upright && !Contains(shade.clip, painted.seen)) return true;
  return std::any_of(std::begin(shade.masks), std::end(shade.masks), [&](int one) {
    if (one < 0) return false;
    const Mask& mask = masks_[static_cast<size_t>(one)];
    float round = mask.shape.z;
    // A rounded corner leaves free what is inset by 0.3 of the radius on all sides, or by the
    // whole radius on one pair of sides. With a radius of 10, a corner inset by 3 is 7 and 7 from
    // the circle's centre, thus 9.9 away and still inside.
    return !(Contains(Inset(mask.core, round * 0.3f, round * 0.3f), painted.seen) ||
             Contains(Inset(mask.core, round, 0), painted.seen) || Contains(Inset(mask.core, 0, round), painted.seen));
  });
}

// A graphic that is off stage asks once, and is painted when it is back.
void CanvasPicture::Paint(Graphic& graphic) {
  size_t place = graphic.painted_->entry;
  // The index may date from an earlier collecting, so the entry must name this very graphic.
  if (place < entries_.size() && entries_[place].graphic == &graphic) Paint(entries_[place]);
}

void CanvasPicture::Paint(Entry& entry) {
  Graphic& graphic = *entry.graphic;
  Graphic::Painted& painted = *graphic.painted_;
  painted.listed = false;
  const Shade& shade = shades_[static_cast<size_t>(entry.shade)];
  float alpha = shade.alpha;
  Matrix4 place = toPixels_ * graphic.node().world();
  bool sameShape = SameShape(place, painted.toPixels);
  // Graphics that are still inside the clip stay as they are: so most of a list that scrolls.
  bool sameClip = shade.clip == painted.clip || (!painted.cut && Contains(shade.clip, painted.seen));
  if (painted.stale || !sameShape || !SamePlace(place, painted.toPixels) || alpha != painted.alpha || !sameClip) {
    PaintAnew(graphic, place, sameShape, shade.clip, alpha);
    ++changes_;
    if (painted.corners.size() > entry.room) packed_ = false;
    if (packed_) {
      auto end = std::copy(painted.corners.begin(), painted.corners.end(), corners_.begin() + entry.first);
      // Blanks what is left of the room, or corners of the former painting would still be drawn.
      std::fill(end, corners_.begin() + entry.first + entry.room, Corner{});
      // Equal ends mean that nothing is noted yet. Without this start, the minimum with 0 would
      // stretch the range down to the first corner.
      if (changedFrom_ == changedTo_) {
        changedFrom_ = entry.first;
        changedTo_ = entry.first + entry.room;
      }
      changedFrom_ = std::min<size_t>(changedFrom_, entry.first);
      changedTo_ = std::max<size_t>(changedTo_, entry.first + entry.room);
    }
  }
  // Kept even if nothing was painted, because an uncut graphic that lies inside the new clip is
  // right for that one too.
  painted.clip = shade.clip;

  uint32_t kinds = 0;
  // Corners come in fours of one kind, so the first of each four is enough.
  for (size_t i = 0; i < painted.corners.size(); i += 4) kinds |= 1u << painted.corners[i].kind;
  constexpr uint32_t Light = 1u << Corner::Letter | 1u << Corner::Solid | 1u << Corner::Shape,
                     Pictures = 1u << Corner::Picture;
  bool pictures = kinds & Pictures;
  const Texture* texture = pictures ? graphic.Picture() : nullptr;
  if (pictures && !texture) texture = &Texture::White();
  const Material* material = graphic.material_.Get();
  const Material* own = HasOwnShader(material) ? material : nullptr;
  Compare depth = material ? material->look().states[0].depth : Compare::LessOrEqual;
  bool masked = Masked(entry);
  Effort effort = masked                               ? Effort::Full
                  : painted.snaps && !(kinds & ~Light) ? Effort::Light
                  : !(kinds & ~Pictures)               ? Effort::Pictures
                                                       : Effort::Full;
  // These values decide which entries can share a batch, so a change may split or join batches
  // even where the corners fit.
  if (effort != entry.effort || texture != entry.texture || masked != entry.masked || own != entry.own ||
      depth != entry.depth) {
    entry.texture = texture;
    entry.masked = masked;
    entry.own = own;
    entry.depth = depth;
    entry.effort = effort;
    packed_ = false;
  }
}

void CanvasPicture::PaintAnew(Graphic& graphic, const Matrix4& place, bool sameShape, Rect clip, float alpha) {
  Graphic::Painted& painted = *graphic.painted_;
  int64_t now = Clock::Frame();
  // A first painting, or one after a pause in drawing, doesn't count as motion and starts no wait.
  if (!sameShape && painted.once && follows_ && density_ == wanted_) {
    // If the last change of shape is less than three frames old, the graphic is already waiting.
    if (painted.shapedAt < 0 || now - painted.shapedAt >= Settled) settling_.push_back(&graphic);
    painted.shapedAt = now;
  }
  const bool world = canvas_->Root().kind() == Canvas::Kind::World;
  const bool settled = painted.shapedAt < 0 || now - painted.shapedAt >= Settled, resting = !world && settled;
  if (settled) painted.shapedAt = -1;
  float density = std::sqrt(place.Direction({1, 0, 0}).Length() * place.Direction({0, 1, 0}).Length());
  if (resting) {
    painted.letterDensity = density;
  } else if (painted.letterDensity < density * 0.7f || painted.letterDensity > density * 2) {
    // Keeps letters in motion from asking the atlas for a new size each frame. At a density of 10,
    // Step gives 11.3, which serves up to about 16 and down to 5.7.
    painted.letterDensity = Step(density);
  }
  painted.corners.clear();
  painted.toPixels = place;
  painted.alpha = alpha;
  painted.stale = false;
  painted.once = true;
  const ShapeMask* mask = graphic.node().Get<ShapeMask>();
  Color tint = graphic.tint_.WithAlpha(graphic.tint_.a * alpha);
  // A hidden graphic ends up without corners, but its mask still works, since Refresh reads it
  // from the node.
  bool hidden = tint.a <= 0 || (mask && mask->ActiveAndEnabled() && !mask->showsGraphic());
  Brush brush(painted.corners, place, clip, resting, painted.letterDensity, tint);
  if (HasOwnShader(graphic.material_.Get())) brush.PaintPictures();
  if (!hidden) graphic.Paint(brush);
  // Paint and Masked judge by these until the next painting, so they're read once the brush has
  // everything.
  painted.seen = brush.seen();
  painted.cut = brush.cut();
  painted.upright = brush.upright();
  painted.snaps = brush.snaps();
}
