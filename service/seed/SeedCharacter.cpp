#include "service/seed/SeedCharacter.h"

SeedCharacter::SeedCharacter(SeedFiles& files, const Json& name, int look, double height)
    : definition{{"v", 1},
                 {"name", name},
                 {"role", Json::object()},
                 {"body", {{"source", "model"}, {"url", "quelt:visitor/" + std::to_string(look)}, {"heightM", height}}},
                 {"phrases", Json::array()},
                 {"behaviour", {{"idle", Json::object()}}},
                 {"thumb", files.Keep("visitor-" + std::to_string(look) + ".png")}} {}

void SeedCharacter::AddPhrase(const std::string& id, const std::string& set, const Json& text, const char* gesture) {
  definition["phrases"].push_back(
      {{"id", id}, {"set", set}, {"gesture", gesture}, {"variants", Json::array({{{"text", text}}})}});
}

void SeedCharacter::Greets(const char* set, int every) {
  definition["behaviour"]["idle"]["barks"] = {{"on", true}, {"set", set}, {"radius", 3}, {"cooldown", every}};
}

void SeedCharacter::Strolls(const Json& points) {
  definition["behaviour"]["idle"]["wander"] = {{"on", true}, {"points", points}, {"pause", {4, 12}}};
}

Json SeedCharacter::StrollsBetween(const Json& points, const char* greets, int every) {
  return {{"barks", {{"on", true}, {"set", greets}, {"radius", 3}, {"cooldown", every}}},
          {"wander", {{"on", true}, {"points", points}, {"pause", {4, 12}}}}};
}

std::vector<Json> SeedCharacter::Everybody(SeedFiles& files) {
  const auto both = [](const char* english, const char* french) { return Json{{"en", english}, {"fr", french}}; };
  SeedCharacter noor(files, both("Noor", "Noor"), 5, 1.85);
  noor.definition["role"] = both("shows newcomers around", "accueille les nouveaux");
  noor.AddPhrase("hello", "hello", both("Hello! Good to see you.", "Bonjour ! Ravie de vous voir."), "anim:wave");
  noor.AddPhrase("ask", "hello",
                 both("If you have a question, just ask me.", "Si vous avez une question, demandez-moi."));
  noor.Greets("hello", 60);
  SeedCharacter emil(files, both("Emil", "Émile"), 16, 1.68);
  emil.definition["role"] = both("likes to stroll", "aime se promener");
  emil.AddPhrase("nice", "hello", both("Nice here, isn't it?", "On est bien ici, non ?"));
  emil.Strolls(Json::array());
  SeedCharacter rosa(files, both("Rosa", "Rosa"), 3, 1.65);
  rosa.definition["role"] = both("has seen a lot", "en a vu d'autres");
  rosa.AddPhrase("sit", "hello", both("Sit down, I have time.", "Asseyez-vous, j'ai le temps."));
  rosa.definition["animations"] = {{"standing", "anim:sit_listen"}};
  return {noor.definition, emil.definition, rosa.definition};
}
