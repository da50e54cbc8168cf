#pragma once
#include "base/Task.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A picture that comes with the program and fills its whole box, whatever the shape of that is. Read beside the main
// thread, and faded in.
class QueltBackdrop final : public Component, public SizeHandler {
 public:
  static constexpr std::string_view Studio = "QUELT/Pictures/Studio";
  std::string path{Studio};
  float side = 0.5f;  // what stays in a narrow box: 0 the left end, 1 the right one
  float whole = 0;    // so much at the left end is seen as a whole, or not at all

  void Prepare();  // before it is first seen
  void OnCreate() override { Prepare(); }
  void OnEnable() override { OnResized(); }
  void OnResized() override;

 private:
  Task<> Bring();
  Live<bool> asked_;
};

}  // namespace Quelt::UI
