#pragma once
#include "app/making/inspector/PropertyTab.h"

class TextField;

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
  void AddNumbers(Node& parent, std::string_view key, std::string_view shapes, int count, std::function<Axes()> read,
                  std::function<void(Props&, Axes)> write);
  void Choose(int shape);
  void Turn();
  void Fit();
  void Reset();

  bool Is(std::string_view shapes) const;  // any of them, as in "box ramp"
  Bounds Shape() const;                    // in its own measure
  Vector3 Across() const;                  // metres of one unit of it
  static void Take(Props& props, const Bounds& box);
  static int RampOf(const Node& thing);
};

}  // namespace Quelt::Creator
