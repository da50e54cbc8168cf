/*
 * Photographs accessories on a dressed body and keeps the pictures for later calls. Callers of Of
 * share one stage, which the first of them creates and Enter loads and poses; they then take
 * turns, one picture a frame. The last one waiting lets go of the stage, while finished pictures
 * stay.
 */
#include "app/activity/roles/OutfitPictures.h"

#include "app/activity/motions/MotionPiece.h"
#include "app/activity/motions/MotionStage.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/activity/roles/QueltOutfit.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "base/PerRun.h"
#include "engine/animation/Animator.h"
#include "engine/device/Texture.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

struct Fitting {
  std::map<std::string, Own<Sprite>> made;
  Own<MotionStage> stage;  // as long as somebody waits for a picture
  Task<bool> ready;
  int waiting = 0;
  int64_t frame = 0;  // of the last picture: one a frame
};
PerRun<Fitting> fitting;

// The stage comes by value, so it lives on while this waits for the avatar and the motion. The
// body then gets the first moment of the idle motion as a fixed pose.
Task<bool> Enter(Own<MotionStage> stage) {
  if (!co_await stage->Load(std::string(QueltAvatarDefaults::AvatarUrl), OutfitPictures::Width, OutfitPictures::Height))
    co_return false;
  const auto rest = co_await MotionPiece::Load(QueltAnimations::Get("anim:idle_relaxed"));
  if (!rest) co_return false;
  Node& body = *stage->Body();
  const Own<Humanoid>& person = body.Get<Animator>()->body();
  PoseHandler(person, body).Write(rest->At(0, *person, true));
  co_return true;
}

Pixels Photograph(MotionStage& stage, const std::string& accessory) {
  constexpr float Field = 0.57f;  // how much one sees from a metre away
  constexpr float Around = 1.5f, Least = 0.42f, Chest = 1.2f;
  Node& body = *stage.Body();
  RoleDef role;
  role.outfit.accessories = {accessory};
  // The outfit is held until the picture is taken, and belongs to this call alone, so the next
  // accessory starts on a body without it.
  const Own<WornOutfit> worn = ::Make<WornOutfit>();
  worn->Wear(role, nullptr, body, body.Get<Animator>());
  Bounds seen;
  for (const Renderer* part : body.AllBelow<Renderer>()) {
    if (part->node().name.starts_with("Accessory_")) seen.Add(part->WorldBounds());
  }
  if (seen.Empty()) {  // it is the top
    const Vector3 chest = body.position() + Up * Chest, half = One * 0.25f;
    seen = {chest - half, chest + half};
  }
  const Vector3 middle = seen.center() - body.position(), size = seen.size();
  constexpr float Behind = -0.12f;
  // What has its middle more than 12 cm behind the body, as a backpack does, is seen from the
  // back. The distance fits the larger side with half as much again: 0.3 m gives 0.45 / 0.57 =
  // 0.79 m, and very small things stop at 0.42 / 0.57 = 0.74 m.
  stage.Draw(Dot(middle, body.forward()) < Behind ? 155 : 25, middle.y,
             std::max({size.x * Around, size.y * Around, Least}) / Field);
  return stage.Taken();
}

}  // namespace

Task<Own<Sprite>> OutfitPictures::Of(std::string accessory) {
  if (const auto known = fitting->made.find(accessory); known != fitting->made.end()) co_return known->second;
  // Counted before the first wait, so that another caller who finishes meanwhile doesn't take the
  // stage away.
  ++fitting->waiting;
  if (!fitting->stage) {
    fitting->stage = ::Make<MotionStage>();
    fitting->ready = Enter(fitting->stage);
  }
  const bool ready = co_await Task(fitting->ready);
  while (ready && fitting->frame == Clock::Frame()) co_await NextFrame();
  // Claims the frame before drawing. Others who wake in the same frame find it taken and wait
  // again.
  fitting->frame = Clock::Frame();
  Own<Sprite> picture;
  if (ready) {
    Pixels taken = Photograph(*fitting->stage, accessory);
    // A failed picture isn't remembered, so a later call tries anew.
    if (!taken.rgba.empty()) picture = fitting->made[accessory] = ::Make<Sprite>(::Make<Texture>(std::move(taken)));
  }
  if (--fitting->waiting == 0) fitting->stage = nullptr;
  co_return picture;
}

}  // namespace Quelt::Creator
