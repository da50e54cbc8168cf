/*
 * Turns short steps into the nodes and links of a dialogue graph. Add puts one step into the
 * definition and links it by name to the steps that follow, which may be added later. Definition
 * works out places for a copy of it, and Header wraps that copy with what the library wants to
 * know.
 */
#include "service/seed/SeedDialogue.h"

#include <map>

SeedDialogue::SeedDialogue(Words words, const std::string& speaker, const Json& settings) : words_(std::move(words)) {
  definition_ = {{"v", 1},
                 {"title", words_(speaker)},
                 {"languages", {"en", "fr"}},
                 {"mainLanguage", "en"},
                 {"settings", settings},
                 {"speakers", {{{"id", "s1"}, {"kind", "character"}, {"name", words_(speaker)}}}},
                 {"nodes", Json::array()},
                 {"links", Json::array()}};
}

void SeedDialogue::Link(const std::string& from, const Json& port, const Json& to) {
  definition_["links"].push_back({{"from", from}, {"port", port}, {"to", to}});
}

void SeedDialogue::Add(const Json& step) {
  const std::string type = step[0], id = step[1];
  // The end of a step may be left out; what is missing takes the value given here.
  const auto part = [&](size_t at, const char* otherwise) { return step.size() > at ? step[at] : Json(otherwise); };
  Json node{{"id", id}, {"type", type == "if" ? "condition" : type}, {"speaker", "s1"}};
  if (type == "line") {
    node["text"] = WordsOf(id);
    node["mood"] = part(3, "neutral");
    if (step.size() > 4) node["gesture"] = step[4];
    // A line has one way out, so its port is null. Replies use their own id as the port,
    // conditions "yes" and "no".
    Link(id, Json(), step[2]);
  } else if (type == "choice") {
    // A reply is its words, the next step, its points and its skill. Without points it counts 0.
    for (const Json& reply : step[2]) {
      const std::string said = reply[0];
      Json& added = node["replies"].emplace_back(
          Json{{"id", said}, {"text", WordsOf(said)}, {"points", reply.size() > 2 ? reply[2] : Json(0)}});
      if (reply.size() > 3) added["skill"] = reply[3];
      Link(id, said, reply[1]);
    }
  } else if (type == "if") {
    node["condition"] = {{"kind", "variable"}, {"variable", step[2]}, {"op", step[3]}, {"value", step[4]}};
    Link(id, "yes", step[5]);
    Link(id, "no", step[6]);
  } else {
    // An end has no link; its id doubles as the outcome.
    node["outcome"] = id;
    node["tone"] = part(2, "neutral");
  }
  // The dialogue starts with the step that was added first, so the order of the calls matters.
  if (definition_["nodes"].empty()) definition_["start"] = id;
  definition_["nodes"].push_back(std::move(node));
}

// Each step stands in a column after those that lead to it; what leads back moves nothing.
Json SeedDialogue::Definition() const {
  constexpr int Left = 160, Top = 80, Column = 320, Row = 190;
  std::map<std::string, int> columns;
  std::map<int, int> rows;
  Json layout = Json::object();
  for (const Json& node : definition_["nodes"]) {
    const std::string id = node["id"];
    // A step that nothing before it leads to stands in column 0. In a chain from a to b, a gets
    // 160, 80 and b gets 480, 80; a second step in b's column gets 480, 270. As emplace keeps an
    // existing entry, the first link to reach a step decides its column, and a loop can't push it
    // on.
    const int column = columns.emplace(id, 0).first->second;
    layout[id] = {Left + Column * column, Top + Row * rows[column]++};
    for (const Json& link : definition_["links"]) {
      if (link["from"] == id) columns.emplace(link["to"], column + 1);
    }
  }
  Json made = definition_;
  made["layout"] = std::move(layout);
  if (!character_.empty()) made["speakers"][0]["defaultCharacter"] = character_;
  return made;
}

Json SeedDialogue::Header() const {
  // The character is named again under "uses", with its kind before it; without one that list is
  // empty.
  return {{"content", Definition()},
          {"title", definition_["title"]},
          {"sub", "bubble"},
          {"tags", {"lang:en", "lang:fr"}},
          {"thumb", ""},
          {"uses", character_.empty() ? Json::array() : Json::array({"characters:" + character_})}};
}
