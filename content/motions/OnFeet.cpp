/*
 * Chooses and blends the motion of a body on its feet, and finds other motions by name. OnFeet is
 * a small state machine: each call to At measures how fast the object rises, changes phase from
 * that and from the animator's values, makes the pose of the phase and fades it in from the one
 * shown before. What it remembers lies in Mine, which Begin creates, so the motion object itself
 * stays constant. MotionNamed searches fixed clips, then steady gaits, then gestures, and
 * MotionNames lists them in the same order.
 */
#include "content/motions/OnFeet.h"

#include "content/motions/Gesture.h"
#include "content/motions/Jump.h"
#include "content/motions/Seat.h"
#include "content/motions/Standing.h"
#include "content/motions/Walker.h"
#include "content/people/FaceExpression.h"
#include "engine/animation/Animator.h"

namespace {

constexpr int32_t MoveSpeed = ParameterId("MoveSpeed"), Grounded = ParameterId("IsGrounded"),
                  FreeFall = ParameterId("FreeFall");

struct OnFeet final : BodyMotion {
  struct Mine final : Memory {
    Walker walker;
    enum { Ground, Jumps, Air, Lands } phase = Ground;
    float time = 0, fade = 0, fading = 1;  // in this phase
    // Go copies last into left, so it has to run before At stores the new pose.
    HumanPose last, left;                  // shown last; shown when the phase changed
    // The object's height at the last call, its smoothed upward speed, how far the pose has gone
    // over to falling (0 to 1), and the seconds without ground.
    float height = 0, rising = 0, fall = 0, off = 0;
    bool known = false;

    void Go(decltype(phase) next, float seconds) {
      phase = next;
      time = 0;
      left = last;
      fade = seconds;
      fading = 0;
    }
  };
  std::unique_ptr<Memory> Begin(const Animator&) const override { return std::make_unique<Mine>(); }

