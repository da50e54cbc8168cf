/*
 * Sends a document to the service's create path for its kind and returns the id from the answer's
 * "data". Two static shapers first wrap a character or an item with title, sub, tags and thumb.
 */
#include "service/seed/SeedLibrary.h"

std::string SeedLibrary::Create(const std::string& kind, const Json& document) const {
  return TextOf(ask_("/Library/create/" + kind, document)["data"], "id");
}

Json SeedLibrary::OfCharacter(const Json& definition) {
  return {{"content", definition},          {"title", definition["name"]},  {"sub", definition["body"]["source"]},
          {"tags", {"lang:en", "lang:fr"}}, {"thumb", definition["thumb"]}, {"uses", Json::array()}};
}

Json SeedLibrary::OfItem(const Json& definition) {
  Json tags = Json::array();
  // An entry must be a string, since get throws otherwise: "fruit" becomes "tag:fruit".
  for (const Json& tag : definition["tags"]) tags.push_back("tag:" + tag.get<std::string>());
  return {{"content", definition},
          {"title", definition["name"]},
          {"sub", "item"},
          {"tags", tags},
          {"thumb", definition.value("icon", "")}};
}
