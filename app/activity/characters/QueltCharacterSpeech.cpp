/*
 * Sends a phrase of a character to an audience as an effect, and plays it on each device where
 * that effect arrives. Say() chooses the variant before it sends, so that the payload, a JSON
 * array of character id, phrase id and variant number, means the same words to all who get it.
 * Apply() looks these up in its own definitions, tells the listeners and starts Speak(), which
 * runs on by itself. Boot() ties the name of the effect to Apply().
 */
#include "app/activity/characters/QueltCharacterSpeech.h"

#include "app/activity/characters/QueltSpeech.h"
#include "app/blocks/language/ScriptEffects.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

float QueltCharacterSpeech::Say(const QueltCharacter& character, std::string_view id, const Audience& audience,
                                const ScriptRun* run, int variant) {
  const CharacterPhrase* phrase = character.Def() ? character.Def()->Phrase(id) : nullptr;
  if (!phrase || phrase->variants.empty()) return 0;
  const int count = static_cast<int>(phrase->variants.size());
  // With three variants, 0 to 2 are taken as given; -1 or 3 leads to a random one.
  if (variant < 0 || variant >= count) variant = Random::Shared().Below(count);
  const ScriptRun nobody;
  ScriptEffects::Send(Effect, WriteJson(Json::array({character.Id(), phrase->id, variant})), audience,
                      run ? run : &nobody);
  const PhraseVariant& said = phrase->variants[static_cast<size_t>(variant)];
  return QueltSpeech::Length(said.text, said);
}

void QueltCharacterSpeech::Apply(const std::string& payload, const ScriptRun&) {
  const Reading<Json> read = ReadJson(payload);
  if (!read || !read->is_array() || read->size() < 3 || !(*read)[2].is_number_integer()) return;
  QueltCharacter* character = QueltCharacter::Get(AsText((*read)[0]).value_or(""));
  const CharacterPhrase* phrase = character && character->Body() && character->Def()
                                      ? character->Def()->Phrase(AsText((*read)[1]).value_or(""))
                                      : nullptr;
  const auto variant = (*read)[2].get<int64_t>();
  // The number is compared in 64 bits before it is cast, so that a huge one can't wrap round to a
  // variant that exists.
  if (!phrase || variant < 0 || variant >= static_cast<int64_t>(phrase->variants.size())) return;
  const PhraseVariant& said = phrase->variants[static_cast<size_t>(variant)];
  // An estimate from the text, set before the listeners run, so that they already find the
  // character speaking. Speak() replaces it once it knows the length.
  character->SpeakingUntil = Clock::Time() + QueltSpeech::Length(said.text, said);
  const QueltCharacter::Definition def = character->Def();  // keeps the phrase, whatever who hears it does
  // Listeners may remove the character, so the reference is asked again after each of the two
  // calls.
  const Ref<QueltCharacter> self(character);
  character->OnPhraseSaid(phrase->id);
  if (self) (*Said)(*character, *phrase);
  if (self) Speak(self, def, phrase->id, static_cast<size_t>(variant)).Forget();
}

// The definition comes by value, as the references to phrase and variant point into it and must
// stay valid across the wait. The caller has already checked that both exist.
Task<> QueltCharacterSpeech::Speak(Ref<QueltCharacter> character, QueltCharacter::Definition def, std::string id,
                                   size_t variant) {
  const CharacterPhrase& phrase = *def->Phrase(id);
  const PhraseVariant& said = phrase.variants[variant];
  const float seconds = co_await QueltSpeech::Say(character->Body(), {.text = said.text,
                                                                      .voice = said,
                                                                      .gesture = phrase.gesture,
                                                                      .mouth = def->body.mouth,
                                                                      .above = character->WordsHeight()});
  // The character may have gone during the wait. With 0 seconds the estimate from Apply() stays.
  if (character && seconds > 0) character->SpeakingUntil = Clock::Time() + seconds;
}

void QueltCharacterSpeech::Boot() {
  ScriptEffects::Register(Effect, &Apply, {"characters_say"}, {}, ScriptEffects::Brief);
}

}  // namespace Quelt::Creator
