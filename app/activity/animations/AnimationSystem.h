#pragma once
#include "app/activity/animations/Keyframes.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/models/NamedAnimations.h"

class MovedInStep;

namespace Quelt::Creator {

// Plays what a thing was shown to do: for everybody from the same moment on, also for who comes later.
class AnimationSystem final : public Component, public NamedAnimations {
 public:
  enum class Did : uint8_t { Start, Stop, Pause, Resume, Finish };
  static inline PerRun<Event<Node&, Did, const std::string&>> Told;  // on every device that sees it

  std::vector<CustomAnimation> animations;  // by name

  const CustomAnimation* GetAnimationByName(std::string_view name) const;
  void Use(std::vector<CustomAnimation> all);
  bool IsPlaying() const { return *play_ && !(*play_)->paused; }
  bool IsPlaying(std::string_view name) const { return IsPlaying() && (*play_)->name == name; }
  bool IsPaused() const { return *play_ && (*play_)->paused; }
  const std::optional<AnimationPlay>& Playing() const { return *play_; }
  AnimationTransform Now() const;

  // ---- for the whole room
  void Play(const std::string& name, std::optional<int> step = std::nullopt);
  void Pause();
  void Resume();
  void Stop();  // it stays as it is

  // ---- as blocks ask for them
  std::vector<std::string> Names() const override;
  bool Ask(std::string_view action, const std::string& name) override;
  bool Show(std::string_view action, const std::string& name, double ago) override;
  bool InFirstRound(const std::string& name) const override;

  void OnFrame() override;
  void OnDestroy() override;
  static void Boot();

 private:
  const CustomAnimation* Found() const;  // what plays, if it is here
  double Elapsed() const;
  void Tell(std::optional<AnimationPlay> play);
  void Take(std::optional<AnimationPlay> play, bool personal);
  void Pose(double seconds);
  void End();
  int Passes() const;
  std::optional<Did> Difference(const std::optional<AnimationPlay>& next) const;

  Live<std::optional<AnimationPlay>> play_;
  Live<std::shared_ptr<MovedInStep>> moved_;
  Live<bool> personal_;
  Live<int> passes_;  // that have ended, of one that repeats
};

// Keeps its animations with a thing.
class Keyframes final : public ElementFeature<KeyframesBlock> {
 public:
  static constexpr const char* Kind = "keyframes";
  void OnBlock() override { node().Need<AnimationSystem>().Use(block().animations); }
  void OnDestroy() override { node().Need<AnimationSystem>().Use({}); }
};

}  // namespace Quelt::Creator
