#pragma once
#include "app/interface/kit/LocalizedText.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Explains its control when the pointer rests on it or a finger holds it: by a key, by a text, or by what the
// labels around it say when their keys have a ".tip".
class QueltTooltipTarget final : public Component, public DownHandler, public UpHandler {
 public:
  static constexpr std::string_view TipSuffix = ".tip";
  std::string key, text;
  QueltLoc::Arguments arguments;
  Ref<LocalizedText> words;  // of its control: said here while they are hidden, if nothing else explains it
  float holdDelay = 0.4f;

  // Gives a control its explanation, unless it has one.
  static QueltTooltipTarget* Explain(Component* control, std::string_view tooltipKey);
  void SetText(std::string_view value);
  void SetKey(std::string_view value, QueltLoc::Arguments args = {});
  std::string Say() const;  // what it explains now; empty for nothing
  std::string TipKey() const;
  static std::string Explained(std::string_view tooltipKey);
  static std::string TipKeyFor(const Node& control, std::vector<std::string>* tried = nullptr);

  void OnFrame() override;
  void OnDisable() override { Release(); }
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;

 private:
  void Release();
  Ref<PointerEvent> finger_;
  float countdown_ = 0;
  bool waiting_ = false, visible_ = false;
};

// The one bubble that explains, near what it explains and always on the screen.
class QueltTooltipLayer final : public Component {
 public:
  static void Show(std::string_view text, Box& anchor);
  static void Hide();
  void OnLateFrame() override;

 private:
  enum Side : uint8_t { Above, Below, Right, Left, Within };
  static QueltTooltipLayer& Ensure();
  void Place();
  bool CoversControl(Vector2 middle, Vector2 size) const;  // in pixels
  std::optional<Side> side_;                               // chosen once for each text
  Ref<Box> bubble_, anchor_;
  Ref<Group> group_;
  Ref<Label> label_;
  float fade_ = 0;
  bool showing_ = false;
};

// Finds what a hovering pointer rests on.
class QueltTooltipWatch final : public Component {
 public:
  static constexpr float Dwell = 0.2f;
  static void Install();
  static void Yield();  // a held finger explains already
  void OnFrame() override;

 private:
  QueltTooltipTarget* Under();
  Ref<QueltTooltipTarget> resting_;
  float waited_ = 0;
  bool showing_ = false, pressed_ = false;
  Vector2 pressedAt_;
};

}  // namespace Quelt::UI
