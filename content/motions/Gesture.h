#pragma once
#include <string>

#include "content/motions/Hands.h"

// A gesture is a score: for each part of the body a line of targets, each reached between two times. Changes add
// up, so they may overlap and make arcs; joints read their line a little late, one after the other.
class Gesture {
 public:
  std::string name;
  float length = 0;
  HumanPose At(float time, const Humanoid& body) const;

  static std::span<const Gesture> All();
  static const Gesture* Named(std::string_view name);

 private:
  enum Line { Bend, Lean, Turn, Nod, Tilt, Look, Up, Side, Weight, HipsPitch, HipsZ, HipsY, Meet, Lines };
  struct Change {
    float by, from, to;
  };
  struct ArmChange {
    std::array<float, 29> by;  // muscles of the arm, then of the fingers
    float from, to;
  };
  float Value(Line line, float time) const;
  std::array<float, 29> ArmAt(int side, float time) const;
  void Clasp(const Humanoid& body, float meet, HumanPose& pose) const;

  struct Reader;
  static Gesture Read(std::string_view score);

  std::array<std::vector<Change>, Lines> lines_;
  std::array<std::vector<ArmChange>, 2> arms_;
  float lag_ = 1;
};
