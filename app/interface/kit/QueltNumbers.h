#pragma once
#include <string>

#include "base/Numbers.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

// Numbers as people type and read them: with a comma or a point.
class QueltNumbers {
 public:
  static void Boot();  // makes the decimal fields of every scene take both
  static bool TryParse(std::string_view text, float& value);
  static float Parse(std::string_view text, float fallback = 0);
  static Numbers::Marks Shown();  // for showing numbers in today's language
  static Numbers::Marks ShownIn(std::string_view language);
  static std::string Format(float value, std::string_view pattern = "0.#####") {  // the same in each language
    return Numbers::Format(value, pattern);
  }
  template <class T>
  static std::string Say(T value, std::string_view pattern = "0.#####") {  // in today's
    return Numbers::Format(value, pattern, Shown());
  }
  static std::string Bytes(double count);
  static std::string Percent(float share);  // without a fraction

  static void AcceptBothSeparators(TextField* input);
  static void AcceptBothSeparatorsUnder(Node& root);
  static bool IsDecimal(const TextField* input);
  static void Release(TextField* input);
  static char32_t ValidateDecimal(std::string_view text, size_t position, char32_t typed);  // 0: refused

 private:
  static void OnSceneLoaded(Scene& scene, SceneMode mode);
};

}  // namespace Quelt::UI
