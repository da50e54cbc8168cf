#include "app/activity/motions/MotionPictures.h"

#include "app/activity/motions/MotionPiece.h"
#include "app/activity/motions/MotionStage.h"
#include "app/files/pictures/CreatorPictures.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "engine/animation/Animator.h"
#include "engine/device/Device.h"
#include "engine/device/Texture.h"
#include "engine/files/Pixels.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

struct Sitting {  // of one person
  Own<MotionStage> stage;
  Task<bool> ready;
  int waiting = 0;
};
struct PhotoStudio {
  std::map<std::string, std::map<std::string, Own<Sprite>>> made;  // by the look, then by the motion
  std::map<std::string, Sitting> sittings;                         // by the look
  int64_t frame = 0;                                               // of the last picture: one a frame
};
PerRun<PhotoStudio> studio;

Task<bool> Enter(Own<MotionStage> stage, std::string look) {
  constexpr int Size = MotionPictures::Size;
  if (!look.empty() && co_await stage->Load(std::move(look), Size, Size)) co_return true;
  co_return co_await stage->Load(std::string(QueltAvatarDefaults::AvatarUrl), Size, Size);
}

Pixels Photograph(MotionStage& stage, const MotionPiece& piece, std::optional<float> at) {
  Node& body = *stage.Body();
  const Own<Humanoid>& person = body.Get<Animator>()->body();
  // The moment that tells most says from how far all pictures of a motion are taken.
  const float telling = MotionPictures::Telling(piece, *person);
  const auto hands = [&](float when) {
    PoseHandler(person, body).Write(piece.At(when, *person, true));
    std::array<Vector3, 2> places;
    for (size_t side = 0; side < 2; ++side) {
      if (const Node* hand = body.Get<Animator>()->Bone(side ? HumanBone::RightHand : HumanBone::LeftHand))
        places[side] = hand->position();
    }
    return places;
  };
  const std::array<Vector3, 2> before = hands(piece.start), now = hands(telling);
  // Hands tell more than feet, but for who walks or bends down.
  const float hips = piece.At(telling, *person, true).position.y;
  const bool whole = piece.gait || piece.data || hips < 0.9f;
  const Node* head = body.Get<Animator>()->Bone(HumanBone::Head);
  const float height = head ? head->position().y - body.position().y : 0;
  if (at) hands(*at);
  if (whole || !head) {
    stage.Draw(24, 0.9f, 3.4f);
    return Device::Read(*stage.Film());
  }
  // With a little air above the hair, also of small people. Who only nods is seen from near.
  constexpr float Moves = 0.15f;  // metres, by which a hand takes part
  const bool nods = piece.gesture && !piece.gesture->repeats && Distance(before[0], now[0]) < Moves &&
                    Distance(before[1], now[1]) < Moves;
  stage.Draw(24, height + (nods ? 0.07f : -0.045f), nods ? 1.2f : 1.55f);
  return Device::Read(*stage.Film());
}

}  // namespace

// The moment at which the pose differs most from the first one: the best picture of the motion.
float MotionPictures::Telling(const MotionPiece& piece, const Humanoid& body) {
  constexpr int Looks = 24;
  const HumanPose first = piece.At(piece.start, body, true);
  float telling = piece.start, most = 0;
  for (int i = 1; i < Looks; ++i) {
    const float time = Lerp(piece.start, piece.end, static_cast<float>(i) / Looks);
    const HumanPose pose = piece.At(time, body, true);
    float apart = 0;
    for (size_t muscle = 0; muscle < MuscleCount; ++muscle)
      apart += std::abs(pose.muscles[muscle] - first.muscles[muscle]);
    if (apart > most) telling = time, most = apart;
  }
  return telling;
}

Task<Own<Sprite>> MotionPictures::Of(QueltAnimations::Entry entry, std::string look) {
  if (!entry) co_return nullptr;
  if (look.empty() && !entry->thumbUrl.empty()) co_return co_await CreatorPictures::Get(entry->thumbUrl);
  const std::string key = (entry->IsMotion() ? entry->motionUrl : entry->clip) + (entry->mirror ? "|mirrored" : "");
  // Beside the default person, those of the last one are enough.
  std::erase_if(studio->made,
                [&](const auto& one) { return !one.first.empty() && !look.empty() && one.first != look; });
  const auto& known = studio->made[look];
  if (const auto found = known.find(key); found != known.end()) co_return found->second;
  Pixels picture = co_await Take(entry, look);
  if (picture.rgba.empty()) co_return nullptr;
  co_return studio->made[look][key] = ::Make<Sprite>(::Make<Texture>(std::move(picture)));
}

Task<Pixels> MotionPictures::Take(QueltAnimations::Entry entry, std::string look, std::optional<float> time) {
  const auto piece = co_await MotionPiece::Load(std::move(entry));
  if (!piece) co_return Pixels();
  Sitting& sitting = studio->sittings[look];
  ++sitting.waiting;
  if (!sitting.stage) {
    sitting.stage = ::Make<MotionStage>();
    sitting.ready = Enter(sitting.stage, look);
  }
  const bool ready = co_await Task(sitting.ready);
  while (ready && studio->frame == Clock::Frame()) co_await NextFrame();
  studio->frame = Clock::Frame();
  Pixels picture;
  if (ready) picture = Photograph(*sitting.stage, *piece, time);
  if (--sitting.waiting == 0) studio->sittings.erase(look);  // nobody waits for another: the stage is cleared
  co_return picture;
}

}  // namespace Quelt::Creator
