/*
 * Reads gestures from short texts and plays them as poses. Each text becomes, for every line of
 * the body and for each arm, a home value and a list of changes stored as differences; the value
 * at a time is the home plus the share of each change done by then. All texts are read once, on
 * first use, and the lookups hand out pointers into that store. A pose takes three steps in a
 * fixed order: PosingAt adds the gesture to a standing or sitting body, Finish turns that into a
 * HumanPose, and Complete corrects the hands on the result.
 */
#include "content/motions/Gesture.h"

#include <charconv>

#include "content/motions/GestureScores.h"
#include "content/motions/Seat.h"
#include "content/motions/Standing.h"
#include "engine/animation/RotationVector.h"

namespace {

// In the order of the enum Line, because Read casts the index of the name found here straight to a
// Line.
constexpr std::string_view LineNames[] = {"bend", "lean",   "turn", "nod", "tilt", "look", "up",   "side",
                                          "w",    "hpitch", "hz",   "hy",  "meet", "tap",  "heels"};

// A change overshoots a little and settles.
float Settling(float from, float to, float time) {
  if (time <= to) return Glide(from, to, time);
  float after = time - to;
  // The sine is 0 at the end of the glide, so the overshoot joins without a jump. By 1.5 seconds
  // it has faded to almost nothing and can be cut off.
  return after > 1.5f ? 1 : 1 + 0.04f * std::exp(-6 * after) * Sine(2.2f * after);
}

// The place on which each hand rests while somebody sits.
const char* RestOf(size_t side) { return side ? "thigh" : "thigh_far"; }

}  // namespace

// A cursor over one score: each method takes what it reads off the front of left. It only views
// the text, which must outlive it.
struct Gesture::Reader {
  std::string_view left;

  void Skip() {
    while (!left.empty() && (left[0] == ' ' || left[0] == ',')) left.remove_prefix(1);
  }
  // Compares only the beginning of the text, not a whole word. Spaces and commas before it are
  // gone even when the answer is false.
  bool Eat(std::string_view word) {
    Skip();
    if (!left.starts_with(word)) return false;
    left.remove_prefix(word.size());
    return true;
  }
  std::string_view Word() {
    Skip();
    size_t end = left.find_first_of(" *:;,]~+");
    std::string_view word = left.substr(0, end);
    left.remove_prefix(word.size());
    return word;
  }
  float Number() {
    Skip();
    float value = 0;
    // from_chars takes ".9" and "-3" but no leading plus, so callers eat a "+" themselves.
    auto [end, error] = std::from_chars(left.data(), left.data() + left.size(), value);
    Expect(error == std::errc(), "A gesture's score has no number at: " + std::string(left));
    left.remove_prefix(static_cast<size_t>(end - left.data()));
    return value;
  }
  std::pair<float, float> Span() {
    float from = Number();
    Expect(Eat("~"), "A gesture's score has no time at: " + std::string(left));
    return {from, Number()};
  }
  // After a value: no time follows.
  bool EndsHere() const { return left.empty() || left[0] == ',' || left[0] == ';'; }
  // Calls `one` for each change of a line; those in brackets come again, later.
  template <class F>
  void Each(F one) {
    // `one` has to consume its change on every call, or this loop would not end.
    while (Skip(), !left.empty() && left[0] != ';') {
      if (!Eat("[")) {
        one(0.0f);
        continue;
      }
      // The count and the delay stand behind the bracket, so they are read first and the inside is
      // then read again for each round. "[wave_in .64~.9, wave_out .9~1.18]x2+.56" calls with 0
      // and then 0.56, which puts the second wave_in at 1.2~1.46.
      const std::string_view start = left;
      size_t end = left.find(']');
      left = left.substr(end + 1);
      Eat("x");
      int times = static_cast<int>(Number());
      Eat("+");
      float later = Number();
      const std::string_view after = left;
      for (int i = 0; i < times; ++i) {
        left = start.substr(0, end);
        while (Skip(), !left.empty()) one(later * static_cast<float>(i));
      }
      left = after;
    }
    Eat(";");
  }
};

