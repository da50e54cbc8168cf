#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// The small bar at the upper right of screens that have no other: music, language, home, and the way out.
class QueltTopBar {
 public:
  static constexpr std::string_view Name = "TopBar";
  static constexpr Vector2 Inset{-36, -30};
  struct Built {
    Box& bar;
    QueltButton& quit;
  };
  static Built Build(Node& parent);
  static QueltButton& Home(Node& bar);
  static constexpr bool CanClose() { return true; }  // the system lets programs end themselves
  static void HideIfCannotClose(Node& quit);
  static void Leave();
  // Asked before the program ends. A listener that answers yes asks the person, and ends it itself if they agree.
  static inline PerRun<AnyOf<>> AsksFirst;
};

// Makes a way out of the button beside it.
class QueltQuitAction final : public Component {
 public:
  void OnCreate() override;
};

}  // namespace Quelt::UI
