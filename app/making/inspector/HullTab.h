#pragma once
#include "app/making/inspector/PropertyTab.h"

namespace Quelt::Creator {

// The shape of a thing for whoever bumps into it: as it is built, or one that its makers choose, with its middle and
// its size in metres.
class HullTab final : public PropertyTab {
 public:
  std::string_view Id() const override { return "collider"; }
  std::string_view TitleKey() const override { return "object.tab.collider"; }
  int Place() const override { return 15; }
  bool Applies(const RuntimeMadeObject& object) const override;

 private:
  using Axes = std::array<float, 3>;
  void AddRows() override;
  void AddNumbers(Node& parent, std::string_view key, std::string_view shapes, int count,
                  std::function<Axes(const Thing&)> read, std::function<void(const Thing&, Props&, const Axes&)> write);
  void Choose(int shape);
  void Turn();
  void Fit();
  void Reset();

  bool Is(std::string_view shapes) const;     // any of them, as in "box ramp"
  static Bounds Shape(const Thing& thing);    // in its own measure
  static Vector3 Across(const Thing& thing);  // metres of one unit of it
  static void Take(Props& props, const Bounds& box);
};

}  // namespace Quelt::Creator
