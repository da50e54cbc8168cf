/*
 * Decides which bones move a place on the model, as at most four bones whose weights add up to
 * one. WeightsAt divides a whole between arm, leg and trunk, or sends it up the neck for parts of
 * the head. Each portion runs down a chain of joints whose gates open along the limb, and Sharing
 * gathers what the joints keep. The gates sit at the joints that PersonShape places, so moving one
 * there means moving it here.
 */
#include "content/people/PersonParts.h"

using Field::Step;

namespace {

using enum HumanBone;

// Left and right limb bones are neighbours in HumanBone; those of the hands are fifteen apart, as
// a whole hand lies between them.
HumanBone Sided(HumanBone left, bool right, int apart = 1) {
  return static_cast<HumanBone>(static_cast<int>(left) + (right ? apart : 0));
}

// Not the distance to bones but soft gates along the chain: a joint keeps what passed its own gate and not the next.
struct Sharing {
  std::array<float, HumanBoneCount> shares{};
  void Add(HumanBone bone, float share) { shares[static_cast<size_t>(bone)] += share; }

  // One portion on its way outwards. With a rest of 1 and a gate of 0.25, the present bone keeps
  // 0.75 and the next one goes on with 0.25.
  struct Chain {
    Sharing& sharing;
    HumanBone bone;
    float rest;
    void Pass(HumanBone next, float gate) {
      sharing.Add(bone, rest * (1 - gate));
      bone = next;
      rest *= gate;
    }
    // The last bone gets what is left when the chain goes out of scope, so nothing of the portion
    // is lost. Largest must not be called before that.
    ~Chain() { sharing.Add(bone, rest); }
  };

  // Unused places keep bone 0 with weight 0. Shares of 0.5, 0.3, 0.1, 0.06 and 0.04 lose the last,
  // and the first becomes 0.5 / 0.96, about 0.52. At least one share must exceed 0.001, or the sum
  // is zero; WeightsAt hands out a whole or more.
  PersonParts::Skinned Largest() const {
    PersonParts::Skinned skinned;
    std::array<float, HumanBoneCount> left = shares;
    float sum = 0;
    for (size_t i = 0; i < 4; ++i) {
      size_t most = static_cast<size_t>(std::max_element(left.begin(), left.end()) - left.begin());
      if (left[most] <= 0.001f) break;
      skinned.bones[i] = static_cast<uint8_t>(most);
      skinned.weights[i] = left[most];
      sum += left[most];
      left[most] = 0;
    }
    for (float& weight : skinned.weights) weight /= sum;
    return skinned;
  }
};

void ShareArm(const PersonShape& shape, Vector3 p, float part, Sharing& sharing) {
  const bool right = p.x < 0;
  const Vector3 at{std::abs(p.x) - shape.armOut, p.y, p.z};
  Sharing::Chain chain{sharing, Sided(LeftUpperArm, right), part};
  // At the elbow itself the gate is half open, and it blends over 55 mm to either side.
  chain.Pass(Sided(LeftLowerArm, right), Step(-0.055f, 0.055f, at.x - 0.385f));
  chain.Pass(Sided(LeftHand, right), Step(-0.028f, 0.028f, at.x - 0.615f));

  const auto& thumb = PersonShape::Thumb();
  float toThumb = std::min(Field::Capsule(at, thumb[0], thumb[1], 0.015f, 0.013f),
                           Field::Capsule(at, thumb[1], thumb[2], 0.013f, 0.0105f));
  float toRest = Field::Ellipsoid(at, {0.668f, 1.298f, -0.011f}, {0.054f, 0.0195f, 0.046f});
  size_t nearest = 0;
  float least = 1;
  for (size_t i = 0; i < 4; ++i) {
    const PersonShape::Finger& finger = PersonShape::Fingers()[i];
    toRest = std::min(toRest, Field::Capsule(at, finger.root, finger.tip, finger.radius, finger.radius));
    // Behind the knuckle this stays 0, so a place on the palm is compared with the finger's root
    // and not with a line drawn backwards.
    float along = std::max((at.x - finger.root.x) / (finger.tip.x - finger.root.x), 0.0f);
    float off = std::abs(at.z - Lerp(finger.root.z, finger.tip.z, along));
    if (off < least) {
      least = off;
      nearest = i;
    }
  }
  // The palm counts among the rest, so a place goes to the thumb only where the thumb is nearer
  // than palm and fingers.
  if (toThumb < toRest) {
    Vector3 way = (thumb[2] - thumb[0]).Unit();
    float along = Dot(at - thumb[0], way);
    int bone = 0;
    // Lengths along the straight line from the thumb's first point to its last, about where its
    // three joints lie.
    for (float joint : {0.0f, 0.040f, 0.072f}) {
      chain.Pass(Sided(static_cast<HumanBone>(static_cast<int>(LeftThumbProximal) + bone++), right, 15),
                 Step(-0.010f, 0.010f, along - joint));
    }
    return;
  }
  const PersonShape::Finger& finger = PersonShape::Fingers()[nearest];
  float length = finger.tip.x - finger.root.x;
  int bone = static_cast<int>(LeftIndexProximal) + static_cast<int>(nearest) * 3;
  // The gates are 0.13 of the finger's length to either side. A place well before the knuckle
  // fails the first one and stays with the hand.
  for (float joint : {0.0f, 0.42f, 0.72f}) {
    chain.Pass(Sided(static_cast<HumanBone>(bone++), right, 15),
               Step(-0.13f, 0.13f, (at.x - finger.root.x) / length - joint));
  }
}

void ShareLeg(Vector3 p, float part, Sharing& sharing) {
  // Between the thighs the change from left to right is sharp, 22 mm to either side; from 0.80 up
  // to 0.90 it widens to 105 mm, where both legs meet in the seat.
  float width = Lerp(0.022f, 0.105f, Clamp01((p.y - 0.80f) / 0.1f)), left = Step(-width, width, p.x);
  for (bool right : {false, true}) {
    Sharing::Chain chain{sharing, Sided(LeftUpperLeg, right), part * (right ? 1 - left : left)};
    chain.Pass(Sided(LeftLowerLeg, right), Step(-0.06f, 0.06f, 0.485f - p.y));
    chain.Pass(Sided(LeftFoot, right), Step(-0.03f, 0.03f, 0.105f - p.y));
    chain.Pass(Sided(LeftToes, right), p.y < 0.2f ? Step(0.055f, 0.115f, p.z) : 0);
  }
}

// A skirt is stretched between both legs, and its hem hangs over the knees of who sits. In front it is wider than the
// legs, and keeps a little to the hips: when a thigh rises, this pulls the cloth down onto it, and the hem to the
// shins.
void ShareSkirt(Vector3 p, float part, Sharing& sharing) {
  constexpr float Width = 0.07f, Falls = 0.055f, HemFalls = 0.045f, Knee = 0.485f;
  // At a height of 0.6675 the thigh term is 0.5, so well in front the hips keep 0.055 * 0.5, about
  // 0.028. Towards the back the whole term fades to nothing.
  const float left = Step(-Width, Width, p.x), hangs = Step(-0.045f, 0.045f, Knee - p.y),
              thigh = Clamp01((0.85f - p.y) / (0.85f - Knee)) * (1 - hangs), hem = Step(-0.01f, 0.045f, Knee - p.y),
              falls = Step(-0.02f, 0.06f, p.z) * (Falls * thigh + HemFalls * hem);
  sharing.Add(Hips, part * falls);
  for (bool right : {false, true}) {
    // What the hips took is removed first, so hips and legs together still make up the part.
    const float leg = part * (1 - falls) * (right ? 1 - left : left);
    sharing.Add(Sided(LeftUpperLeg, right), leg * (1 - hangs));
    sharing.Add(Sided(LeftLowerLeg, right), leg * hangs);
  }
}

}  // namespace

