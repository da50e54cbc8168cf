#pragma once
#include "app/activity/lines/DialogueDef.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// How the kinds of steps, speakers and endings look in the studio.
struct DialogueKinds {
  struct Kind {
    std::string_view type, icon;
    Color colour;
    bool ready = true;  // can be made
  };
  static const std::array<Kind, 7> Palette;
  static const Kind& Of(std::string_view type);  // a line for what isn't known
  static std::string Name(std::string_view type);
  static Color Tone(std::string_view tone);        // of an end
  static Label& Tint(Label& label, Color colour);  // whatever the theme says
  static Image& Chip(Node& parent, std::string_view type, float size);
  static Image& EndChip(Node& parent, std::string_view tone, float size);  // as its words

  static Color SpeakerColour(const DialogueSpeaker* speaker);
  static Image& SpeakerDot(Node& parent, const DialogueSpeaker* speaker, float size);
};

}  // namespace Quelt::Creator
