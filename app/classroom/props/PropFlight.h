#pragma once
#include <functional>
#include <span>

#include "engine/physics/Physics.h"
#include "engine/scene/Node.h"

class LineRenderer;

// How something flies that is thrown: the speed that takes it to a place, and the line that shows its way there.
class PropFlight final : public Component {
 public:
  static constexpr size_t Points = 40;
  static constexpr float Slice = 0.05f;  // seconds between two of them
  using Passes = std::function<bool(const Collider&)>;

  // Comes down at this angle. What is too far away falls short; what is too steep is thrown towards it.
  static Vector3 Solve(Vector3 from, Vector3 to, float entryDegrees, float fastest);
  // The nearest hit that isn't passed, at least that far away; none where nothing is met.
  static const Physics::Hit* Nearest(std::span<const Physics::Hit> hits, const Passes& passes, float least = 0);

  void Show(Vector3 from, Vector3 velocity, const Passes& passes);
  void Hide();
  void OnCreate() override;

 private:
  Ref<LineRenderer> line_;
};