// The words before the colon are optional but must keep this order. Without "home", a gesture of
// 3.6 seconds goes home from 2.7 to 3.5. A loop is home 0.7 seconds before its end, so the
// overshoot has died away when it starts over.
Gesture Gesture::Read(std::string_view score, bool seated) {
  Gesture made;
  Reader read{score};
  made.name = read.Word();
  made.repeats = read.Eat("loop");
  made.length = made.repeats ? IdleSeconds : read.Number();
  made.suitsBoth_ = read.Eat("sits");
  made.seated = read.Eat("seat") || seated;
  float home = made.length - (made.repeats ? 1.7f : 0.9f), rest = made.length - (made.repeats ? 0.7f : 0.1f);
  if (read.Eat("home")) std::tie(home, rest) = read.Span();
  if (read.Eat("lag")) made.lag_ = read.Number();
  read.Eat(":");
  made.homes_[Weight] = RestingWeight;
  // Needs seated to be set already, since Target picks the resting pose by it.
  for (size_t side = 0; side < 2; ++side) made.arms_[side].home = made.Target(side, "rest", 1);

  while (read.Skip(), !read.left.empty()) {
    std::string_view word = read.Word();
    if (word == "R" || word == "L") {
      made.ReadArm(read, word == "R", home, rest);
      continue;
    }
    auto found = std::ranges::find(LineNames, word);
    Expect(found != std::end(LineNames), "A gesture's score has an unknown line: " + std::string(word));
    made.ReadLine(read, static_cast<Line>(found - std::begin(LineNames)), home, rest);
  }
  return made;
}

// A pose of an arm, or so much of the way to it.
Gesture::ArmValues Gesture::Target(size_t side, std::string_view name, float strength) const {
  auto values = [](const ArmPose& pose) {
    const FingerValues fingers = FingersOf(pose.hand);
    ArmValues all{};
    std::ranges::copy(pose.arm, all.begin());
    std::ranges::copy(fingers, all.begin() + 9);
    return all;
  };
  const ArmValues rest = values(ArmPoseNamed(seated ? RestOf(side) : "rest"));
  if (name == "rest") return rest;
  // "home" is where this arm's own line begins, which differs from "rest" if the line opens with a
  // pose without a time.
  ArmValues target = name == "home" ? arms_[side].home : values(ArmPoseNamed(name));
  for (size_t i = 0; i < target.size(); ++i) target[i] = Lerp(rest[i], target[i], strength);
  return target;
}

void Gesture::ReadArm(Reader& read, size_t side, float home, float atRest) {
  Arm& arm = arms_[side];
  // The right arm must have been read by now, so "L as R" stands after the line of R.
  if (read.Eat("as R")) {
    const float later = read.Eat("+") ? read.Number() : 0;
    const ArmValues rest = arm.home, other = Target(1, "rest", 1);
    arm = arms_[1];
    // Seated, the two arms rest in different poses. The first change is corrected by that
    // difference and the last one the other way, so the left arm still reaches the right one's
    // targets but starts and ends at its own rest.
    if (arm.home == other && !arm.changes.empty()) {  // it begins and ends where it rests itself
      for (size_t i = 0; i < rest.size(); ++i) {
        arm.changes.front().by[i] -= rest[i] - other[i];
        arm.changes.back().by[i] += rest[i] - other[i];
      }
      arm.home = rest;
    }
    for (ArmChange& change : arm.changes) {
      change.from += later;
      change.to += later;
    }
    read.Eat(";");
    return;
  }
  ArmValues last = arm.home;
  auto change = [&](const ArmValues& target, float from, float to) {
    ArmChange next{{}, from, to};
    for (size_t i = 0; i < target.size(); ++i) next.by[i] = target[i] - last[i];
    last = target;
    arm.changes.push_back(next);
  };
  read.Each([&](float later) {
    const std::string_view name = read.Word();
    const float strength = read.left.starts_with('*') && read.Eat("*") ? read.Number() : 1;
    const ArmValues target = Target(side, name, strength);
    // Belongs at the front of the line: changes stored before it would still count from the old
    // home.
    if (read.EndsHere()) {
      arm.home = last = target;
      return;
    }
    auto [from, to] = read.Span();
    change(target, from + later, to + later);
  });
  // The left arm sets off and arrives slightly after the right one, so they don't drop in step.
  change(arm.home, side ? home : home + 0.06f, side ? atRest : atRest + 0.07f);
}

