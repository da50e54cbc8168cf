#include "app/activity/animations/AnimationTrigger.h"

#include "app/activity/animations/AnimationSystem.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

AnimationSystem::Did Wanted(std::string_view action) {
  using enum AnimationSystem::Did;
  const std::string word = Text::Lower(Text::Trim(action));
  return word == "stop"                                        ? Stop
         : word == "pause"                                     ? Pause
         : word == "resume"                                    ? Resume
         : word == "finish" || word == "end" || word == "ends" ? Finish
                                                               : Start;
}

// When what a thing was shown to do begins, rests or ends. Without a name: any of it.
class AnimationTrigger final : public EventCommand {
 public:
  explicit AnimationTrigger(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")),
        animation_(inputs.GetDropdown("animation")),
        did_(Wanted(inputs.GetDropdown("action"))) {}

  Task<> OnEnterAsync(ScriptRun) override {
    Ref<Node> thing = co_await WaitForTargetAsync(target_);
    if (!thing) co_return;
    co_await ListenOnAsync(target_, thing, TriggerScope::Room, [this](Node& node) -> Disarm {
      watched_ = node;
      AnimationSystem::Told->Listen(this, &AnimationTrigger::Hear);
      return [this] { AnimationSystem::Told->Stop(this); };
    });
  }

 private:
  void Hear(Node& thing, AnimationSystem::Did did, const std::string& name) {
    if (watched_ == &thing && did == did_ && (animation_.empty() || animation_ == name)) SignalForRoom();
  }
  std::string target_, animation_;
  AnimationSystem::Did did_;
  Ref<Node> watched_;
};

}  // namespace

void RegisterAnimationTrigger() { BlockCommandRegistry::Register<AnimationTrigger>("trigger_animation_on_animation"); }

}  // namespace Quelt::Creator
