#include "service/seed/SeedQuiz.h"

SeedQuiz::SeedQuiz(Json title) : title_(std::move(title)) {}

Json SeedQuiz::Word(int place, const Json& text, bool right) {
  return {{"id", std::string(1, static_cast<char>('a' + place))}, {"text", text}, {"right", right}};
}

void SeedQuiz::Ask(const std::string& type, Json text, int seconds, Json data, Json after, const std::string& skill) {
  Json item{{"id", "q" + std::to_string(items_.size() + 1)},
            {"section", "s1"},
            {"type", type},
            {"text", std::move(text)},
            {"options", {{"timeSec", seconds}}},
            {"data", std::move(data)}};
  if (!skill.empty()) item["skill"] = skill;
  if (after.is_object()) item["feedback"] = {{"right", after}, {"wrong", after}};
  items_.push_back(std::move(item));
}

void SeedQuiz::AskSample(const std::string& type, const Json& sample) {
  Json item = sample;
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
  return {{"content", content},
          {"title", title_},
          {"sub", "graded"},
          {"tags", {"lang:en", "lang:fr", "questions:" + std::to_string(items_.size())}}};
}
