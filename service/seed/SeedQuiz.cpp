/*
 * Gathers questions in the order of the calls and wraps them into one graded document for the
 * library. All of them go into the single section "s1", which Saved() declares.
 */
#include "service/seed/SeedQuiz.h"

SeedQuiz::SeedQuiz(Json title) : title_(std::move(title)) {}

void SeedQuiz::Ask(const std::string& type, Json text, int seconds, Json data, const Json& after, const Json& more) {
  Json item{{"id", "q" + std::to_string(items_.size() + 1)},
            {"section", "s1"},
            {"type", type},
            {"text", std::move(text)},
            {"options", {{"timeSec", seconds}}},
            {"data", std::move(data)}};
  // Comes after the usual fields, so `more` can replace them, and before the feedback, which wins
  // over one in `more`.
  if (more.is_object()) item.update(more);
  if (after.is_object()) item["feedback"] = {{"right", after}, {"wrong", after}};
  items_.push_back(std::move(item));
}

void SeedQuiz::AskSample(const std::string& type, const Json& sample) {
  Json item = sample;
  // Replaces an id the sample brought along: with two items already here it becomes q3.
  item["id"] = "q" + std::to_string(items_.size() + 1);
  item["section"] = "s1";
  item["type"] = type;
  items_.push_back(std::move(item));
}

Json SeedQuiz::Saved() const {
  Json content{{"v", 1},
               {"kind", "graded"},
               {"title", title_},
               {"languages", {"en", "fr"}},
               {"mainLanguage", "en"},
               {"sections", {{{"id", "s1"}, {"title", {{"en", "Questions"}, {"fr", "Questions"}}}}}},
               {"items", items_}};
  if (settings.is_object()) content["settings"] = settings;
  return {{"content", content},
          {"title", title_},
          {"sub", "graded"},
          {"tags", {"lang:en", "lang:fr", "questions:" + std::to_string(items_.size())}}};
}