void Gesture::ReadLine(Reader& read, Line line, float home, float rest) {
  float last = homes_[line];
  read.Each([&](float later) {
    const float target = read.Number();
    if (read.EndsHere()) {
      homes_[line] = last = target;
      return;
    }
    auto [from, to] = read.Span();
    // Only the difference is stored. "nod 4 .1~.5, -2 .9~1.4, 3 1.4~1.9" gives 4, -6 and 5, and
    // the way home adds -3, so the sum is 0 again.
    lines_[line].push_back({target - last, from + later, to + later});
    last = target;
  });
  lines_[line].push_back({homes_[line] - last, home - 0.05f, rest - 0.12f});
}

struct Gesture::Scores {
  std::vector<Gesture> all, seated;
};

const Gesture::Scores& Gesture::Read() {
  // Built on the first call and never changed afterwards, so pointers and spans into it stay
  // valid.
  static const Scores scores = [] {
    Scores read;
    for (const char* score : GestureScores) {
      read.all.push_back(Read(score, false));
      // Read anew rather than copied, because the differences depend on the pose in which the arms
      // rest.
      if (read.all.back().suitsBoth_) read.seated.push_back(Read(score, true));
    }
    return read;
  }();
  return scores;
}

std::span<const Gesture> Gesture::All() { return Read().all; }

const Gesture* Gesture::Named(std::string_view name) {
  const auto found = std::ranges::find(Read().all, name, &Gesture::name);
  return found == Read().all.end() ? nullptr : &*found;
}

// Gives null for a gesture marked neither "seat" nor "sits".
const Gesture* Gesture::Seated() const {
  if (seated) return this;
  const auto found = std::ranges::find(Read().seated, name, &Gesture::name);
  return found == Read().seated.end() ? nullptr : &*found;
}

float Gesture::Value(Line line, float time) const {
  // These lines get no overshoot; a Meet above 1 would push the palms past their goal in Clasp.
  const bool plain = line == Up || line == Side || line == Weight || line == Meet;
  float value = homes_[line];
  for (const Change& change : lines_[line]) {
    if (time > change.from)
      value += change.by * (plain ? Glide(change.from, change.to, time) : Settling(change.from, change.to, time));
  }
  return value;
}

Gesture::ArmValues Gesture::ArmAt(size_t side, float time) const {
  // The shoulder goes first, the hand last; fingers also begin late in each change.
  static constexpr float late[] = {-0.03f, -0.03f, 0, 0, 0.02f, 0.035f, 0.05f, 0.075f, 0.075f, 0.06f};
  static constexpr size_t firstOf[] = {0, 2, 4, 5, 6, 7, 9}, endOf[] = {2, 4, 5, 6, 7, 9, 29};
  ArmValues values = arms_[side].home;
  for (const ArmChange& change : arms_[side].changes) {
    // The shoulder leads by 0.03 * lag_, so this margin cuts nothing off as long as lag_ stays
    // below about 2.6.
    if (time < change.from - 0.08f) continue;
    for (size_t group = 0; group < 7; ++group) {
      float own = time - late[firstOf[group]] * lag_;
      // Fingers wait for a quarter of the change: in one from 0.4 to 0.8 they start at 0.5, plus
      // their lateness.
      float from = group == 6 ? Lerp(change.from, change.to, 0.25f) : change.from;
      if (own <= from) continue;
      float share = Settling(from, change.to, own);
      for (size_t i = firstOf[group]; i < endOf[group]; ++i) values[i] += change.by[i] * share;
    }
  }
  return values;
}

float Gesture::Within(float time) const {
  // The floor also brings negative times into the loop: with a length of 12, -0.5 becomes 11.5.
  // Other gestures hold their first and last moment.
  return repeats ? time - length * std::floor(time / length) : std::clamp(time, 0.0f, length);
}

