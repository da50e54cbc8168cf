/*
 * Renders the scene a second time through a mirrored camera and puts the result on the glass.
 * While the component is enabled, BeforeFrame serves a window with one eye and BeforeEyes serves
 * up to two. Both ask MayBeSeen first, which also checks the glass, camera and material that Draw
 * then uses unchecked. Draw fills the picture of one eye and hands it to the material. The frame
 * numbers in drawnAt_ let MayWait skip a picture and tell Draw whether the right eye has one of
 * its own.
 */
#include "app/home/lounge/QueltLoungeMirror.h"

#include "app/people/pointing/QueltViewer.h"
#include "engine/render/Quality.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

void QueltLoungeMirror::OnStart() {
  glass_ = Ref<MeshRenderer>(node().Get<MeshRenderer>());
  material_ = Material::Of("QUELT/Lounge/Mirror");
  if (glass_ && material_) {
    glass_->SetMaterial(material_);
    glass_->shadows = Shadows::Off;
  }
  camera_ = node().AddChild("MirrorCamera").Add<Camera>([this](Camera& camera) {
    camera.near = 0.02f;
    camera.far = 40;
    camera.layers = reflect & ~Layers::Mask({"UI", "Map"});
    camera.drawsReflections = camera.drawsShadows = false;
  });
  camera_->SetEnabled(false);
}

void QueltLoungeMirror::OnEnable() {
  Camera::beforeAll().Listen(this, &QueltLoungeMirror::BeforeFrame);
  BeforeDrawingEyes().Listen(this, &QueltLoungeMirror::BeforeEyes);
}

void QueltLoungeMirror::OnDisable() {
  Camera::beforeAll().Stop(this);
  BeforeDrawingEyes().Stop(this);
}

void QueltLoungeMirror::BeforeFrame() {
  const Camera* viewer = QueltViewer::Camera();
  if (!viewer || !Frames::DrawsScreen()) return;
  const Eye eye{viewer->ViewMatrix(), viewer->ProjectionMatrix()};
  if (MayBeSeen({&eye, 1})) Draw(eye, 0, viewer->TargetSize());
}

void QueltLoungeMirror::BeforeEyes(Camera& head, std::span<const EyePicture> eyes) {
  std::vector<Eye> views;
  for (const EyePicture& eye : eyes)
    views.push_back({Sight::ViewOf(eye.position, eye.rotation), ProjectionOf(eye, head.near, head.far)});
  if (!MayBeSeen(views)) return;
  for (size_t i = 0; i < std::min<size_t>(views.size(), 2); ++i) {
    const Vector3 from = views[i].toView.Inverse().place();
    // Set even if the picture waits, since the eye has moved; the clip rows stay as they were,
    // because they belong to the drawn picture.
    material_->Set(i == 0 ? "_LeftEye" : "_RightEye", Vector4{from.x, from.y, from.z, 1});
    if (views.size() == 2 && MayWait(views[i], static_cast<int>(i))) continue;
    const RenderTarget& target = *eyes[i].target;
    Draw(views[i], static_cast<int>(i), {static_cast<float>(target.width()), static_cast<float>(target.height())});
  }
}

// One eye that sees the glass is enough. It must stand at least 0.02 before the plane, as there is
// nothing to reflect behind it.
bool QueltLoungeMirror::MayBeSeen(std::span<const Eye> eyes) const {
  if (!glass_ || !camera_ || !material_) return false;
  return std::ranges::any_of(eyes, [this](const Eye& eye) {
    const Vector3 from = eye.toView.Inverse().place(), way = from - node().position();
    if (Dot(way, -node().forward()) < 0.02f || way.Length() > maxDistance) return false;
    Sight sight;
    sight.Set(eye.toView, eye.projection);
    return sight.Sees(glass_->WorldBounds());
  });
}

// The picture of the last frame does, if it shows the whole glass: it stays where it is on it.
bool QueltLoungeMirror::MayWait(const Eye& eye, int which) const {
  const int64_t frame = Clock::Frame();
  // The eyes take turns. On frame 10 the left one (0) may wait if it was drawn on 9, and the right
  // one is drawn; on 11 it is the other way round.
  if (!Quality::Now().plainLight || frame % 2 != which || drawnAt_[which] != frame - 1) return false;
  const auto area = GlassRect(eye.projection * eye.toView, glass_->mesh()->bounds, node().world());
  return area && area->left > -1 && area->below > -1 && area->right < 1 && area->above < 1;
}

