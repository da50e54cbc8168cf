#pragma once
#include "service/routing/Routes.h"

// The record under which a thing is saved, made from what an agent says of it.
struct ThingRecord {
  // In the order in which scenes keep them.
  static constexpr const char* Types[] = {"TPDocument", "Lumiere",     "TPCamera",
                                          "TPTexte",    "TPCharacter", "ElementsEnvironnement"};
  enum Sort : int64_t { Document, Light, Camera, Text, Character, Model };

  int64_t sort = Document;
  Json content = Json::object();

  // Throws a Refusal, whose sentence is for the agent.
  static ThingRecord Make(Call& call, Database& database, int64_t scene, const Json& wanted);
  // Changes what `wanted` names. Answers that as programs in the room hear it.
  Json Change(const Json& wanted);

  // As programs know them.
  const char* Kind() const;
  std::string Link() const;
  std::string Name() const;

 private:
  void SetVector(const char* part, const Json& three);
  void SetName(const std::string& name);
};
