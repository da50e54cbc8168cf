/*
 * Recognises texts that still equal a known example sentence, and walks JSON trees to find them.
 * The table is filled through Gathers when Has first needs it, and LeftBehind relies on Has having
 * done so before it looks up the translations.
 */
#include "app/making/guidance/ExampleWords.h"

#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::Creator {

namespace {

PerRun<ExampleWords::Sentences> known;

}  // namespace

bool ExampleWords::Has(std::string_view text) {
  if (Text::Length(text) < Least) return false;
  if (known->empty()) (*Gathers)(*known);
  return known->contains(text);
}

bool ExampleWords::In(const Json& tree) {
  if (const auto* text = tree.get_ptr<const std::string*>()) return Has(*text);
  return tree.is_structured() && std::any_of(tree.begin(), tree.end(), [](const Json& part) { return In(part); });
}

// If the English text is a known sentence and the German one is not among its translations,
// English is returned; an empty German text does not count. The parts below are searched likewise
// and their languages merged in.
std::set<std::string> ExampleWords::LeftBehind(const Json& tree) {
  std::set<std::string> languages;
  if (!tree.is_structured()) return languages;
  for (const auto& language : UI::QueltLoc::Available) {
    const std::string words = TextOf(tree, language.code);
    if (!Has(words)) continue;
    const auto& others = known->find(words)->second;
    for (const auto& other : UI::QueltLoc::Available) {
      const std::string its = TextOf(tree, other.code);
      if (other.code != language.code && !its.empty() && !others.contains(its)) languages.emplace(language.code);
    }
  }
  for (const Json& part : tree) languages.merge(LeftBehind(part));
  return languages;
}

}  // namespace Quelt::Creator
