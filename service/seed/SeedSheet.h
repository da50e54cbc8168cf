#pragma once
#include "base/Json.h"

// A sheet as the library keeps it, in two languages.
class SeedSheet {
 public:
  explicit SeedSheet(Json title) : title_(std::move(title)) {}
  SeedSheet& Add(const char* type, Json text = Json::object(), Json more = Json::object());  // "heading", "text", …
  SeedSheet& Steps(Json items) { return Add("steps", Json::object(), {{"items", std::move(items)}}); }
  SeedSheet& Recording(const std::string& link, const std::string& name);
  Json Saved() const;  // as the library takes it

  // For whoever plays in a scene: chapters with the documents of a library, by their ids there.
  static Json Knowledge(const Json& title, const Json& chapter, const std::vector<std::string>& sheets);
  // The block of a thing that shows one.
  static Json Board(const std::string& sheet) { return {{"docboard", {{"doc", "sheet:" + sheet}, {"face", "front"}}}}; }

 private:
  Json title_, blocks_ = Json::array(), audio_, audioName_;
};
