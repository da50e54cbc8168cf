#pragma once
#include <functional>
#include <string>

#include "app/interface/notices/ScreenCard.h"
#include "base/Action.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

class QueltZone;

// Tells people where they are: the greeting of a zone, what they hear there, with whom they talk, and why they can't
// go on.
class QueltZoneHud {
 public:
  // As soon as the screen is free, if one still stands there; `shown` is called then.
  static void PlaceTitle(QueltZone& zone, const std::string& title, const std::string& line, const Action<>& shown);
  // An empty message: the usual words. They go once the way `isBarred` no longer.
  static void Blocked(const std::string& name, const std::string& message, std::function<bool()> isBarred = {});
  static void SetAmbient(const std::string& sound);  // empty: none
  // Small screens have room for the name of the place, or of the team, alone.
  static void SetVoice(const std::string& words, const std::string& name);
  static const std::string& Voice() { return voice_.Get(); }  // among whom one talks; empty: the room

 private:
  class NamesPlace;
  static void Show(PerRun<Ref<UI::ScreenCard>>& card, const char* name, const char* icon, const std::string& words,
                   const std::string& brief);
  static inline PerRun<std::string> voice_;
  static inline PerRun<Ref<UI::ScreenCard>> ambientCard_, voiceCard_;
};

}  // namespace Quelt::Creator
