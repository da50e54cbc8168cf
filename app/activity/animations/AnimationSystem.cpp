#include "app/activity/animations/AnimationSystem.h"

#include "app/activity/flow/ThingInfo.h"
#include "app/blocks/world/PutBack.h"
#include "app/network/Multiplayer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "app/space/physics/MovedInStep.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {
PerRun<Own<ThingInfo>> plays;

// An animation that its thing keeps itself is newer than the one saved apart.
void TakeSavedApart(const std::vector<TPAnimation>& all) {
  for (const TPAnimation& saved : all) {
    RuntimeMadeObject* element = RuntimeMadeObject::WithId(saved.objectid.value_or(""));
    if (!element || element->node().Get<Keyframes>()) continue;
    std::vector<CustomAnimation> animations;
    for (const Json& one : saved.animations) {
      if (Reading<CustomAnimation> read = Record::Read<CustomAnimation>(one)) animations.push_back(std::move(*read));
    }
    if (!animations.empty()) element->node().Need<AnimationSystem>().Use(std::move(animations));
  }
}

}  // namespace

void AnimationSystem::Boot() {
  plays = Make<ThingInfo>("kf.", [](Node& thing, const std::string& text) {
    Reading<AnimationPlay> read = Record::Read<AnimationPlay>(text, Record::Blocks);
    if (read)
      thing.Need<AnimationSystem>().Take(std::move(*read), false);
    else if (auto* system = thing.Get<AnimationSystem>())
      system->Take(std::nullopt, false);
  });
  PutBack::Ending->Listen([](Node& thing) {
    if (auto* system = thing.Get<AnimationSystem>()) system->Stop();
  });
  PutBack::EndingHere->Listen([](Node& thing) {
    auto* system = thing.Get<AnimationSystem>();
    if (system && system->personal_) system->Take(std::nullopt, false);
  });
  SceneMaker::AnimationsRead->Listen(Action<const std::vector<TPAnimation>&>(&TakeSavedApart));
}

const CustomAnimation* AnimationSystem::GetAnimationByName(std::string_view name) const {
  const auto found = std::ranges::find(animations, name, &CustomAnimation::animationName);
  return found == animations.end() ? nullptr : &*found;
}

void AnimationSystem::Use(std::vector<CustomAnimation> all) {
  animations = std::move(all);
  std::ranges::stable_sort(animations, {}, &CustomAnimation::animationName);
}

// ---- for everybody

void AnimationSystem::Tell(std::optional<AnimationPlay> play) {
  Take(play, personal_);
  if (!personal_) (*plays)->Write(node(), play ? Record::Write(*play, Record::Blocks) : std::string());
}

void AnimationSystem::Play(const std::string& name, std::optional<int> step) {
  const CustomAnimation* animation = GetAnimationByName(name);
  if (!animation || animation->steps.empty()) return Stop();
  personal_ = false;
  Tell(AnimationPlay{.name = name, .t0 = Multiplayer::Client().Seconds(), .step = step});
}

void AnimationSystem::Pause() {
  if (!IsPlaying()) return;
  AnimationPlay play = **play_;
  play.paused = Elapsed();
  Tell(play);
}

void AnimationSystem::Resume() {
  if (!IsPaused()) return;
  AnimationPlay play = **play_;
  play.t0 = Multiplayer::Client().Seconds() - *play.paused;
  play.paused.reset();
  Tell(play);
}

void AnimationSystem::Stop() {
  if (*play_) Tell(std::nullopt);
}

// ---- on this device

void AnimationSystem::Take(std::optional<AnimationPlay> play, bool personal) {
  const std::optional<Did> did = Difference(play);
  const std::string name = play ? play->name : *play_ ? (*play_)->name : "";
  *play_ = std::move(play);
  *passes_ = *play_ && Found() ? Passes() : 0;
  personal_ = personal;
  if (!*play_) *moved_ = nullptr;
  Wake();
  if (did) Told.Get()(node(), *did, name);
}

std::optional<AnimationSystem::Did> AnimationSystem::Difference(const std::optional<AnimationPlay>& next) const {
  constexpr double Together = 0.25;  // the room hears of the end when the first has come to it
  const std::optional<AnimationPlay>& now = *play_;
  if (!next) {
    if (!now) return std::nullopt;
    const CustomAnimation* animation = Found();
    const double length = now->step || !animation ? AnimationStep::Lasts : animation->Length();
    return (now->step || !animation || !animation->isLoop) && Elapsed() > length - Together ? Did::Finish : Did::Stop;
  }
  if (!now || now->name != next->name || now->step != next->step) return Did::Start;
  if (now->paused.has_value() != next->paused.has_value()) return next->paused ? Did::Pause : Did::Resume;
  return now->t0 != next->t0 ? std::optional(Did::Start) : std::nullopt;
}

