#pragma once
#include <array>
#include <string_view>

#include "base/Event.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

// How large people want the interface: every canvas over the screen follows, without knowing of it. In a headset
// it is always the largest.
class QueltUiScale {
 public:
  enum class Size : int32_t { Normal, Large, Larger };
  static constexpr std::array<float, 3> Factors{1, 1.3f, 1.5f};
  static constexpr std::string_view PrefKey = "QUELT.InterfaceSize";
  static constexpr std::array<std::string_view, 2> Untouched{"JoystickCanvas", "CobbleCanvas"};

  // Canvases of small windows and phones are narrower: there, panels at both sides leave little between them.
  static constexpr float Narrow = 1600;

  static Size Current();
  static Size Default();
  static Size ForHeight(float pixels);  // of a desktop's window
  static float Factor();
  static float FactorOf(Size size) { return Factors[static_cast<size_t>(size)]; }
  static float PhoneBars();
  static float PhoneMap();
  static void Set(Size size);
  static Event<>& Changed();

  // Call this as soon as a canvas is built, so that its first frame has the right size.
  static void Adopt(Canvas* canvas);
  static void AdoptAll();
  static void AdoptScene(Scene& scene);
  static void Forget();
  static Vector2 BaseReference(const Canvas* canvas);  // what it would be at the normal size
  static void SetBaseReference(Canvas& canvas, Vector2 reference);
  static void Install();
};

// Notices new canvases just before they are drawn.
class QueltUiScaleWatcher final : public Component {
 public:
  static constexpr float Every = 0.5f;  // seconds
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Look();
  void Hear(Scene& scene, SceneMode mode);
  double next_ = 0;
  int lastCount_ = -1;
};

// Sends its target a message each time its own node is shown.
class QueltWakeOnShow final : public Component {
 public:
  Ref<Component> target;
  std::string method = "Activate";
  float settle = 0.5f;
  void OnEnable() override;

 private:
  double last_ = -999;
};

}  // namespace Quelt::UI
