#pragma once
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/web/WebPage.h"

// Shows a web page in its box, and gives it mouse, fingers and keyboard. While one writes in it, no key does anything
// else; Escape leads out.
class PageView final : public Control,
                       public MoveHandler,
                       public DragHandler,
                       public ScrollHandler,
                       public KeysHandler {
 public:
  static PageView& Build(Node& node, WebPage& page);
  WebPage& page() const { return *page_; }

  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;
  void OnPointerMove(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override { OnPointerMove(event); }
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override;
  void OnKeys(bool& taken) override;

 private:
  void ShowPicture();
  void TellWhetherShown(bool shown);
  bool IsTouched(const PointerEvent& event, WebPage::Finger what);
  std::optional<Vector2> PlaceOf(const PointerEvent& event) const;
  Ref<WebPage> page_;
  Ref<TextureImage> image_;
  Vector2 fitted_;
};
