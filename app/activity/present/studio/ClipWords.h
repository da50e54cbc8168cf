#pragma once
#include "app/activity/present/CutsceneBlock.h"

namespace Quelt::Creator {

// The name of a clip: on the timeline, and over its fields.
class ClipWords {
 public:
  static std::string Of(const ShotClip& shot);
  static std::string Of(const ActClip& act);
  static std::string Of(const NarrationClip& clip);
  static std::string Of(const MusicClip& clip);
  static std::string Of(const CardClip& clip);
  static std::string Of(const FadeClip& fade);
  // Where there is no room for more: "Wave" in place of "Gesture: Wave".
  static std::string Brief(const ActClip& act);
  static std::string Brief(const MusicClip& clip);
  static std::string Brief(const FadeClip& fade);
  static std::string Brief(const auto& clip) { return Of(clip); }

  struct Title {
    const char* icon;
    std::string words;
  };
  static Title TitleOf(const ShotClip& shot);
  static Title TitleOf(const ActClip& act);
  static Title TitleOf(const NarrationClip& clip);
  static Title TitleOf(const MusicClip& clip);
  static Title TitleOf(const CardClip& clip);
  static Title TitleOf(const FadeClip& fade);
};

}  // namespace Quelt::Creator
