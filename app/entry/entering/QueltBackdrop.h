#pragma once
#include "base/Task.h"
#include "engine/interface/Box.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// A picture that comes with the program and fills its whole box, whatever the shape of that is. Read beside the main
// thread, and faded in.
class QueltBackdrop final : public Component, public SizeHandler {
 public:
  static constexpr std::string_view Studio = "QUELT/Pictures/Studio";
  std::string path{Studio};

  void Prepare();  // before it is first seen
  void OnCreate() override { Prepare(); }
  void OnEnable() override { OnResized(); }
  void OnResized() override;

 private:
  Task<> Bring();
  Live<bool> asked_;
};

}  // namespace Quelt::UI
