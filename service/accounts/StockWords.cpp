/*
 * Looks up the shown text for an English name, and the other way round, in a French table or in an
 * empty one. The constructor chooses the table once, and the other methods read it through a
 * pointer.
 */
#include "service/accounts/StockWords.h"

#include "base/Text.h"
#include "base/data/Assets.h"
#include "service/routing/Routes.h"

StockWords::StockWords(std::string_view languages, Of of) {
  static const auto read = [](const char* file) { return ReadJson(Assets::Read(file).value_or("")).OrDefault(); };
  // Read at the first construction and then shared: texts_ points at one of these and owns
  // nothing.
  static const Json none = Json::object(), catalogue = read("catalogue/fr.json"),
                    spaces = read("lessons/spaces.fr.json");
  texts_ = !languages.starts_with("fr") ? &none : of == Spaces ? &spaces : &catalogue;
}

StockWords::StockWords(const Call& call, Of of) : StockWords(call.request.Header("accept-language"), of) {}

std::string StockWords::operator()(std::string_view english) const { return TextOf(*texts_, english, english); }

std::string StockWords::Tags(std::string_view english) const {
  std::vector<std::string> tags = Text::Split(english, ",");
  for (std::string& tag : tags) tag = (*this)(tag);
  return Text::Join(tags, ",");
}

std::string StockWords::InEnglish(std::string_view shown) const {
  for (const auto& [english, text] : texts_->items()) {
    // If two names have the same shown text, the first in the table's order wins.
    if (text == shown) return english;
  }
  return std::string(shown);
}

Json StockWords::Containing(std::string_view words) const {
  Json found = Json::array();
  const std::string searched = Text::Folded(words);
  for (const auto& [english, text] : texts_->items()) {
    // An empty search would be found in every text, so it is made to match nothing.
    if (!searched.empty() && Text::Folded(text.get<std::string>()).find(searched) != std::string::npos)
      found.push_back(english);
  }
  return found;
}
