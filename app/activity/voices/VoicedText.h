#pragma once
#include "app/activity/voices/VoiceHost.h"
#include "app/interface/kit/LocText.h"

namespace Quelt::Creator {

// What somebody says, as one writes it: the text in a language, and below or beside it the voices. Whoever adds it
// follows what is typed in the field.
struct VoicedText {
  // Languages to choose from. With them, text and voices have names.
  struct Languages {
    std::vector<std::string> codes;
    std::string_view textKey, voicesKey;
    Action<const std::string&> choose;
  };
  VoiceHost& voices;
  std::string place;  // as its host knows it
  const LocText& text;
  std::string language;  // in which one writes
  std::string_view placeholder;
  Languages languages = {};
  Action<> play = {};                         // in place of the voice alone
  Action<const std::string&> committed = {};  // once the typing ends

  static constexpr float Height = 88;  // two lines, also of the larger letters on phones
  TextField& Add(Node& textPage, Node& voicePage) const;
};

}  // namespace Quelt::Creator
