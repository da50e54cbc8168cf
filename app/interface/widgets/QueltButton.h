#pragma once
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/sound/QueltUISound.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// The colours of every button, by what it is for and how it stands.
struct QueltButtonPalette {
  Color fill, content, edge;
  static QueltButtonPalette Resolve(const QueltTheme& theme, ButtonVariant variant, bool usable, bool hovered,
                                    bool selected);
};

// The button of all new screens: painted by the theme, a little larger under the pointer, with its cues.
class QueltButton final : public Button {
 public:
  ButtonVariant variant = ButtonVariant::Secondary;
  Ref<Image> background, outline, iconImage;
  Ref<Label> label, icon;
  float hoverScale = 1.03f;  // 0: it does not grow
  bool playSounds = true;
  bool keepsGround = false;  // a quiet one always shows the ground that others get under the pointer
  QueltUICue hoverCue = QueltUICue::Hover, clickCue = QueltUICue::Click;

  bool selected() const { return selected_; }
  void SetSelected(bool selected);  // the current choice: a chosen tab, an active tool
  void SetVariant(ButtonVariant variant);
  Image* ShowPicture(std::string_view icon);  // in place of its glyph, of the same size and colour
  void Restyle();

  void Press() override;
  void OnCreate() override { CaptureRest(); }
  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(PointerEvent& event) override;

 protected:
  void OnState(State state, bool atOnce) override;

 private:
  void CaptureRest();
  void ScaleFor(State state);
  bool selected_ = false, captured_ = false, pointerInside_ = false;
  Vector3 restScale_ = One;
};

// Gives the same look and feel to a button that somebody else built.
class QueltButtonSkin final : public Component,
                              public EnterHandler,
                              public ExitHandler,
                              public DownHandler,
                              public UpHandler,
                              public ClickHandler {
 public:
  ButtonVariant variant = ButtonVariant::Secondary;
  Ref<Image> background, outline;
  Ref<Label> label, icon;
  float hoverScale = 1.02f;
  bool playSounds = true;

  bool selected() const { return selected_; }
  void SetSelected(bool selected);
  void Restyle();

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  void ScaleTo(float factor, float seconds = -1);
  bool Usable() const { return control_ && control_->interactable(); }
  Ref<Control> control_;
  double nextLook_ = 0;
  Vector3 restScale_ = One;
  bool selected_ = false, captured_ = false, hovered_ = false, wasUsable_ = true;
};

}  // namespace Quelt::UI
