#pragma once
#include "app/activity/characters/QueltCharacter.h"

namespace Quelt::Creator {

// Phrases of characters, as everybody who shall hear them hears them: the same words, wherever they are.
class QueltCharacterSpeech {
 public:
  static constexpr const char* Effect = "character.say";
  static inline PerRun<Event<QueltCharacter&, const CharacterPhrase&>> Said;  // on each device that hears it

  // Answers how many seconds it takes; 0: it has no such phrase. Without a variant, or one that isn't there, by chance.
  static float Say(const QueltCharacter& character, std::string_view phrase, const Audience& audience,
                   const ScriptRun* run = nullptr, int variant = -1);
  static void Boot();

 private:
  static void Apply(const std::string& payload, const ScriptRun& cause);
  static Task<> Speak(Ref<QueltCharacter> character, QueltCharacter::Definition def, std::string phrase,
                      size_t variant);
};

}  // namespace Quelt::Creator
