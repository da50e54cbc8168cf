#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// One picture over the whole screen. Buttons, the wheel and two fingers zoom; a drag moves what is larger than the
// window.
class QueltPictureViewer final : public Component,
                                 public DownHandler,
                                 public DragHandler,
                                 public UpHandler,
                                 public ScrollHandler,
                                 public SizeHandler {
 public:
  static constexpr float MaxZoom = 6, Step = 1.25f, Margin = 24, PhoneMargin = 10;
  static void Show(const Own<Sprite>& picture, std::string_view title = {});  // nothing, without a picture
  static void Close();
  static bool IsOpen();
  static QueltPictureViewer* Stage();  // once it was shown

  Ref<Image> art;
  float zoom() const { return zoom_; }
  void Fit();
  void ZoomAt(float factor, Vector2 place = {});  // in units of the stage, from its middle
  void Pan(Vector2 units);

  void OnResized() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override;

 private:
  void Clamp();
  struct Finger {
    int id;
    Vector2 at;  // on the stage
  };
  std::vector<Finger> fingers_;
  float zoom_ = 1;
};

}  // namespace Quelt::Creator