Posing Gesture::PosingAt(float time) const {
  time = Within(time);
  Posing p = seated ? Sitting(time, true) : Standing(time, Value(Weight, time));
  p.Trunk(Value(Bend, time), Value(Lean, time), Value(Turn, time));
  p.Head(Value(Nod, time + 0.04f), Value(Tilt, time - 0.03f), Value(Look, time + 0.06f));
  // Reading ahead in time makes the eyes lead the head, and the head's nod and look lead the
  // trunk. Past the end of a loop this still fits, as everything is home by then.
  p.Eyes(Value(Up, time + 0.12f), Value(Side, time + 0.14f));
  p.hips.pitch += Value(HipsPitch, time);

  for (size_t side = 0; side < 2; ++side) {
    const ArmValues arm = ArmAt(side, time);
    for (int i = 0; i < 9; ++i) p.Arm(static_cast<int>(side), i) += arm[static_cast<size_t>(i)];
    size_t fingers = static_cast<size_t>(side ? MuscleAt::RightFingers : MuscleAt::LeftFingers);
    for (size_t i = 0; i < 20; ++i) p.muscles[fingers + i] += arm[9 + i];
  }
  // The body balances what the arms do.
  ArmValues left = ArmAt(0, time - 0.05f), right = ArmAt(1, time - 0.05f);
  if (seated) {
    const ArmValues leftRest = Target(0, "rest", 1), rightRest = Target(1, "rest", 1);
    // Hands lying on the thighs should not tilt the body, so only what goes beyond the rest
    // counts.
    for (size_t i = 0; i < 9; ++i) left[i] -= leftRest[i], right[i] -= rightRest[i];
  }
  const float up = right[ArmMuscle::ArmUp] - left[ArmMuscle::ArmUp],
              ahead = right[ArmMuscle::ArmForward] - left[ArmMuscle::ArmForward];
  p.Trunk(0, -4 * up, -7 * ahead);
  p.Head(0, 2 * up, 4 * ahead);
  // The lines for heels, tap, hz and hy have no effect on somebody who sits.
  if (seated) return p;

  p.hips.x -= 0.012f * up;
  p.hips.z -= 0.01f * (std::abs(right[ArmMuscle::ArmForward]) + std::abs(left[ArmMuscle::ArmForward]));
  p.hips.yaw -= 2 * ahead;
  // Rising on the toes carries the hips up and forward: 24 degrees give a sine of 0.41, so 0.045
  // up and 0.041 ahead.
  const float heels = Value(Heels, time), lifted = std::sin(heels * ToRadians);
  p.hips.z += Value(HipsZ, time) + 0.1f * lifted;
  p.hips.y += Value(HipsY, time) + 0.11f * lifted;
  for (Posing::Foot& foot : p.feet) foot.pitch += heels;
  p.feet[1].pitch -= Value(Tap, time);
  return p;
}

void Gesture::Complete(float time, const Humanoid& body, HumanPose& pose, float share) const {
  // Comes before KeepOffThighs, which so gets the arms as Clasp leaves them.
  if (float meet = Value(Meet, Within(time)) * share; meet > 0.001f) Clasp(body, meet, pose);
  if (seated) KeepOffThighs(body, pose);
}

HumanPose Gesture::At(float time, const Humanoid& body) const {
  HumanPose pose = PosingAt(time).Finish(body);
  Complete(time, body, pose);
  return pose;
}

// Brings the palms together, in the middle between them.
void Gesture::Clasp(const Humanoid& body, float meet, HumanPose& pose) const {
  using enum HumanBone;
  Humanoid::Figure figure;
  body.Unfold(pose, figure);
  auto palm = [&](int side) {
    // Relies on each right bone following its left one directly in HumanBone.
    size_t hand = static_cast<size_t>(LeftHand) + static_cast<size_t>(side);
    HumanBone middle = side ? RightMiddleProximal : LeftMiddleProximal;
    return body.Has(middle) ? (figure.places[hand] + figure.places[static_cast<size_t>(middle)]) * 0.5f
                            : figure.places[hand];
  };
  HumanBone chest = body.Has(UpperChest) ? UpperChest : body.Has(Chest) ? Chest : Spine;
  const Quaternion axes = figure.whole[static_cast<size_t>(chest)];
  // Taken before the loop, so that both hands aim at the same point even after the first has been
  // moved.
  const Vector3 middle = (palm(0) + palm(1)) * 0.5f;
  for (int side = 0; side < 2; ++side) {
    float out = side ? -1.0f : 1.0f;
    Vector3 goal = middle + axes * Vector3{out * 0.0215f, -out * 0.008f, 0} * body.size;
    size_t hand = static_cast<size_t>(LeftHand) + static_cast<size_t>(side);
    size_t lower = static_cast<size_t>(LeftLowerArm) + static_cast<size_t>(side),
           upper = static_cast<size_t>(LeftUpperArm) + static_cast<size_t>(side);
    // The wrist is moved by what the palm lacks to its goal; meet is the share of that way, so 0.5
    // brings the palms halfway.
    Vector3 wrist = figure.places[hand] + (goal - palm(side)) * meet;
    ReachFor(body, figure, side, wrist, figure.places[lower] - figure.places[upper], true);
    FromArm(figure.turns, side, pose);
  }
}
