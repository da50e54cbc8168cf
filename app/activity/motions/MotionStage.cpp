#include "app/activity/motions/MotionStage.h"

#include "app/people/avatars/QueltAvatarLoader.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

Task<bool> MotionStage::Load(std::string look, int width, int height) {
  const Ref<Node> waiting = Scenes::Kept().Add("MotionStage");
  waiting->SetActive(false);
  const Ref<Node> person = co_await QueltAvatarLoader::LoadAsync(std::move(look), waiting);
  if (!Ended() && person) {
    stage_ = ::Make<QueltModelStage>();
    stage_->Load(*person, width, height);
  }
  if (waiting) DestroyNow(*waiting);
  co_return !Ended() && Body() && QueltHumanoid::Build(*Body());
}

void MotionStage::Draw(float yaw, float height, float distance) {
  if (!Body()) return;
  const Quaternion side = Quaternion::Around(Up, yaw);
  const Vector3 middle = Body()->position() + Up * height;
  stage_->DrawFrom(middle + side * Vector3{0, 0.02f, 1} * distance, Quaternion::Looking(side * Vector3{0, -0.02f, -1}),
                   32, {0, 0, 0, 0});
}

Pixels MotionStage::Photograph(int width, int height, float yaw, float above, float distance) {
  if (!Body()) return {};
  const int usualWidth = Film()->width(), usualHeight = Film()->height();
  stage_->Resize(width, height);
  Draw(yaw, above, distance);
  Pixels picture = stage_->Taken();
  stage_->Resize(usualWidth, usualHeight);
  return picture;
}

}  // namespace Quelt::Creator
