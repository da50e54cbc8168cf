/*
 * Answers questions about a library character from its stored fields, such as the link of its
 * model, its shown name, its languages or one of its phrases. CharacterBody::File falls back on
 * CharacterPresets::UrlOf, and the lists of motions and languages both pass through Distinct::Of,
 * which also cleans a list as it is read from JSON. Nothing here keeps state of its own.
 */
#include "app/activity/characters/CharacterDef.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/people/avatars/QueltAvatarLoader.h"
#include "base/Text.h"

namespace Quelt::Creator {

std::string CharacterPresets::UrlOf(std::string_view preset) {
  const std::string usual(QueltAvatarDefaults::AvatarUrl);
  // Only the numbered presets listed in All get a link of their own: "person_3" gives the usual
  // link plus "/3", while "person_4" and "default_avatar" give the usual link alone.
  const bool known = preset.starts_with(Person) && std::ranges::count(All, preset);
  return known ? usual + "/" + std::string(preset.substr(std::string_view(Person).size())) : usual;
}

// While there is no model yet, it keeps a body that others can see.
std::string CharacterBody::File() const {
  return source == Platform || url.empty() ? CharacterPresets::UrlOf(preset) : url;
}

std::vector<std::string> Distinct::Of(const std::vector<std::string>& ids) {
  std::vector<std::string> distinct;
  for (const std::string& id : ids) {
    // The first of equals keeps its place: "a", "", "b", "a" becomes "a", "b".
    if (!id.empty() && std::ranges::find(distinct, id) == distinct.end()) distinct.push_back(id);
  }
  return distinct;
}

bool Distinct::Read(std::vector<std::string>& ids, const Json& from, JsonRules& rules) {
  if (!KindOf<std::vector<std::string>>().read(&ids, from, rules)) return false;
  ids = Of(ids);
  return true;
}
void Distinct::Write(const std::vector<std::string>& ids, Json& to, JsonRules& rules) {
  KindOf<std::vector<std::string>>().write(&ids, to, rules);
}

std::vector<std::string> CharacterAnimations::All() const {
  std::vector<std::string> all{standing, walking, running, talking};
  all.insert(all.end(), gestures.begin(), gestures.end());
  return Distinct::Of(all);
}

std::string CharacterDef::Name() const {
  std::string text = name.Get();
  return text.empty() ? UI::QueltLoc::Get("characters.unnamed") : text;
}

std::vector<std::string> CharacterDef::Languages() const {
  std::vector<std::string> languages;
  for (const CharacterPhrase& phrase : phrases) {
    for (const PhraseVariant& variant : phrase.variants) {
      for (const auto& [language, text] : variant.text.ByLanguage) languages.push_back(language);
    }
  }
  return Distinct::Of(languages);
}

const CharacterPhrase* CharacterDef::Phrase(std::string_view id) const {
  if (id.empty()) return nullptr;
  const auto same = [&](const std::string& name) { return Text::EqualIgnoringCase(name, id); };
  auto found = std::ranges::find_if(phrases, same, &CharacterPhrase::id);
  // Earlier names are searched only after all present ids have failed, so a present id wins over
  // the same name in another phrase's past.
  if (found == phrases.end())
    found =
        std::ranges::find_if(phrases, [&](const auto& one) { return one.was && std::ranges::any_of(*one.was, same); });
  return found == phrases.end() ? nullptr : &*found;
}

}  // namespace Quelt::Creator
