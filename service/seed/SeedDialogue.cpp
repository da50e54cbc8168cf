#include "service/seed/SeedDialogue.h"

#include <map>

SeedDialogue::SeedDialogue(Words words, const std::string& speaker, const char* mode) : words_(std::move(words)) {
  definition_ = {{"v", 1},
                 {"title", words_(speaker)},
                 {"languages", {"en", "fr"}},
                 {"mainLanguage", "en"},
                 {"settings", {{"defaultMode", mode}, {"showLeave", true}, {"showHistory", true}}},
                 {"speakers", {{{"id", "s1"}, {"kind", "character"}, {"name", words_(speaker)}}}},
                 {"nodes", Json::array()},
                 {"links", Json::array()}};
}

Json& SeedDialogue::Add(const std::string& id, const char* type) {
  if (definition_["nodes"].empty()) definition_["start"] = id;
  definition_["nodes"].push_back({{"id", id}, {"type", type}, {"speaker", "s1"}});
  return definition_["nodes"].back();
}

void SeedDialogue::Link(const std::string& from, const std::string& port, const std::string& to) {
  definition_["links"].push_back({{"from", from}, {"port", port.empty() ? Json() : Json(port)}, {"to", to}});
}

SeedDialogue& SeedDialogue::Line(const std::string& id, const std::string& next, const char* mood,
                                 const char* gesture) {
  Json& node = Add(id, "line");
  node["text"] = WordsOf(id);
  node["mood"] = mood;
  if (*gesture) node["gesture"] = gesture;
  Link(id, "", next);
  return *this;
}

SeedDialogue& SeedDialogue::Choice(const std::string& id, const std::vector<Reply>& replies) {
  Json list = Json::array();
  for (const Reply& reply : replies) {
    list.push_back({{"id", reply.id}, {"text", WordsOf(reply.id)}, {"points", reply.points}});
    if (!reply.skill.empty()) list.back()["skill"] = reply.skill;
    Link(id, reply.id, reply.next);
  }
  Add(id, "choice")["replies"] = std::move(list);
  return *this;
}

SeedDialogue& SeedDialogue::If(const std::string& id, const char* variable, const char* op, const char* value,
                               const std::string& yes, const std::string& no) {
  Add(id, "condition")["condition"] = {{"kind", "variable"}, {"variable", variable}, {"op", op}, {"value", value}};
  Link(id, "yes", yes);
  Link(id, "no", no);
  return *this;
}

SeedDialogue& SeedDialogue::End(const std::string& id, const char* outcome, const char* tone) {
  Json& node = Add(id, "end");
  node["outcome"] = outcome;
  node["tone"] = tone;
  return *this;
}

// Each step stands in a column after those that lead to it; what leads back moves nothing.
Json SeedDialogue::Definition() const {
  constexpr int Left = 160, Top = 80, Column = 320, Row = 190;
  std::map<std::string, int> columns;
  std::map<int, int> rows;
  Json layout = Json::object();
  for (const Json& node : definition_["nodes"]) {
    const std::string id = node["id"];
    const int column = columns.emplace(id, 0).first->second;
    layout[id] = {Left + Column * column, Top + Row * rows[column]++};
    for (const Json& link : definition_["links"]) {
      if (link["from"] == id) columns.emplace(link["to"], column + 1);
    }
  }
  Json made = definition_;
  made["layout"] = std::move(layout);
  return made;
}

Json SeedDialogue::Header() const {
  return {{"content", Definition()},
          {"title", definition_["title"]},
          {"sub", "bubble"},
          {"tags", {"lang:en", "lang:fr"}},
          {"thumb", ""},
          {"uses", Json::array()}};
}
