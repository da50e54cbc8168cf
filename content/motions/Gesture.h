#pragma once
#include <string>

#include "content/motions/Hands.h"

// A gesture is a score: for each part of the body a line of targets, each reached between two times. Changes add
// up, so they may overlap and make arcs; joints read their line a little late, one after the other.
class Gesture {
 public:
  std::string name;
  float length = 0;
  bool repeats = false, seated = false;

  HumanPose At(float time, const Humanoid& body) const;
  // The same in two steps, for who puts the feet elsewhere in between.
  Posing PosingAt(float time) const;
  void Complete(float time, const Humanoid& body, HumanPose& pose, float share = 1) const;

  static std::span<const Gesture> All();
  static const Gesture* Named(std::string_view name);
  // The same for people who sit; none where it takes one's legs.
  const Gesture* Seated() const;

 private:
  enum Line { Bend, Lean, Turn, Nod, Tilt, Look, Up, Side, Weight, HipsPitch, HipsZ, HipsY, Meet, Tap, Heels, Lines };
  struct Change {
    float by, from, to;
  };
  using ArmValues = std::array<float, 29>;  // muscles of the arm, then of the fingers
  struct ArmChange {
    ArmValues by;
    float from, to;
  };
  struct Arm {
    ArmValues home{};
    std::vector<ArmChange> changes;
  };
  float Value(Line line, float time) const;
  ArmValues Target(size_t side, std::string_view pose, float strength) const;
  ArmValues ArmAt(size_t side, float time) const;
  float Within(float time) const;
  void Clasp(const Humanoid& body, float meet, HumanPose& pose) const;

  struct Reader;
  struct Scores;
  static const Scores& Read();
  static Gesture Read(std::string_view score, bool seated);
  void ReadArm(Reader& read, size_t side, float home, float rest);
  void ReadLine(Reader& read, Line line, float home, float rest);

  std::array<float, Lines> homes_{};
  std::array<std::vector<Change>, Lines> lines_;
  std::array<Arm, 2> arms_;
  float lag_ = 1;
  bool suitsBoth_ = false;
};
