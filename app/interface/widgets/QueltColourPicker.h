#pragma once
#include "base/Event.h"
#include "engine/device/Texture.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Chooses a colour on a square and a bar, or by its number. Every change is told at once; the last one stands. It goes
// with what it was opened beside.
class QueltColourPicker final : public Component {
 public:
  static constexpr int Detail = 64;
  static constexpr float CardWidth = 320, SquareSize = 220, BarWidth = 30;
  static void Open(const Color& start, Box* near, Action<Color> onChange);
  static void Close();

  Color Value() const;
  static Color FromHsv(float hue, float saturation, float value);  // each from 0 to 1
  void OnLateFrame() override;

 private:
  void Build(Box* near);
  void Beside(Box& card, Box* near);
  void Show(const Color& color);
  void Redraw(bool square);
  void BuildSquare();
  void BuildBar();
  void Place();
  void Squared(PointerEvent& event);
  void Hued(PointerEvent& event);
  void SetSquare(Vector2 share);
  void SetHue(float share);
  void Typed(const std::string& text);
  void Keep() { before_ = Value(); }
  void PutBack() { Show(before_); }

  std::optional<Ref<Box>> near_;
  Ref<TextureImage> square_, bar_;
  Ref<Box> squareMark_, barMark_;
  Ref<Image> swatch_;
  Ref<TextField> hex_;
  Own<Texture> squareArt_, barArt_;
  float hue_ = 0, saturation_ = 0, value_ = 1;
  Color before_;  // the press
  Action<Color> changed_;
};

// Tells where the pointer is pressed and dragged on its object, and by how much the arrows would move it.
class QueltColourArea final : public Control,
                              public DragReadyHandler,
                              public DragHandler,
                              public DragCancelHandler,
                              public KeysHandler {
 public:
  Action<PointerEvent&> told;
  Action<> pressed, escaped;  // what is dragged is to be as it was when it was pressed
  Action<Vector2> nudged;     // by shares of the area
  void Bind(Action<PointerEvent&> handler) { told = std::move(handler); }
  void OnKeys(bool& taken) override;
  void OnPointerDown(PointerEvent& event) override {
    pressed();
    told(event);
  }
  void OnDragReady(PointerEvent& event) override { event.useThreshold = false; }
  void OnDrag(PointerEvent& event) override { told(event); }
  void OnDragCancel(PointerEvent&) override { escaped(); }
};

}  // namespace Quelt::UI