const CustomAnimation* AnimationSystem::Found() const { return *play_ ? GetAnimationByName((*play_)->name) : nullptr; }

double AnimationSystem::Elapsed() const {
  return (*play_)->paused ? *(*play_)->paused : std::max(0.0, Multiplayer::Client().Seconds() - (*play_)->t0);
}

int AnimationSystem::Passes() const {
  const CustomAnimation& animation = *Found();
  const bool repeats = animation.isLoop && !(*play_)->step && !animation.steps.empty();
  return repeats ? static_cast<int>(Elapsed() / animation.Length()) : 0;
}

void AnimationSystem::OnFrame() {
  if (!*play_) return Rest();
  const CustomAnimation* animation = Found();
  if (!animation || animation->steps.empty()) return;  // it may still come
  const std::optional<int32_t> step = (*play_)->step;
  const double elapsed = Elapsed(), length = step ? AnimationStep::Lasts : animation->Length();
  const bool over = elapsed >= length && (step || !animation->isLoop);
  // A latecomer finds the thing where the room says it is, since the animation has ended long ago.
  if (over && !*moved_) return End();
  if (*moved_ && (*moved_)->personal() != personal_) *moved_ = nullptr;
  if (!*moved_) *moved_ = std::make_shared<MovedInStep>(node(), personal_);
  const auto* sync = node().Get<QueltNetworkTransform>();
  if (sync && sync->IsHeld()) return;
  Pose(std::min(elapsed, over ? length - 1e-4 : elapsed));
  if (over) return End();
  if (const int passes = Passes(); std::exchange(*passes_, passes) < passes)
    Told.Get()(node(), Did::Finish, std::string((*play_)->name));
}

void AnimationSystem::End() {
  if (personal_ || QueltCreatorNet::Decides())
    Tell(std::nullopt);
  else
    Take(std::nullopt, false);
}

void AnimationSystem::Pose(double seconds) {
  const CustomAnimation& animation = *Found();
  const std::optional<int32_t> step = (*play_)->step;
  if (step && (*step < 0 || static_cast<size_t>(*step) >= animation.steps.size())) return;
  const AnimationTransform pose =
      step ? animation.steps[static_cast<size_t>(*step)].At(seconds) : animation.At(seconds);
  node().SetPosition(pose.localPosition);
  node().SetRotation(Quaternion::Euler(pose.localEulerAngles));
  node().SetLocalScale(pose.localScale);
}

AnimationTransform AnimationSystem::Now() const {
  return {node().position(), node().rotation().ToEuler(), node().localScale()};
}

void AnimationSystem::OnDestroy() { *moved_ = nullptr; }

// ---- as blocks ask

std::vector<std::string> AnimationSystem::Names() const {
  std::vector<std::string> names;
  for (const CustomAnimation& animation : animations) names.push_back(animation.animationName);
  return names;
}

bool AnimationSystem::InFirstRound(const std::string& name) const {
  const CustomAnimation* animation = GetAnimationByName(name);
  return animation && *play_ && (*play_)->name == name && Elapsed() < animation->Length();
}

bool AnimationSystem::Ask(std::string_view action, const std::string& name) {
  const bool named = GetAnimationByName(name);
  if (!named && !*play_) return false;  // what plays may have another name by now
  if (Text::EqualIgnoringCase(action, "pause"))
    Pause();
  else if (Text::EqualIgnoringCase(action, "resume"))
    Resume();
  else if (Text::EqualIgnoringCase(action, "stop"))
    Stop();
  else if (named)
    Play(name);
  return true;
}

// For the player of this device alone.
bool AnimationSystem::Show(std::string_view action, const std::string& name, double ago) {
  if (!GetAnimationByName(name) && !*play_) return false;
  if (Text::EqualIgnoringCase(action, "start")) {
    Take(AnimationPlay{.name = name, .t0 = Multiplayer::Client().Seconds() - ago}, true);
    return true;
  }
  personal_ = true;
  return Ask(action, name);
}

}  // namespace Quelt::Creator
