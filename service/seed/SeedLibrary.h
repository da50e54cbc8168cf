#pragma once
#include <functional>
#include <string>

#include "base/data/Json.h"

// Puts documents into the library of somebody who makes spaces, as the program itself would.
class SeedLibrary {
 public:
  using Ask = std::function<Json(const std::string& path, const Json& record)>;  // the service, in their name
  explicit SeedLibrary(Ask ask) : ask_(std::move(ask)) {}
  std::string Create(const std::string& kind, const Json& document) const;  // "items", and what the library takes

  static Json OfCharacter(const Json& definition);  // as the library takes them
  static Json OfItem(const Json& definition);

 private:
  Ask ask_;
};
