#pragma once
#include <string>
#include <string_view>

#include "base/data/Json.h"

// The texts of letters and pages, in the language of who reads them; in English where there are none in it.
class Words {
 public:
  explicit Words(std::string_view languages);  // "fr", or what a browser takes: "fr-CA,fr;q=0.9,en;q=0.5"
  std::string operator()(std::string_view key) const;
  const std::string& language() const { return language_; }

 private:
  std::string language_ = "en";
  Json texts_;
};
