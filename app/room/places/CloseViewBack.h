#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "engine/scene/Component.h"

// The way out of whatever has the view for itself, a picture from close by or a tool: "Back", always at the lower left.
// With `Show` it has a canvas of its own and hears Escape; it ends with its node.
class CloseViewBack final : public Component {
 public:
  static CloseViewBack& Show(const Action<>& back);
  // For a view that has a canvas and keys: the button alone, on a node as large as the screen.
  static Quelt::UI::QueltButton& AddTo(Node& screen, std::string_view key, const Action<>& back,
                                       std::string_view tip = {});
  void OnFrame() override;

 private:
  Action<> back_;
};