void QueltLoungeMirror::Draw(const Eye& eye, int which, Vector2 size) {
  const int width = std::max(64, static_cast<int>(size.x * resolutionScale)),
            height = std::max(64, static_cast<int>(size.y * resolutionScale));
  Own<RenderTarget>& picture = pictures_[which];
  if (!picture || picture->width() != width || picture->height() != height) {
    picture = Make<RenderTarget>(width, height);
    picture->name = which == 0 ? "MirrorLeft" : "MirrorRight";
  }
  const Vector3 place = node().position(), normal = -node().forward();
  const Matrix4 mirrored = eye.toView * Reflection({normal.x, normal.y, normal.z, -Dot(normal, place)});
  // The near side is the glass itself, or one would see what stands behind it.
  const Vector4 cut = CameraSpacePlane(mirrored, place + normal * 0.01f, normal);
  const auto sign = [](float value) { return value < 0 ? -1.0f : 1.0f; };
  // Tilts the near plane onto the cut. The corner is a far corner of the view on the kept side;
  // the factor gives it depth 1, while points on the cut get -1. Just the depth row changes, so
  // nothing shifts sideways in the picture.
  const Vector4 corner = eye.projection.Inverse() * Vector4{sign(cut.x), sign(cut.y), 1, 1};
  const float by = 2 / (cut.x * corner.x + cut.y * corner.y + cut.z * corner.z + cut.w * corner.w);
  Matrix4 projection = eye.projection;
  const float row[4] = {cut.x, cut.y, cut.z, cut.w};
  for (int i = 0; i < 4; ++i) projection(2, i) = row[i] * by - projection(3, i);

  // Only what one sees in the glass is drawn, at its place in the picture and to the pixel.
  camera_->viewport = {0, 0, 1, 1};
  if (const auto area = GlassRect(eye.projection * eye.toView, glass_->mesh()->bounds, node().world())) {
    // Edges are rounded outwards to whole pixels. At 800 pixels an edge at -0.499 lies at 200.4,
    // is floored to 200 and becomes 0.25. The crop uses this rounded edge, now -0.5, so that it
    // agrees with the viewport.
    const auto share = [](float edge, int pixels, float (*round)(float)) {
      const auto all = static_cast<float>(pixels);
      return round((edge + 1) / 2 * all) / all;
    };
    const float left = share(area->left, width, &std::floor), below = share(area->below, height, &std::floor),
                right = share(area->right, width, &std::ceil), above = share(area->above, height, &std::ceil);
    camera_->viewport = {left, below, right - left, above - below};
    projection = Crop({2 * left - 1, 2 * below - 1, 2 * right - 1, 2 * above - 1}) * projection;
  }
  camera_->ownView = mirrored;
  camera_->ownProjection = projection;
  camera_->ownCulling = projection * mirrored;
  camera_->SetTarget(picture);
  camera_->Render();
  ++drawn;
  drawnAt_[which] = Clock::Frame();
  const Vector3 from = eye.toView.Inverse().place();
  const Matrix4 toClip = eye.projection * eye.toView;
  // A point on the glass is its own mirror image, so the eye's plain matrix, neither mirrored nor
  // cropped, finds its place in the picture. That takes no depth row.
  const auto show = [&](const std::string& side) {
    material_->Set(side + "Tex", Own<Texture>(picture));
    material_->Set(side + "Eye", Vector4{from.x, from.y, from.z, 1});
    for (const auto& [name, row] : {std::pair("Across", 0), {"Up", 1}, {"Deep", 3}})
      material_->Set(side + name, Vector4{toClip(row, 0), toClip(row, 1), toClip(row, 2), toClip(row, 3)});
  };
  if (which == 0) show("_Left");
  // In a window drawnAt_[1] falls behind, and the left picture serves both sides. With eyes that
  // take turns, say left on 11 and right on 10, 10 < 10 fails and the right keeps its own.
  if (which == 1 || drawnAt_[1] < drawnAt_[0] - 1) show("_Right");  // until there is another one
}

// The normal must have length 1. For the plane {0, 0, 1, -2} a point at z = 5 goes to -5 + 4 = -1,
// as far behind z = 2 as it was before it.
Matrix4 QueltLoungeMirror::Reflection(Vector4 p) {
  Matrix4 made;
  const float plane[4] = {p.x, p.y, p.z, p.w};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column)
      made(row, column) = (row == column ? 1.0f : 0.0f) - 2 * plane[row] * plane[column];
  }
  return made;
}

Vector4 QueltLoungeMirror::CameraSpacePlane(const Matrix4& toView, Vector3 point, Vector3 normal) {
  const Vector3 place = toView.Point(point), way = toView.Direction(normal),
                turned = way.Length() <= 1e-5f ? Vector3{} : way.Unit();
  return {turned.x, turned.y, turned.z, -Dot(place, turned)};
}

// Stretches the area to the whole view: from 0 to 1 across, the scale is 2 and the shift -1, so 0
// lands on -1.
Matrix4 QueltLoungeMirror::Crop(const Area& area) {
  const float width = area.right - area.left, height = area.above - area.below;
  Matrix4 made;
  made(0, 0) = 2 / width;
  made(1, 1) = 2 / height;
  made(0, 3) = -(area.right + area.left) / width;
  made(1, 3) = -(area.above + area.below) / height;
  return made;
}

std::optional<QueltLoungeMirror::Area> QueltLoungeMirror::GlassRect(const Matrix4& toClip, const Bounds& glass,
                                                                    const Matrix4& world) {
  Area area{1e9f, 1e9f, -1e9f, -1e9f};
  for (int i = 0; i < 8; ++i) {
    const Vector3 corner = world.Point(
        {i & 1 ? glass.max.x : glass.min.x, i & 2 ? glass.max.y : glass.min.y, i & 4 ? glass.max.z : glass.min.z});
    const Vector4 seen = toClip * Vector4{corner.x, corner.y, corner.z, 1};
    // Dividing by such a w would flip the corner or throw it far off; with no area, Draw takes the
    // full view.
    if (seen.w <= 0.0001f) return {};
    const float x = seen.x / seen.w, y = seen.y / seen.w;
    area = {std::min(area.left, x), std::min(area.below, y), std::max(area.right, x), std::max(area.above, y)};
  }
  area = {std::clamp(area.left - CropMargin, -1.0f, 1.0f), std::clamp(area.below - CropMargin, -1.0f, 1.0f),
          std::clamp(area.right + CropMargin, -1.0f, 1.0f), std::clamp(area.above + CropMargin, -1.0f, 1.0f)};
  const bool whole = area.left == -1 && area.below == -1 && area.right == 1 && area.above == 1;
  if (whole || area.right - area.left < 0.001f || area.above - area.below < 0.001f) return {};
  return area;
}
