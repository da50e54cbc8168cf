/*
 * Keeps the chosen microphone's name and id in the settings and hands the name to the voice
 * recorder.
 */
#include "app/people/voice/QueltMicrophone.h"

#include <algorithm>

#include "app/network/Multiplayer.h"
#include "base/data/Settings.h"
#include "engine/sound/Microphone.h"

namespace Quelt::UI {

std::string QueltMicrophone::Selected() { return Settings::Text(PrefKey); }
std::string QueltMicrophone::SelectedId() { return Settings::Text(IdKey); }

bool QueltMicrophone::SelectedIsAvailable() {
  std::string name = Selected();
  // With no choice stored, the devices aren't listed at all and the answer is true.
  std::vector<std::string> names = name.empty() ? std::vector<std::string>() : Microphones::Names();
  return name.empty() || std::ranges::find(names, name) != names.end();
}

void QueltMicrophone::Select(const std::string& name, const std::string& id) {
  Settings::SetText(PrefKey, name);
  Settings::SetText(IdKey, id);
  Settings::Save();
  // Apply() reads the name back from the settings, so it must follow SetText. Listeners to Changed
  // come last.
  Apply();
  Changed.Get()();
}

// Also one that isn't plugged in yet: until it is, another one is used.
void QueltMicrophone::Apply() { Multiplayer::Voice().recorder->SetDevice(Selected()); }

}  // namespace Quelt::UI
