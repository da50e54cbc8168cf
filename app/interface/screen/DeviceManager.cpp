/*
 * Settles which device the program runs as and keeps the manager through scene changes. A wanted
 * device is taken as it is; AUTO is replaced by what Detect finds.
 */
#include "app/interface/screen/DeviceManager.h"

#include "base/Text.h"
#include "base/data/Files.h"
#include "base/data/Hash.h"
#include "engine/headset/Headset.h"
#include "engine/scene/Scene.h"

bool DeviceManager::IsXrRunning() { return Headset::Running(); }

DeviceManager::device DeviceManager::Detect() {
  // The headset is asked for first, since one that runs on a phone's system would otherwise count
  // as a phone.
  if (IsXrRunning()) return VR;
#if defined(__ANDROID__) || defined(__APPLE__) && TARGET_OS_IPHONE
  return MOBILE;
#else
  return PC;
#endif
}

std::optional<DeviceManager::device> DeviceManager::Parse(std::string_view text) {
  std::string word = Text::Lower(Text::Trim(text));
  if (word == "vr" || word == "headset") return VR;
  if (word == "pc" || word == "desktop") return PC;
  if (word == "mobile" || word == "phone") return MOBILE;
  return {};
}

std::string DeviceManager::PlayAsKey() {
  char digits[9];
  std::snprintf(digits, sizeof digits, "%08x", Hash::OfText(Files::Data()));
  return std::string("QUELT.PlayAs.") + digits;
}

void DeviceManager::OnCreate() {
  if (Instance.Get()) Destroy(Instance->node());
  // Kept before Detect overwrites myDevice, so that AUTO can still be told from a choice.
  Requested = myDevice;
  if (myDevice == AUTO) {
    myDevice = Detect();
    Detected = true;
  }
  // Detect answers VR when a headset runs, so this is for VR that was asked for without one.
  IsSimulatedHeadset = myDevice == VR && !IsXrRunning();
  Scenes::Keep(node());
  Instance = this;
}
