/*
 * Works out what a camera sees, converts between pixels and the world, and draws the picture.
 * Enabled cameras stand in a shared list, which All puts in order of depth whenever it is asked.
 * Render tells the listeners and then calls Draw; Draw and Signature both go through WithList,
 * which prepares reflections, shadows and the draw list. Draw sends that list, while Signature
 * only notes it and returns a digest.
 */
#include "engine/render/Camera.h"

#include "base/PerRun.h"
#include "base/data/Hash.h"
#include "engine/device/ScreenPart.h"
#include "engine/render/DrawList.h"
#include "engine/render/PictureRecord.h"
#include "engine/render/ReflectionProbe.h"
#include "engine/render/SunMap.h"
#include "engine/scene/Screen.h"

namespace {
struct Cameras {
  // Bare pointers: OnEnable adds a camera and OnDisable must take it out before it goes.
  std::vector<Camera*> all;
  Event<> beforeAll;
  Event<Camera&> beforeEach;
};
PerRun<Cameras> cameras;
}  // namespace

Event<>& Camera::beforeAll() { return cameras->beforeAll; }
Event<Camera&>& Camera::beforeEach() { return cameras->beforeEach; }

std::span<Camera* const> Camera::All() {
  std::vector<Camera*>& all = cameras->all;
  // Depth is a plain field that can change unnoticed, so the order is checked at each call. The
  // stable sort leaves cameras of equal depth in the order they had. The span looks into the
  // shared list and doesn't outlast a camera being enabled or disabled.
  auto lower = [](const Camera* a, const Camera* b) { return a->depth < b->depth; };
  if (!std::is_sorted(all.begin(), all.end(), lower)) std::stable_sort(all.begin(), all.end(), lower);
  return all;
}

Camera* Camera::Main() {
  constexpr std::string_view Tag = "MainCamera";
  for (Camera* camera : All()) {
    if (camera->node().tag == Tag) return camera;
  }
  return nullptr;
}

void Camera::OnEnable() { cameras->all.push_back(this); }
void Camera::OnDisable() { std::erase(cameras->all, this); }

Camera::Camera() = default;
Camera::Camera(const Camera& other) : Component(other) { CopyFrom(other); }
Camera::~Camera() = default;

void Camera::SetTarget(const Own<RenderTarget>& target) { target_ = target; }

// The copy constructor relies on this list: a new field that is missing here keeps its default in
// every copy.
void Camera::CopyFrom(const Camera& other) {
  clear = other.clear;
  background = other.background;
  viewport = other.viewport;
  layers = other.layers;
  depth = other.depth;
  flat = other.flat;
  fieldOfView = other.fieldOfView;
  size = other.size;
  near = other.near;
  far = other.far;
  aspect = other.aspect;
  drawsShadows = other.drawsShadows;
  drawsFog = other.drawsFog;
  drawsReflections = other.drawsReflections;
  tone = other.tone;
  ownView = other.ownView;
  ownProjection = other.ownProjection;
  ownCulling = other.ownCulling;
  target_ = other.target_;
}

// ---- where it looks

Vector2 Camera::TargetSize() const {
  if (!target_) return Screen::Size();
  return {static_cast<float>(target_->width()), static_cast<float>(target_->height())};
}

Rect Camera::Area() const {
  PixelRect area = PixelArea();
  return {static_cast<float>(area.x), static_cast<float>(area.y), static_cast<float>(area.width),
          static_cast<float>(area.height)};
}

PixelRect Camera::PixelArea() const {
  Vector2 size = TargetSize();
  auto pixel = [](float share, float length) { return static_cast<int>(std::lround(Clamp01(share) * length)); };
  // The edges are rounded, not the widths, so that neighbours share an edge: of 101 pixels, the
  // left half gets 0 to 51 and the right half the other 50. At least one pixel remains, which
  // keeps the divisions by width and height possible.
  int left = pixel(viewport.x, size.x), below = pixel(viewport.y, size.y);
  return {left, below, std::max(pixel(viewport.right(), size.x) - left, 1),
          std::max(pixel(viewport.top(), size.y) - below, 1)};
}

Matrix4 Camera::ViewMatrix() const { return ownView ? *ownView : Sight::ViewOf(node().position(), node().rotation()); }

Matrix4 Camera::ProjectionMatrix() const {
  if (ownProjection) return *ownProjection;
  PixelRect area = PixelArea();
  float shape = aspect > 0 ? aspect : static_cast<float>(area.width) / static_cast<float>(area.height);
  // A perspective can't begin at 0, so near is kept above it. The far plane always stays behind
  // the near one, or the depth range would be empty.
  float first = flat ? near : std::max(near, 0.001f), last = std::max(far, first + 0.01f);
  return flat ? Sight::Flat(std::max(size, 1e-4f) * shape, std::max(size, 1e-4f), first, last)
              : Sight::Perspective(std::clamp(fieldOfView, 0.1f, 179.0f), shape, first, last);
}

Sight Camera::sight() const {
  Sight sight;
  sight.Set(ViewMatrix(), ProjectionMatrix());
  if (ownCulling) sight.SetPlanes(*ownCulling);
  sight.layers = layers;
  sight.camera = const_cast<Camera*>(this);
  return sight;
}

