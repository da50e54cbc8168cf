#include "service/accounts/StockWords.h"

#include "base/Assets.h"

StockWords::StockWords(std::string_view languages) {
  static const Json none = Json::object(),
                    french = ReadJson(Assets::Read("catalogue/fr.json").value_or("")).OrDefault();
  texts_ = languages.starts_with("fr") ? &french : &none;
}

std::string StockWords::operator()(std::string_view english) const { return TextOf(*texts_, english, english); }
