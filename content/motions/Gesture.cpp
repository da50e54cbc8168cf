#include "content/motions/Gesture.h"

#include <charconv>

#include "content/motions/GestureScores.h"
#include "content/motions/Standing.h"
#include "engine/animation/RotationVector.h"

namespace {

constexpr std::string_view LineNames[] = {"bend", "lean", "turn",   "nod", "tilt", "look", "up",
                                          "side", "w",    "hpitch", "hz",  "hy",   "meet"};

// A change overshoots a little and settles.
float Settling(float from, float to, float time) {
  if (time <= to) return Glide(from, to, time);
  float after = time - to;
  return after > 1.5f ? 1 : 1 + 0.04f * std::exp(-6 * after) * Sine(2.2f * after);
}

}  // namespace

struct Gesture::Reader {
  std::string_view left;

  void Skip() {
    while (!left.empty() && (left[0] == ' ' || left[0] == ',')) left.remove_prefix(1);
  }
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
  // Calls `one` for each change of a line; those in brackets come again, later.
  template <class F>
  void Each(F one) {
    while (Skip(), !left.empty() && left[0] != ';') {
      if (!Eat("[")) {
        one(0.0f);
        continue;
      }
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

Gesture Gesture::Read(std::string_view score) {
  Gesture made;
  Reader read{score};
  made.name = read.Word();
  made.length = read.Number();
  read.Eat("home");
  auto [home, rest] = read.Span();
  if (read.Eat("lag")) made.lag_ = read.Number();
  read.Eat(":");

  while (read.Skip(), !read.left.empty()) {
    std::string_view word = read.Word();
    if (word == "R" || word == "L") {
      size_t side = word == "R";
      if (read.Eat("as R")) {
        made.arms_[side] = made.arms_[1];
        read.Eat(";");
        continue;
      }
      std::array<float, 29> last{};
      auto change = [&](const ArmPose& pose, float strength, float from, float to) {
        ArmChange next{{}, from, to};
        FingerValues fingers = FingersOf(pose.hand);
        for (size_t i = 0; i < 29; ++i) {
          float target = strength * (i < 9 ? pose.arm[i] : fingers[i - 9]);
          next.by[i] = target - last[i];
          last[i] = target;
        }
        made.arms_[side].push_back(next);
      };
      read.Each([&](float later) {
        const ArmPose& pose = ArmPoseNamed(read.Word());
        float strength = read.Eat("*") ? read.Number() : 1;
        auto [from, to] = read.Span();
        change(pose, strength, from + later, to + later);
      });
      change(ArmPoseNamed("rest"), 0, side ? home : home + 0.06f, side ? rest : rest + 0.07f);
      continue;
    }
    auto found = std::find(std::begin(LineNames), std::end(LineNames), word);
    Expect(found != std::end(LineNames), "A gesture's score has an unknown line: " + std::string(word));
    size_t line = static_cast<size_t>(found - std::begin(LineNames));
    const float atRest = line == Weight ? RestingWeight : 0;
    float last = atRest;
    read.Each([&](float later) {
      float target = read.Number();
      auto [from, to] = read.Span();
      made.lines_[line].push_back({target - last, from + later, to + later});
      last = target;
    });
    made.lines_[line].push_back({atRest - last, home - 0.05f, rest - 0.12f});
  }
  return made;
}

std::span<const Gesture> Gesture::All() {
  static const std::vector<Gesture> all = [] {
    std::vector<Gesture> read;
    for (const char* score : GestureScores) read.push_back(Read(score));
    return read;
  }();
  return all;
}

const Gesture* Gesture::Named(std::string_view name) {
  for (const Gesture& gesture : All()) {
    if (gesture.name == name) return &gesture;
  }
  return nullptr;
}

float Gesture::Value(Line line, float time) const {
  const bool plain = line == Up || line == Side || line == Weight || line == Meet;
  float value = 0;
  for (const Change& change : lines_[line]) {
    if (time > change.from)
      value += change.by * (plain ? Glide(change.from, change.to, time) : Settling(change.from, change.to, time));
  }
  return value;
}

std::array<float, 29> Gesture::ArmAt(int side, float time) const {
  // The shoulder goes first, the hand last; fingers also begin late in each change.
  static constexpr float late[] = {-0.03f, -0.03f, 0, 0, 0.02f, 0.035f, 0.05f, 0.075f, 0.075f, 0.06f};
  static constexpr size_t firstOf[] = {0, 2, 4, 5, 6, 7, 9}, endOf[] = {2, 4, 5, 6, 7, 9, 29};
  std::array<float, 29> values{};
  for (const ArmChange& change : arms_[static_cast<size_t>(side)]) {
    if (time < change.from - 0.08f) continue;
    for (size_t group = 0; group < 7; ++group) {
      float own = time - late[firstOf[group]] * lag_;
      float from = group == 6 ? Lerp(change.from, change.to, 0.25f) : change.from;
      if (own <= from) continue;
      float share = Settling(from, change.to, own);
      for (size_t i = firstOf[group]; i < endOf[group]; ++i) values[i] += change.by[i] * share;
    }
  }
  return values;
}

HumanPose Gesture::At(float time, const Humanoid& body) const {
  time = std::clamp(time, 0.0f, length);
  Posing p = Standing(time, RestingWeight + Value(Weight, time));
  p.Trunk(Value(Bend, time), Value(Lean, time), Value(Turn, time));
  p.Head(Value(Nod, time + 0.04f), Value(Tilt, time - 0.03f), Value(Look, time + 0.06f));
  p.Eyes(Value(Up, time + 0.12f), Value(Side, time + 0.14f));
  p.hips.pitch += Value(HipsPitch, time);
  p.hips.z += Value(HipsZ, time);
  p.hips.y += Value(HipsY, time);

  for (int side = 0; side < 2; ++side) {
    std::array<float, 29> arm = ArmAt(side, time);
    for (int i = 0; i < 9; ++i) p.Arm(side, i) += arm[static_cast<size_t>(i)];
    size_t fingers = static_cast<size_t>(side ? MuscleAt::RightFingers : MuscleAt::LeftFingers);
    for (size_t i = 0; i < 20; ++i) p.muscles[fingers + i] += arm[9 + i];
  }
  // The body balances what the arms do.
  std::array<float, 29> left = ArmAt(0, time - 0.05f), right = ArmAt(1, time - 0.05f);
  float up = right[ArmMuscle::ArmUp] - left[ArmMuscle::ArmUp],
        ahead = right[ArmMuscle::ArmForward] - left[ArmMuscle::ArmForward];
  float out = std::abs(right[ArmMuscle::ArmForward]) + std::abs(left[ArmMuscle::ArmForward]);
  p.Trunk(0, -4 * up, -7 * ahead);
  p.Head(0, 2 * up, 4 * ahead);
  p.hips.x -= 0.012f * up;
  p.hips.z -= 0.01f * out;
  p.hips.yaw -= 2 * ahead;

  HumanPose pose = p.Finish(body);
  if (float meet = Value(Meet, time); meet > 0.001f) Clasp(body, meet, pose);
  return pose;
}

// Brings the palms together, in the middle between them.
void Gesture::Clasp(const Humanoid& body, float meet, HumanPose& pose) const {
  using enum HumanBone;
  Humanoid::Figure figure;
  body.Unfold(pose, figure);
  auto palm = [&](int side) {
    size_t hand = static_cast<size_t>(LeftHand) + static_cast<size_t>(side);
    HumanBone middle = side ? RightMiddleProximal : LeftMiddleProximal;
    return body.Has(middle) ? (figure.places[hand] + figure.places[static_cast<size_t>(middle)]) * 0.5f
                            : figure.places[hand];
  };
  HumanBone chest = body.Has(UpperChest) ? UpperChest : body.Has(Chest) ? Chest : Spine;
  const Quaternion axes = figure.whole[static_cast<size_t>(chest)];
  const Vector3 middle = (palm(0) + palm(1)) * 0.5f;
  for (int side = 0; side < 2; ++side) {
    float out = side ? -1.0f : 1.0f;
    Vector3 goal = middle + axes * Vector3{out * 0.0215f, -out * 0.008f, 0} * body.size;
    size_t hand = static_cast<size_t>(LeftHand) + static_cast<size_t>(side);
    size_t lower = static_cast<size_t>(LeftLowerArm) + static_cast<size_t>(side),
           upper = static_cast<size_t>(LeftUpperArm) + static_cast<size_t>(side);
    Vector3 wrist = figure.places[hand] + (goal - palm(side)) * meet;
    ReachFor(body, figure, side, wrist, figure.places[lower] - figure.places[upper], true);
    FromArm(figure.turns, side, pose);
  }
}