// Gives pixels in x and y and the depth along the view in z. In perspective, a point behind the
// camera comes out mirrored with a negative z, so look at z before using the rest.
Vector3 Camera::ToScreen(Vector3 world) const {
  Vector3 seen = ViewMatrix().Point(world);
  Vector4 clip = ProjectionMatrix() * Vector4{seen.x, seen.y, seen.z, 1};
  // A point in the plane of the camera has w = 0 and would divide by zero.
  float w = std::abs(clip.w) < 1e-9f ? 1e-9f : clip.w;
  PixelRect area = PixelArea();
  return {static_cast<float>(area.x) + (clip.x / w + 1) / 2 * static_cast<float>(area.width),
          static_cast<float>(area.y) + (clip.y / w + 1) / 2 * static_cast<float>(area.height), seen.z};
}

Ray Camera::Through(Vector2 pixel) const {
  PixelRect area = PixelArea();
  float x = (pixel.x - static_cast<float>(area.x)) / static_cast<float>(area.width) * 2 - 1;
  float y = (pixel.y - static_cast<float>(area.y)) / static_cast<float>(area.height) * 2 - 1;
  Matrix4 back = (ProjectionMatrix() * ViewMatrix()).Inverse();
  auto point = [&](float depth) {
    Vector4 p = back * Vector4{x, y, depth, 1};
    return Vector3{p.x, p.y, p.z} / p.w;
  };
  // Depth runs from -1 at the near plane to 1 at the far one, so the ray starts on the near plane
  // and not at the camera.
  Vector3 start = point(-1);
  return {start, (point(1) - start).Unit()};
}

Vector3 Camera::ToWorld(Vector3 screen) const {
  Ray ray = Through({screen.x, screen.y});
  Matrix4 view = ViewMatrix();
  // screen.z is depth along the view, not distance along the ray, which is longer towards the
  // edges of the picture. With start 0.3, step 0.8 and a wanted depth of 10.3, the ray goes 10 /
  // 0.8 = 12.5 far.
  float start = view.Point(ray.origin).z, step = view.Direction(ray.direction).z;
  return ray.At(step > 1e-9f ? (screen.z - start) / step : 0);
}

// ---- drawing

// The matrix that makes a part of the picture fill the whole, with a little around it: outlines reach beyond their
// things.
static Matrix4 ToFill(const PixelRect& whole, const PixelRect& part) {
  constexpr float Around = 8;
  Matrix4 made;
  const auto axis = [&made](int at, int from, int size, int start, int length) {
    // In a picture 800 wide, a part from 508 with a length of 184 becomes 200 wide and has its
    // middle at 600. The scale is 4 and the shift -2, which brings that middle from 0.5 to 0.
    const float pixels = static_cast<float>(size), wide = static_cast<float>(length) + 2 * Around,
                middle = static_cast<float>(start - from) + static_cast<float>(length) / 2;
    made(at, at) = pixels / wide;
    made(at, 3) = (1 - 2 * middle / pixels) * pixels / wide;
  };
  axis(0, whole.x, whole.width, part.x, part.width);
  axis(1, whole.y, whole.height, part.y, part.height);
  return made;
}

void Camera::Render() {
  if (target_) Device::CatchUp(*target_);  // or it would be drawn over this
  cameras->beforeEach(*this);
  Draw();
}

template <class F>
void Camera::WithList(F use) {
  // Then use is not called at all, so nothing is drawn or noted.
  if (target_ && target_->Ended()) return;
  ReflectionProbe::CatchUp(drawsReflections);
  Sight sight = this->sight();
  DrawList::Purpose purpose;
  purpose.fog = drawsFog;
  purpose.reflections = drawsReflections;
  purpose.tone = tone;
  PixelRect area = PixelArea();
  purpose.picture = {static_cast<float>(area.width), static_cast<float>(area.height)};
  // Comes before the planes are narrowed below, so the shadows are prepared for the whole sight.
  if (drawsShadows) SunMap::Prepare(sight, purpose);

  DrawList& list = DrawList::Take();
  // Narrows the planes to the part of the screen being drawn. Cameras with a target of their own
  // or their own culling are left as they are.
  if (ScreenPart::Now() && !target_ && !ownCulling) sight.SetPlanes(ToFill(area, *ScreenPart::Now()) * sight.toClip);
  list.Begin(sight, purpose);
  list.Collect();
  if (clear == Clear::Sky) list.AddSky(Environment::Now().sky);
  list.Pack();
  TargetScope scope(target_ ? *target_ : Device::Screen());
  Device::SetViewport(area);
  use(list);
  list.Give();
}

uint64_t Camera::Signature() {
  // The listeners are told here as in Render, since they may change what the camera would draw.
  cameras->beforeEach(*this);
  PictureRecord& record = PictureRecord::Noted();
  record.Begin(0, {}, {});
  WithList([&](const DrawList& list) {
    // Target, background and way of clearing are mixed in, because they change the picture even if
    // the list is the same.
    list.Note(record, Hash::Mix(Hash::Mix(Device::Target().handle(), background), clear));
  });
  return record.Digest();
}

void Camera::Draw() {
  WithList([&](DrawList& list) {
    if (clear != Clear::Nothing) {
      // The sky clears to the background colour too; other ways of clearing pass no colour.
      bool paints = clear == Clear::Color || clear == Clear::Sky;
      Device::Clear(paints ? std::optional(background) : std::nullopt);
    }
    list.Send();
  });
}
