#pragma once
#include <string>

#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Which microphone somebody chose, kept on the device. None chosen: the system's own choice.
class QueltMicrophone {
 public:
  static constexpr std::string_view PrefKey = "QUELT.Microphone", IdKey = "QUELT.Microphone.Id";
  static inline PerRun<Event<>> Changed;

  static std::string Selected();
  static std::string SelectedId();
  static bool SelectedIsAvailable();  // also when none is chosen
  static void Select(const std::string& name, const std::string& id);
  static void Apply();  // to the recorder of our voice
};

}  // namespace Quelt::UI
