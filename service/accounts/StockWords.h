#pragma once
#include <string>
#include <string_view>

#include "base/data/Json.h"

struct Call;

// Names of what a service begins with, in the language of the person who asks: `words(rows.Text(1))`.
class StockWords {
 public:
  enum Of : uint8_t { Catalogue, Spaces };
  explicit StockWords(std::string_view languages, Of of = Catalogue);
  explicit StockWords(const Call& call, Of of = Catalogue);
  std::string operator()(std::string_view english) const;
  std::string Tags(std::string_view english) const;  // with commas between them
  // People who save what they were shown have changed nothing.
  std::string InEnglish(std::string_view shown) const;
  // All whose shown words contain the given ones, as they are stored.
  Json Containing(std::string_view words) const;

 private:
  const Json* texts_;
};
