#pragma once
#include <optional>
#include <string>

#include "engine/scene/Node.h"

namespace Quelt::Creator {

// Moves the body of a character: it stands, walks as fast as it is carried over the ground, and plays gestures.
class QueltMotion final : public Component {
 public:
  enum Slot { Standing, Walking, Running, Talking };
  struct Options {
    bool upperBody = false;
    std::optional<double> start = {};  // of the room's clock: it has begun elsewhere
    float speed = 1;
  };
  static QueltMotion& Of(Node& body) { return body.Need<QueltMotion>(); }
  static double Now();  // the clock that the room shares

  float speed = 0;  // over the ground, in metres a second
  float walkPace = 1.35f, runPace = 3;
  bool talking = false;

  void SetBase(Slot slot, const std::string& motion);
  void Play(const std::string& motion, Options options);

  void OnCreate() override;
  void OnFrame() override;

 private:
  std::string standing_;
  double talksAgain_ = 0;
};

}  // namespace Quelt::Creator
