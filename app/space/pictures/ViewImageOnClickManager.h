#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "engine/interface/graphics/Image.h"

// The large view of pictures: one panel of a room with a frame for portraits and one for landscapes, a caption, and
// zooming by wheel, fingers or buttons. While it is open the player stands still and the pointer is free.
class ViewImageOnClickManager final : public Component {
 public:
  static inline Only<ViewImageOnClickManager> Instance;
  Ref<Node> parent;  // the panel: the view is open while it is shown
  Ref<Image> verticalImage, horizontalImage;
  float minZoom = 1, maxZoom = 4;
  float scrollZoomSpeed = 0.2f, pinchZoomSpeed = 0.01f;  // by a notch of the wheel, by a pixel between two fingers

  // A closed panel on a canvas, with its manager beside it.
  static ViewImageOnClickManager& Make(Node& canvas);
  static bool IsOpen();
  static void Show(const Own<Sprite>& sprite, bool vertical, std::string_view caption = {});
  void Close();

  float Zoom() const { return currentZoom_; }
  void ZoomBy(float delta);
  void ResetView();
  const std::string& Caption() const { return caption_; }
  void SetCaption(std::string_view caption);
  Event<> CaptionChanged;

  void OnCreate() override;
  void OnStart() override;
  void OnFrame() override;

 private:
  void UpdateActiveImage();
  void ZoomTo(float zoom);
  void HandleZoom();
  void HandlePan();
  void MoveBy(Vector2 pixels);
  void ClampPosition();
  Box* Frame() const;

  std::string caption_;
  Ref<Image> active_;
  float currentZoom_ = 1;
  bool dragging_ = false;
  Vector2 lastPointer_;
};
