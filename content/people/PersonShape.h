#pragma once
#include <array>
#include <vector>

#include "content/people/Field.h"
#include "content/people/PersonLook.h"
#include "engine/animation/HumanBone.h"

// The solids that a person is made of, one for each thing worn, and the joints within. In the figure's own axes:
// x to its left, y up, z ahead, right-handed, metres before the model is fitted to its height. It stands in a
// T-pose, soles on the ground.
class PersonShape {
 public:
  explicit PersonShape(const PersonLook& look);

  const PersonLook look;
  float headScale;  // heads are large, and larger on small people
  float fit;        // what brings the finished model to its height

  float Head(Vector3 p) const;
  float Hair(Vector3 p) const;
  float Cap(Vector3 p) const;
  float Beard(Vector3 p) const;
  float Arm(Vector3 p) const;
  float Trousers(Vector3 p) const;
  float Skirt(Vector3 p) const;
  float Shirt(Vector3 p) const;
  float Shoe(Vector3 p) const;
  // Without the cuts at their ends.
  float WholeTrousers(Vector3 p) const;
  float WholeSkirt(Vector3 p) const;
  float WholeShirt(Vector3 p) const;
  float Any(Vector3 p) const;

  // Head, hair and face are described at a natural size first.
  Vector3 FromHead(Vector3 p) const { return Neck + (p - Neck) * headScale; }
  Vector3 ToHead(Vector3 p) const { return Neck + (p - Neck) / headScale; }
  float NaturalHead(Vector3 p) const;
  // Age bends the upper body: how far ahead it is at that height.
  float Stoop(float y) const;

  Vector3 Joint(HumanBone bone) const { return joints_[static_cast<size_t>(bone)]; }
  bool LongSleeves() const { return look.longSleeves || look.top >= PersonLook::Hood; }
  float SleeveEnd() const { return (LongSleeves() ? 0.590f : 0.300f) + armOut; }
  float armOut, legOut;  // how far broad shoulders and hips move the limbs

  static constexpr Vector3 Neck{0, 1.372f, -0.016f};
  static constexpr Vector3 Skull{0, 1.604f, -0.006f}, SkullSize{0.118f, 0.121f, 0.122f};
  static constexpr Vector3 Collar{0, 1.392f, -0.018f};
  static constexpr float SkirtHem = 0.430f;
  static Vector3 CollarWay() { return Vector3{0, 1, 0.26f}.Unit(); }

  struct Finger {
    Vector3 root, tip;
    float radius;
  };
  // Of the head at its natural size, in metres; shares for the sizes of nose, ears and eyes, and for how far the eyes
  // are open.
  struct Features {
    float jaw;
    Vector2 cheek;  // out, up
    float full;     // their radius
    Vector2 chin;   // up, radius
    float nose = 1, ears = 1, eyes = 1, open = 1;
    Vector3 noseSize;            // half of it
    float noseAt;                // up
    Vector2 eyeShape;            // shares of a usual one's width and height
    float eyeSlant;              // how much higher they are outside
    Vector3 brow;                // how high above the eye: inside, in the middle, outside
    float browWidth;             // half of it
    float lash;                  // how far it reaches beyond the eye
    float jowl = 0, bridge = 0;  // their radii
    float smile = 0;             // at rest: 1 is a whole one
  };
  const Features& features() const { return features_; }
  static const std::array<Finger, 4>& Fingers();
  static const std::array<Vector3, 3>& Thumb();

 private:
  static Features FeaturesOf(const PersonLook& look);
  void PlaceJoints();
  void GrowHair();
  float NaturalHair(Vector3 p) const;

  struct Lock {
    Vector3 points[3];
    float radii[3];
  };
  const Features features_;
  std::array<Vector3, HumanBoneCount> joints_;
  std::vector<Lock> locks_;
  std::vector<Vector4> curls_;  // place and radius
  float trunk_, arms_, legs_;
};
