#pragma once
#include <functional>
#include <vector>

#include "base/Task.h"
#include "engine/scene/Node.h"

class Box;
class Group;

enum class Ease : uint8_t {
  Linear,
  InQuad,
  OutQuad,
  InOutQuad,
  InCubic,
  OutCubic,
  InOutCubic,
  InSine,
  OutSine,
  InOutSine,
  InBack,
  OutBack
};
float Eased(Ease ease, float share);

// A change that takes its time. It belongs to an object: it ends with it, and all those of an object can be stopped.
// `Tween::ScaleTo(node, 1.1f, 0.2f).SetEase(Ease::OutBack).InRealTime();`
// Starts in the next frame from the values it finds when its delay is over; stopped, it leaves them as they are.
class Tween final : public Object {
 public:
  using Step = std::function<void(float share)>;  // 0 at the start, 1 at the end; some easings go beyond
  using Begin = std::function<Step()>;            // reads where it starts

  static Tween& MoveTo(Node& node, Vector3 position, float seconds);
  static Tween& MoveLocalTo(Node& node, Vector3 position, float seconds);
  static Tween& MoveTo(Box& box, Vector2 anchored, float seconds);
  static Tween& ScaleTo(Node& node, Vector3 scale, float seconds);
  static Tween& ScaleTo(Node& node, float scale, float seconds) {
    return ScaleTo(node, {scale, scale, scale}, seconds);
  }
  static Tween& TurnTo(Node& node, Quaternion rotation, float seconds);  // the shortest way
  static Tween& FadeTo(Group& group, float alpha, float seconds);
  // Springs out by `strength` and back, past its rest by the share `elasticity`.
  static Tween& PunchScale(Node& node, Vector3 strength, float seconds, int swings = 10, float elasticity = 1);
  // Trembles along each axis, less and less; `randomness` in degrees says how far directions stray.
  static Tween& Shake(Box& box, Vector2 strength, float seconds, int swings = 10, float randomness = 90);
  static Tween& Shake(Node& node, Vector3 strength, float seconds, int swings = 10, float randomness = 90);
  template <class T>
    requires requires(T& t) { t.SetColor(t.color()); }
  static Tween& ColorTo(T& target, Color color, float seconds) {
    return Run(target, seconds, [&target, color] {
      return [&target, color, from = target.color()](float share) { target.SetColor(Lerp(from, color, share)); };
    });
  }
  static Tween& Change(Object& owner, float from, float to, float seconds, std::function<void(float)> set);
  static Tween& Run(Object& owner, float seconds, Begin begin);
  // Runs the given tweens side by side, as one: it ends with the last of them.
  static Tween& Together(Object& owner, std::initializer_list<Ref<Tween>> parts);

  Tween& SetEase(Ease ease) {
    ease_ = ease;
    return *this;
  }
  Tween& SetDelay(float seconds) {
    delay_ = seconds;
    return *this;
  }
  Tween& InRealTime(bool real = true) {
    real_ = real;
    return *this;
  }
  Tween& SetLaps(int laps, bool backAndForth = true) {
    laps_ = laps;
    backAndForth_ = backAndForth;
    return *this;
  }
  Tween& Forever() { return SetLaps(0); }
  Tween& OnDone(Action<> done) {
    done_ = std::move(done);
    return *this;
  }

  void Pause() { paused_ = true; }  // its delay too
  void Resume() { paused_ = false; }
  bool paused() const { return paused_; }
  void Stop();      // where it stands; nobody is told that it is done
  void Complete();  // at its end, now
  Task<> task();    // done with it, or cancelled when it is stopped

  static void StopAll(const Object& owner);
  static void AdvanceAll();  // once a frame

 private:
  void Advance(float delta);
  void Close(bool completed);

  Ref<Object> owner_;
  Begin begin_;
  Step step_;
  std::vector<Own<Tween>> parts_;
  Action<> done_;
  TaskSource<> ended_;
  float seconds_ = 0, delay_ = 0, time_ = 0;
  int laps_ = 1;
  int64_t born_ = 0;
  Ease ease_ = Ease::OutQuad;
  bool real_ = false, backAndForth_ = true, paused_ = false, closed_ = false, awaited_ = false;
};
