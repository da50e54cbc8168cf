/*
 * Starts scripts when an element's mesh is shown or hidden, or when the film or sound below a
 * thing plays, is stopped or runs out. Both commands wait for their target, then hand
 * `ListenOnAsync` a function that arms them on one thing and returns what undoes that. From there
 * the thing's own events reach `Hear`, and `SignalForRoom` starts the script. Only a finish needs
 * a look in each frame, since it is worked out from running and position.
 */
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/EventCommand.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/world/World.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltElementTraits.h"
#include "base/Text.h"
#include "engine/film/FilmPlayer.h"
#include "engine/scene/Clock.h"

// Scripts that begin when a thing is shown, hidden, played or stopped: once for the room.
namespace {

std::string Plain(std::string_view choice) { return Text::Lower(Text::Trim(choice)); }

class OnVisibilityChangeTriggerCommand final : public EventCommand {
 public:
  explicit OnVisibilityChangeTriggerCommand(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")), action_(Plain(inputs.GetDropdown("action"))) {
    if (action_.empty()) action_ = "hide";
  }
  Task<> OnEnterAsync(ScriptRun run) override {
    Ref<Node> target = co_await WaitForTargetAsync(target_);
    if (!target || !target->Get<RuntimeMadeObject>()) co_return;
    co_await ListenOnAsync(target_, target, TriggerScope::Local, [this](Node& thing) -> Disarm {
      Ref<RuntimeMadeObject> element(thing.Get<RuntimeMadeObject>());
      if (!element) return {};
      // Taken from the element itself, so that only a change from how it is now counts: one that
      // is visible already and is told so again starts nothing.
      was_ = element->isMeshVisible;
      element->onVisibilityChanged.Listen(this, &OnVisibilityChangeTriggerCommand::Hear);
      return [this, element] {
        if (element) element->onVisibilityChanged.Stop(this);
      };
    });
  }

 private:
  void Hear(bool visible) {
    if (std::exchange(was_, visible) == visible) return;
    // A word other than show and hide fires on both changes.
    if (action_ == "show" ? visible : action_ == "hide" ? !visible : true) SignalForRoom();
  }
  std::string target_, action_;
  bool was_ = true;
};

// For films and for sounds alike.
class MediaTriggerCommand final : public EventCommand {
 public:
  explicit MediaTriggerCommand(BlockParameters& inputs)
      : target_(inputs.GetDropdown("target")), wanted_(Normalise(inputs.GetDropdown("action"))) {}
  Task<> OnEnterAsync(ScriptRun run) override {
    Ref<Node> target = co_await WaitForTargetAsync(target_);
    if (!target) co_return;
    co_await ListenOnAsync(target_, target, TriggerScope::Local, [this](Node& thing) { return Arm(thing); });
  }

 private:
  static std::string Normalise(std::string_view action) {
    const std::string word = Plain(action);
    if (word.empty()) return "play";
    return word == "finishes" || word == "end" || word == "ends" ? "finish" : word;
  }

  Disarm Arm(Node& thing) {
    media_ = Ref<QueltElementTraits>(thing.Below<QueltElementTraits>());
    wasRunning_ = false;
    // Long enough ago that `WatchEnd` sees no recent stop, even in frame 0: 0 - -10 is more than
    // 2.
    askedToStop_ = -10;
    if (!media_) return {};
    media_->PlaybackChanged.Listen(this, &MediaTriggerCommand::Hear);
    if (wanted_ == "finish") FrameMethods::UpdateEvent->Listen(this, &MediaTriggerCommand::WatchEnd);
    return [this] {
      if (media_) media_->PlaybackChanged.Stop(this);
      FrameMethods::UpdateEvent->Stop(this);
    };
  }

  // A first start and going on are told alike.
  void Hear(std::string_view what) {
    if (what != ElementMedia::PlaybackPlay) askedToStop_ = Clock::Frame();
    if (what == wanted_ || (wanted_ == "resume" && what == ElementMedia::PlaybackPlay)) SignalForRoom();
  }

  // It has run out by itself: nobody has just stopped it.
  void WatchEnd() {
    if (!media_) return;
    const bool running = media_->Running();
    // The exchange stands first so that the state is kept up in each frame, whatever the rest
    // says. After a stop in frame 100, a halt seen in 101 or 102 isn't taken for the end, one seen
    // in 103 may be.
    if (std::exchange(wasRunning_, running) && !running && AtEnd() && Clock::Frame() - askedToStop_ > 2)
      SignalForRoom();
  }
  bool AtEnd() const {
    constexpr double Nearly = 0.3, Begin = 0.01;  // seconds
    const auto length = media_->Ready();
    const double now = media_->Position();
    const bool rewinds = !media_->node().Below<FilmPlayer>();  // as sounds do
    // A film of 60 seconds is at its end from 59.7 on. For a sound a position up to 0.01 counts
    // too, as it may be back at its beginning when the halt is seen. Without a length there is no
    // end.
    return length && (now >= length->seconds - Nearly || (rewinds && now <= Begin));
  }

  std::string target_, wanted_;
  Ref<QueltElementTraits> media_;
  int64_t askedToStop_ = -10;  // the frame
  bool wasRunning_ = false;
};

}  // namespace

void RegisterElementTriggers() {
  BlockCommandRegistry::Register<OnVisibilityChangeTriggerCommand>("trigger_visibility_on_visibility_change");
  BlockCommandRegistry::Register<MediaTriggerCommand>("trigger_video_on_video");
  BlockCommandRegistry::Register<MediaTriggerCommand>("trigger_audio_on_audio");
}
