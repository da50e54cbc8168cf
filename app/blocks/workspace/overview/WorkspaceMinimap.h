#pragma once
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/graphics/Graphic.h"

// A small map of the page: its blocks and the part that is in view, which follows the pointer. Whether it is open is
// remembered on this device.
class WorkspaceMinimap final : public Component {
 public:
  static constexpr std::string_view PrefsKey = "cobblenew_minimap_visible";
  static void AttachTo(Workspace& workspace);
  void Toggle();

 private:
  void Show(bool visible);
  void Draw();
  Ref<Graphic> map_;
  Ref<Quelt::UI::QueltButton> button_;
};

class MinimapPicture final : public Graphic, public DownHandler, public DragHandler {
 public:
  Ref<Workspace> workspace;
  void OnPointerDown(PointerEvent& event) override { NavigateTo(event); }
  void OnDrag(PointerEvent& event) override { NavigateTo(event); }

 protected:
  void Paint(Brush& brush) override;

 private:
  struct Part {
    Rect area;  // on the page
    Color color;
  };
  static void Add(std::vector<Part>& parts, const BlockView& block, Vector2 stack);
  void NavigateTo(PointerEvent& event);
  std::vector<Part> parts_;
  Rect world_;  // what of the page it shows
};
