#pragma once
#include <string>
#include <string_view>

#include "base/Json.h"

// Names of the things with which a service begins, in the language of the person who asks: `words(rows.Text(1))`.
class StockWords {
 public:
  explicit StockWords(std::string_view languages);
  std::string operator()(std::string_view english) const;

 private:
  const Json* texts_;
};
