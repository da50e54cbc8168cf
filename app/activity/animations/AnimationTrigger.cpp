/*
 * Adds an event block that fires when an animation on a chosen thing starts, stops, pauses,
 * resumes or finishes, and fills the dropdowns that offer such things and their animations. One
 * trigger has two sources: AnimationSystem::Told reports what a thing was shown to do, and
 * WatchedClip compares the clips of the model's ClipPlayers from one frame to the next. Both end
 * in SignalForRoom when the change is the one that was chosen. Listening begins once the target is
 * there, and the returned Disarm ends it for both sources.
 */
#include "app/activity/animations/AnimationTrigger.h"

#include "app/activity/animations/AnimationSystem.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/space/models/AnimationDispatcher.h"
#include "base/Text.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

AnimationSystem::Did Wanted(std::string_view action) {
  using enum AnimationSystem::Did;
  // Case and outer spaces don't matter. A word that matches nothing below, or an empty one, means
  // Start.
  const std::string word = Text::Lower(Text::Trim(action));
  return word == "stop"                                        ? Stop
         : word == "pause"                                     ? Pause
         : word == "resume"                                    ? Resume
         : word == "finish" || word == "end" || word == "ends" ? Finish
                                                               : Start;
}

// Follows a clip that came with a model. Nobody tells what it does, so this looks at it in each frame.
class WatchedClip {
 public:
  // Compares the clip with what the last call kept, so it has to be called in each frame, also
  // when nobody needs the answer. The first call only takes note: a clip that already runs when
  // listening begins doesn't count as started.
  std::optional<AnimationSystem::Did> Look(const ClipPlayer::State& clip) {
    using enum AnimationSystem::Did;
    // A clip that doesn't repeat counts as over once its time reaches its length, even if it is
    // still enabled.
    const bool on = clip.enabled && (clip.end == AnimationClip::End::Repeat || clip.time < clip.length());
    const Doing was = std::exchange(doing_, !on ? Doing::Nothing : clip.speed == 0 ? Doing::Rests : Doing::Moves);
    const float before = std::exchange(time_, clip.time);
    if (!std::exchange(known_, true)) return std::nullopt;
    // The last time seen can lie a little before the end, so two frames and 0.05 are allowed for.
    // With frames of 0.02, a clip of length 1 counts as at its end from about 0.91 on.
    const bool atEnd = before + 2 * Clock::Delta() + 0.05f >= clip.length();
    if (was == Doing::Nothing) return doing_ == Doing::Nothing ? std::nullopt : std::optional(Start);
    if (doing_ == Doing::Nothing) return atEnd ? Finish : Stop;
    if (was != doing_) return doing_ == Doing::Rests ? Pause : Resume;
    // Time that runs back without a change of state is a new round: from 0.98 to 0.01 of a length
    // of 1 is Finish, from 0.4 to 0 is Start.
    if (clip.time >= before) return std::nullopt;
    return atEnd ? Finish : Start;  // it goes round, or was started anew
  }

 private:
  enum class Doing : uint8_t { Nothing, Moves, Rests } doing_ = Doing::Nothing;
  float time_ = 0;
  bool known_ = false;
};

// When what a thing was shown to do, or what its model can do, begins, rests or ends. Without a name: any of it.
class AnimationTrigger final : public EventCommand {
 public:
  explicit AnimationTrigger(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")),
        animation_(inputs.GetDropdown("animation")),
        did_(Wanted(inputs.GetDropdown("action"))) {}

  Task<> OnEnterAsync(ScriptRun) override {
    Ref<Node> thing = co_await WaitForTargetAsync(target_);
    if (!thing) co_return;
    co_await ListenOnAsync(target_, thing, TriggerScope::Local, [this](Node& node) -> Disarm {
      watched_ = node;
      // What was remembered belongs to the thing watched before. Without it, each clip's first
      // look is again one that reports nothing.
      clips_.clear();
      AnimationSystem::Told->Listen(this, &AnimationTrigger::Hear);
      FrameMethods::UpdateEvent->Listen(this, &AnimationTrigger::LookAtClips);
      return [this] {
        AnimationSystem::Told->Stop(this);
        FrameMethods::UpdateEvent->Stop(this);
      };
    });
  }

 private:
  void Hear(Node& thing, AnimationSystem::Did did, const std::string& name) {
    // Told is shared by all things, so the thing is compared as well as the action and the name.
    if (watched_ == &thing && did == did_ && (animation_.empty() || animation_ == name)) SignalForRoom();
  }
  void LookAtClips() {
    if (!watched_) return;
    for (ClipPlayer* player : watched_->AllBelow<ClipPlayer>()) {
      if (animation_.empty()) {
        for (const Own<AnimationClip>& clip : player->Clips()) Look(*player->Find(clip->name));
      } else if (const ClipPlayer::State* clip = player->Find(animation_)) {
        Look(*clip);
      }
    }
  }
  void Look(const ClipPlayer::State& clip) {
    // Look gives nothing when nothing changed, and that equals no Did, so such a frame sends no
    // signal.
    if (clip.name() != AnimationDispatcher::Rest && clips_[clip.name()].Look(clip) == did_) SignalForRoom();
  }
  std::string target_, animation_;
  AnimationSystem::Did did_;
  Ref<Node> watched_;
  std::map<std::string, WatchedClip> clips_;
};

std::vector<std::string> OwnNames(const Node* thing) {
  // Selectors may find no thing, and a thing may have no AnimationSystem: both give an empty list.
  auto* own = thing ? thing->Get<AnimationSystem>() : nullptr;
  return own ? own->Names() : std::vector<std::string>();
}

}  // namespace

void RegisterAnimationTrigger() {
  BlockCommandRegistry::Register<AnimationTrigger>("trigger_animation_on_animation");
  // Static, because the listener at the end reads it without a capture, long after this function
  // has returned.
  static constexpr const char* lists[] = {"scene_objects.animation", "scene_objects.with_anim_system",
                                          "anim_system_clips_on_target"};
  const DropdownList animated = ObjectSelectorRegistry::ListOf([](Node& thing) { return !OwnNames(&thing).empty(); });
  DynamicDropdownRegistry::Register(lists[0], animated);
  DynamicDropdownRegistry::Register(lists[1], animated);
  DynamicDropdownRegistry::Register(
      lists[2],
      {.options = [] { return DropdownList::Options(); },
       .optionsFor = [](const std::string& target) { return OwnNames(ObjectSelectorRegistry::GetObject(target)); }});
  // Which things and names can be offered depends on the things in the space, so all three lists
  // are announced as changed together.
  ObjectSelectorRegistry::ItemsChanged->Listen([] { std::ranges::for_each(lists, &DynamicDropdownRegistry::Changed); });
}

}  // namespace Quelt::Creator