PersonParts::Skinned PersonParts::WeightsAt(const PersonShape& shape, Vector3 p, Moves moves) {
  Sharing sharing;
  if (moves == Moves::WithHead) {
    // The gates below are heights at the head's natural size, so the place is brought there first.
    p = shape.ToHead(p);
    // A place further ahead counts as higher: the chin goes with the head while the nape at the
    // same height still follows the neck.
    float slant = p.y + 0.25f * p.z;
    {
      // The braces end the chain, whose destructor adds the last share, before Largest reads the
      // sums.
      Sharing::Chain chain{sharing, UpperChest, 1};
      chain.Pass(Neck, Step(1.33f, 1.385f, slant));
      chain.Pass(Head, Step(1.385f, 1.455f, slant));
    }
    return sharing.Largest();
  }
  float out = std::abs(p.x) - shape.armOut;
  // The slant leaves the armpit to the chest.
  float arm = p.y > 1.1f ? Step(-0.062f, 0.062f, out - 0.150f + (p.y < 1.298f ? 0.42f : 0.10f) * (p.y - 1.298f)) : 0;
  // Closed above 0.97 and fully open below 0.81. Arms begin above 1.1, so no place belongs to
  // both.
  float leg = Step(-0.085f, 0.075f, 0.885f - p.y);
  if (arm > 0) ShareArm(shape, p, arm, sharing);
  if (leg > 0 && moves == Moves::WithSkirt)
    ShareSkirt(p, leg, sharing);
  else if (leg > 0)
    ShareLeg(p, leg, sharing);
  float trunk = std::max(1 - arm - leg, 0.0f), neck = Step(1.33f, 1.385f, p.y + 0.25f * p.z);
  // The shoulder takes up to three quarters of the trunk's portion high on the outside, and gives
  // way towards the neck.
  float shoulder = 0.75f * Step(0.04f, 0.13f, std::abs(p.x)) * Step(1.22f, 1.29f, p.y) * (1 - neck);
  sharing.Add(Sided(LeftShoulder, p.x < 0), trunk * shoulder);
  {
    Sharing::Chain chain{sharing, Hips, trunk * (1 - shoulder)};
    chain.Pass(Spine, Step(0.95f, 1.05f, p.y));
    chain.Pass(Chest, Step(1.05f, 1.16f, p.y));
    chain.Pass(UpperChest, Step(1.15f, 1.27f, p.y));
    // Half at most, so cloth around the neck still holds to the upper chest when the neck bends.
    chain.Pass(Neck, neck / 2);
  }
  return sharing.Largest();
}
