#pragma once
#include "base/Random.h"
#include "tests/support/app/Wearer.h"

// Finds all that one can press, drag or use now, and does so with whatever the device has: a mouse, a finger, or a hand
// in the air.
class AnyHand {
 public:
  struct Spot {  // a pixel, or for a headset's hand a place
    Vector2 pixel;
    Vector3 place;
  };
  explicit AnyHand(Visitor& who) : who_(who) {}
  explicit AnyHand(Wearer& who) : who_(who), wearer_(&who) {}

  static std::vector<Node*> Controls();
  static std::vector<Node*> Things();
  static std::string PathOf(const Node& node);
  static Node* Named(const std::vector<Node*>& all, const std::string& path);
  std::optional<Spot> SpotOf(Node& node) const;  // where nothing lies over it

  bool Holds() const { return holds_; }
  void MoveTo(const Spot& spot);
  void Hold(bool on);
  void Press(int times = 1);
  void Slip(Random chance);  // a little, or far
  void Grip(bool on);        // with the fingers that take things, in a headset

 private:
  Visitor& who_;
  Wearer* wearer_ = nullptr;
  Spot at_{{300, 300}, {}};
  bool holds_ = false;
};
