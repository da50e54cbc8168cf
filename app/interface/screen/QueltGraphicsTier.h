#pragma once
#include <string_view>

#include "base/Event.h"

// Chooses how much the device is asked to draw: a preset for its family, detected or as the user wishes.
class QueltGraphicsTier {
 public:
  enum Family : int32_t { Phone, Desktop, Headset };
  enum Preset : int32_t { Auto = -1, Low, Medium, High };
  static constexpr std::string_view PrefKey = "QUELT.GraphicsQuality.";  // and the family's name

  static void Init();
  static Family CurrentFamily();
  static int Chosen();  // Auto if the user left it to the program
  static int Detected() { return Detect(CurrentFamily()); }
  static int Current();  // never Auto
  static void Set(int preset);
  static void Refresh();  // after the device may have become another one
  static Event<>& Changed();

  static int Detect(Family family);
  static void Apply(Family family);
  static void ApplyShaderLook();
  static bool HasPost();
};
