/*
 * Puts a person on a stage with light, shadow and, when the pose sits, a seat, and draws them from
 * a chosen side. Load has to succeed before there is anything to draw. Draw takes the pose the
 * body has at that moment, so the body is posed first. ShowIn gives the film to an image on
 * screen, while Photograph borrows the same stage for one picture and then restores its size and
 * image.
 */
#include "app/activity/motions/MotionStage.h"

#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltBlobShadow.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/QueltAvatarPortrait.h"
#include "engine/animation/Animator.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

// Something to sit on. Who sits has level thighs, and their feet well below them.
void PlaceSeat(Node& body) {
  constexpr float Wide = 0.36f, BelowHips = 0.22f;  // metres; of a thigh
  constexpr Color Wood{0.78f, 0.62f, 0.44f, 1};
  const Animator* animator = body.Below<Animator>();
  const auto bone = [&](HumanBone which) { return animator ? animator->Bone(which) : nullptr; };
  const Node *hips = bone(HumanBone::LeftUpperLeg), *knee = bone(HumanBone::LeftLowerLeg),
             *foot = bone(HumanBone::LeftFoot), *other = bone(HumanBone::RightUpperLeg);
  if (!hips || !knee || !foot || !other) return;
  const float thigh = Distance(hips->position(), knee->position());
  // With a thigh of 0.4 m, the knee has to be less than 0.14 m below the hip joint and the foot
  // more than 0.24 m below the knee. The second test rules out legs stretched along the floor.
  const bool sits =
      hips->position().y - knee->position().y < 0.35f * thigh && knee->position().y - foot->position().y > 0.6f * thigh;
  // The seat hangs beside the body, not under it, and is made once. Later it is just switched on
  // or off, which is what Sits reads.
  Node* seat = body.parent()->Child("Seat");
  if (sits && !seat) {
    Node& made = body.parent()->AddChild("Seat");
    made.Add<MeshRenderer>([&](MeshRenderer& shown) {
      shown.SetMesh(Mesh::Cylinder());
      const Own<Material> wood = Material::Of("Standard/Lit");
      wood->SetColor(Wood);
      shown.SetMaterial(wood);
    });
    made.SetLayers(QueltModelStage::StageLayer);
    seat = &made;
  }
  if (!seat) return;
  seat->SetActive(sits);
  const Vector3 middle = (hips->position() + other->position()) * 0.5f, floor = body.position();
  // Hip joints 0.5 m above the floor and a thigh of 0.4 m give 0.5 - 0.088 = 0.412 m; 5 cm is the
  // least.
  const float high = std::max(middle.y - floor.y - BelowHips * thigh, 0.05f);
  seat->SetPosition({middle.x, floor.y + high / 2, middle.z});
  seat->SetLocalScale({Wide, high / 2, Wide});
}

}  // namespace

Task<bool> MotionStage::Load(std::string look, int width, int height) {
  // The avatar loads under a node that is switched off, and that node is destroyed below whether
  // or not a person came.
  const Ref<Node> waiting = Scenes::Kept().Add("MotionStage");
  waiting->SetActive(false);
  const Ref<Node> person = co_await QueltAvatarLoader::LoadAsync(std::move(look), waiting);
  // The stage may have ended during the wait, so this is asked before anything is built on it.
  if (!Ended() && person) {
    stage_ = ::Make<QueltModelStage>();
    stage_->Load(*person, width, height);
    // People look ahead. Daylight comes from the left of the picture, and walls and floor throw it back.
    const Vector3 lamp{0.3f, 0.4f, 1};
    Harmonics soft = QueltAvatarPortrait::SoftLight(Forward);
    for (const auto& [side, much] : {std::pair(-Right, 0.55f), {Right, 0.55f}, {-Up, 1.25f}})
      soft.Add(side, Vector3{1, 0.94f, 0.86f} * much);
    stage_->SetLight(-lamp.Unit(), soft);
    Node& shade = Body()->parent()->AddChild("Shade");
    QueltBlobShadow::Lay(shade, Body()->position() + Up * 0.005f);
    shade.SetLayers(QueltModelStage::StageLayer);
  }
  if (waiting) DestroyNow(*waiting);
  co_return !Ended() && Body() && QueltHumanoid::Build(*Body());
}

bool MotionStage::Sits() const {
  const Node* seat = Body() ? Body()->parent()->Child("Seat") : nullptr;
  return seat && seat->active();
}

void MotionStage::Draw(float yaw, float height, float distance) {
  if (!Body()) return;
  PlaceSeat(*Body());
  const Quaternion side = Quaternion::Around(Up, yaw);
  const Vector3 middle = Body()->position() + Up * height;
  // With yaw 0 and distance 2 the camera is 2 m in front and 4 cm above the middle, tilted
  // slightly down.
  stage_->DrawFrom(middle + side * Vector3{0, 0.02f, 1} * distance, Quaternion::Looking(side * Vector3{0, -0.02f, -1}),
                   32, {0, 0, 0, 0});
}

void MotionStage::ShowIn(TextureImage& image, float most) {
  constexpr float Step = 16;
  const Canvas* canvas = Canvas::Of(image.node());
  const Vector2 seen = image.node().Get<Box>()->size() * (canvas ? canvas->Root().Scale() : 1);
  if (seen.x > 1 && seen.y > 1) {
    // Sizes go up in steps of 16, so small changes of layout keep the same film size: 300 pixels
    // become 304, unless `most` is less.
    const auto fit = [&](float pixels) { return static_cast<int>(std::min(std::ceil(pixels / Step) * Step, most)); };
    stage_->Resize(fit(seen.x), fit(seen.y));
  }
  image.SetTexture(Film());
  stage_->shownIn = image;
}

Pixels MotionStage::Photograph(int width, int height, float yaw, float above, float distance) {
  if (!Body()) return {};
  const int usualWidth = Film()->width(), usualHeight = Film()->height();
  // The image is taken off while the film has a foreign size, and comes back after the usual size
  // does.
  const Ref<TextureImage> shownIn = std::exchange(stage_->shownIn, {});
  stage_->Resize(width, height);
  Draw(yaw, above, distance);
  Pixels picture = stage_->Taken();
  stage_->Resize(usualWidth, usualHeight);
  stage_->shownIn = shownIn;
  return picture;
}

}  // namespace Quelt::Creator