  HumanPose At(const Moment& now, Memory* memory) const override {
    Mine& my = static_cast<Mine&>(*memory);
    const float delta = now.delta;
    const Humanoid& body = now.body;
    float moved = now.object.place.y - my.height;
    // A frame without time would divide by zero, and a move of 3 or more at once is a change of
    // place, not a speed. The smoothing does not depend on the frame rate: after 0.04 s the speed
    // has made up 63 % of the difference.
    if (my.known && delta > 0 && std::abs(moved) < 3) {
      my.rising += (moved / delta - my.rising) * (1 - std::exp(-delta / 0.04f));
    }
    my.height = now.object.place.y;
    const bool grounded = now.animator.GetBool(Grounded);
    const float wished = now.animator.GetFloat(MoveSpeed);
    my.off = grounded ? 0 : my.off + delta;
    my.time += delta;
    my.fading += delta;

    if (my.phase == Mine::Ground || my.phase == Mine::Lands) {
      // A step down a stair is no fall: only a jump shows at once.
      if (!grounded && my.known && my.rising > 1.5f) {
        my.Go(Mine::Jumps, 0.06f);
      } else if (!grounded && (now.animator.GetBool(FreeFall) || my.off > 0.3f)) {
        // Without a FreeFall signal, 0.3 s off the ground must pass first, so short drops keep the
        // walking pose.
        my.Go(Mine::Air, 0.2f);
        my.fall = 0;
      }
    } else if (grounded) {
      bool goesOn = wished > 0.05f;
      my.walker.Forget();
      // Only a hard landing on the spot gets the Lands phase. Coming down at -3 with no wish to
      // move leads there; at -1, or while wishing to walk, the body goes straight to Ground.
      my.Go(goesOn || my.rising > -2 ? Mine::Ground : Mine::Lands, goesOn ? 0.16f : 0.07f);
    }
    if (my.phase == Mine::Jumps && my.time >= JumpSeconds) {
      // Needs no fade, since Jumping ends at stage 1, where the Air phase begins.
      my.Go(Mine::Air, 0);
      my.fall = 0;
    }
    if (my.phase == Mine::Lands && (my.time >= LandSeconds || wished > 0.05f)) {
      my.walker.Forget();
      my.Go(Mine::Ground, 0.18f);
    }
    // At the first call there is no pose to fade from. Setting fading to 1, longer than any fade
    // used here, shows the new pose at once even if the phase has just changed.
    if (!std::exchange(my.known, true)) my.fading = 1;

    HumanPose pose;
    switch (my.phase) {
      case Mine::Ground: pose = my.walker.Next(body, now.object, wished, delta); break;
      case Mine::Jumps: pose = Jumping(my.time).Finish(body); break;
      case Mine::Air: {
        // Blend by whether the body rises or falls, not by the time it has been in the air.
        my.fall = Clamp01(my.fall + (my.rising < 0 ? delta : -delta) / 0.4f);
        float up = SmoothStep(0, 0.4f, my.time), down = SmoothStep(0, 1, my.fall);
        // Fully risen this gives stage 1.35, fully falling 2. Halfway, with up at 1 and down at
        // 0.5, it is 1 + 0.175 + 0.5 = 1.675.
        pose = InAir(1 + 0.35f * up * (1 - down) + down, my.time).Finish(body);
        break;
      }
      case Mine::Lands: pose = Landing(my.time).Finish(body); break;
    }
    if (my.fading < my.fade) pose = Blend(my.left, pose, SmoothStep(0, my.fade, my.fading));
    // Keeps the blended pose, so a change in the middle of a fade starts from what was on show.
    return my.last = pose;
  }
};

struct Known {
  const char* name;
  float length;
  bool repeats;
  HumanPose (*at)(float time, const Humanoid& body);
};
const Known known[] = {
    {"idle", IdleSeconds, true, [](float t, const Humanoid& body) { return Idle(t).Finish(body); }},
    {"sit_down", SitSeconds, false, SittingDown},
    {"seated", 12, true, Seated},
    {"stand_up", StandUpSeconds, false, StandingUp},
    {"school_table", TableSeconds, true, AtTable},
    {"jump", JumpSeconds, false, [](float t, const Humanoid& body) { return Jumping(t).Finish(body); }},
    {"rise", 0.4f, false, [](float t, const Humanoid& body) { return Rising(t).Finish(body); }},
    {"fall", 0.8f, false, [](float t, const Humanoid& body) { return Falling(t).Finish(body); }},
    {"land", LandSeconds, false, [](float t, const Humanoid& body) { return Landing(t).Finish(body); }}};

// On the spot, at one speed: the floor moves, not the body.
struct Steps {
  const char* name;
  float speed;
};
constexpr Steps steps[] = {{"stroll", 0.7f}, {"walk", 1.4f}, {"fast_walk", 2}, {"jog", 3}, {"run", 5}, {"sprint", 8}};

// A gesture, with the face that goes with it.
struct WithFace final : BodyMotion {
  explicit WithFace(const Gesture& played) : gesture(played) {
    name = played.name;
    length = played.length;
    repeats = played.repeats;
  }
  // Only a reference: the gesture has to outlive the motion.
  const Gesture& gesture;
  // The face starts together with the motion. At needs no memory of its own, hence the null.
  std::unique_ptr<Memory> Begin(const Animator& animator) const override {
    FaceExpression::GoWith(animator.node(), name, length);
    return nullptr;
  }
  HumanPose At(const Moment& moment, Memory*) const override { return gesture.At(moment.time, moment.body); }
};

}  // namespace

Own<BodyMotion> MakeOnFeet() {
  auto made = Make<OnFeet>();
  made->name = "on_feet";
  return made;
}

Own<BodyMotion> MotionNamed(std::string_view name) {
  for (const Known& one : known) {
    if (name == one.name) return BodyMotion::Make(one.name, one.length, one.repeats, one.at);
  }
  for (const Steps& one : steps) {
    if (name != one.name) continue;
    // A cycle lasts as long as an adult's; a smaller body takes shorter steps in it.
    float length = 1 / Gait(one.speed, 0.92f).cyclesPerSecond;
    // The lambda outlives this call, so it holds copies. Speed goes with the root of the size
    // while the cycle keeps its length: at size 0.69 a walk of 1.4 becomes about 1.21.
    return BodyMotion::Make(one.name, length, true, [speed = one.speed, length](float time, const Humanoid& body) {
      return Gait(speed * std::sqrt(body.size / 0.92f), body.size).At(time / length).Finish(body);
    });
  }
  if (const Gesture* gesture = Gesture::Named(name)) return Make<WithFace>(*gesture);
  return {};
}

std::vector<std::string> MotionNames() {
  std::vector<std::string> names;
  for (const Known& one : known) names.push_back(one.name);
  for (const Steps& one : steps) names.push_back(one.name);
  for (const Gesture& gesture : Gesture::All()) names.push_back(gesture.name);
  return names;
}
