#pragma once
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Gives a toggle the look of a switch: a track in the colour of its state, and a knob that slides.
class QueltSwitch final : public Component {
 public:
  Ref<Toggle> toggle;
  Ref<Image> track, knob;
  float offPosition = 14, onPosition = 38;

  // Call it after setting the toggle quietly; `instant` asks for no motion.
  void Refresh(bool instant);
  void Hook();
  void Repaint();

  void OnEnable() override;
  void OnStart() override { Refresh(true); }
  void OnDisable() override;
  void OnFrame() override;

 private:
  void OnChanged(bool value);
  void Place();
  void PaintEdge(const Color& color);
  Ref<Image> edge_;  // an empty track would hardly stand out from what lies behind it
  Color painted_;
  float shown_ = 0;  // 0 to 1
  bool animating_ = false, paintedUsable_ = true, paintedHovered_ = false;
};

// Makes a button refuse further clicks for a moment, without a change of its looks.
class QueltPressLock final : public Component {
 public:
  float cooldown = 0.7f;
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Hear();
  Ref<Button> button_;
};

// Hover and press colours for a row that is no button.
class QueltRowPress final : public Component,
                            public EnterHandler,
                            public ExitHandler,
                            public DownHandler,
                            public UpHandler {
 public:
  Ref<Image> plate, edge;
  Ref<Graphic> glyph, label;
  Color restPlate{0, 0, 0, 0}, hoverPlate{0, 0, 0, 0}, downPlate{0, 0, 0, 0}, restEdge{0, 0, 0, 0},
      hoverEdge{0, 0, 0, 0};
  Color restContent{1, 1, 1, 1}, hoverContent{1, 1, 1, 1};

  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;

 private:
  bool Usable() const;
  void Paint(bool animated);
  bool hovered_ = false, held_ = false;
};

}  // namespace Quelt::UI
