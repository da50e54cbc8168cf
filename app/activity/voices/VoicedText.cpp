/*
 * Builds the field for what is said and the controls for its voices, on two pages that may be the
 * same. With language codes, it adds a choice of language and a row of controls for each code;
 * without them, only controls for the language being written.
 */
#include "app/activity/voices/VoicedText.h"

#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/LeadingField.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/TranslationHint.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

TextField& VoicedText::Add(Node& textPage, Node& voicePage) const {
  const bool isNamed = !languages.codes.empty();
  if (isNamed) LanguageRow::Named(textPage, languages.textKey, language, languages.choose, languages.codes);
  TextField& field = CreatorUI::Area(textPage, placeholder, text.In(language), committed, Height);
  LeadWith(field, TextRole::Heading);
  TranslationHint::Add(field, text, language);
  if (!isNamed) {
    voices.Controls(voicePage, place, language, play).node().name = "Voice";
    return field;
  }
  FieldName(voicePage, languages.voicesKey);
  Box& rows = CreatorUI::Column(voicePage, "Voices", 4);
  for (const std::string& code : languages.codes) {
    Box& row = CreatorUI::Row(rows, "Voice_" + code, 8);
    Label& name = CreatorUI::Label(row, "characters.lang." + code, TextRole::BodySmall);
    Factory::Size(name.SetWrap(false), 90, 24, 0);
    // These rows get no play of their own, so theirs plays the voice alone.
    Factory::FillWidth(voices.Controls(row, place, code));
  }
  VoiceHost::NoMicrophoneHint(voicePage);
  return field;
}

}  // namespace Quelt::Creator
