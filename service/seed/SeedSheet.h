#pragma once
#include "base/data/Json.h"

// A sheet as the library keeps it, in two languages.
class SeedSheet {
 public:
  explicit SeedSheet(Json title) : title_(std::move(title)) {}
  SeedSheet& Add(const char* type, Json text = Json::object(), Json more = Json::object());  // "heading", "text", …
  SeedSheet& Recording(const std::string& link, const std::string& name);
  Json Saved() const;  // as the library takes it

 private:
  Json title_, blocks_ = Json::array(), audio_, audioName_;
};
