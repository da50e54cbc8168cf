#pragma once
#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// A check of a dialogue for missing parts. None keeps anybody from trying it out.
struct DialogueCheck {
  bool passed = false;
  std::string words;
  std::string step, language;  // where to look, if there is such a place
  bool isOptional = false;     // a voice, or words that everybody gets in another language
  size_t count = 1;            // of the steps or texts that lack something

  static std::vector<DialogueCheck> Of(const DialogueDef& dialogue);
  static std::vector<std::string> Dangling(const DialogueDef& dialogue);   // steps with an exit that leads nowhere
  static std::vector<std::string> Unreached(const DialogueDef& dialogue);  // from the start
  static int Missing(const DialogueDef& dialogue, const std::string& language);  // texts
};

}  // namespace Quelt::Creator
