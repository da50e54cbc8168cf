#include "service/seed/SeedCharacter.h"

#include "base/Files.h"

SeedCharacter::SeedCharacter(SeedFiles& files, const Json& name, int look, double height)
    : definition{{"v", 1},
                 {"name", name},
                 {"role", Json::object()},
                 {"body", {{"source", "model"}, {"url", "quelt:visitor/" + std::to_string(look)}, {"heightM", height}}},
                 {"phrases", Json::array()},
                 {"behaviour", {{"idle", Json::object()}}},
                 {"thumb", files.Keep("visitor-" + std::to_string(look) + ".png")}},
      files_(files),
      voices_(ReadJson(Files::Read(files.samples / "voices.json").value_or("")).OrDefault()) {}

void SeedCharacter::AddPhrase(const std::string& id, const std::string& set, const Json& text, const char* gesture) {
  Json said{{"text", text}};
  for (const char* language : {"en", "fr"}) {
    const std::string name = "voice-" + id + "-" + language + ".wav";
    const Json voice = PartOf(voices_, name);
    const std::string link = voice.is_object() ? files_.Keep(name) : "";
    if (link.empty()) continue;
    said["sound"][language] = link;
    said["seconds"][language] = voice["seconds"];
    said["lipsync"][language] = voice["lipsync"];
  }
  definition["phrases"].push_back(
      {{"id", id}, {"set", set}, {"gesture", gesture}, {"variants", Json::array({std::move(said)})}});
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
  const Json words = ReadJson(Files::Read(files.samples / "people.json").value_or("")).OrDefault();
  const auto make = [&](const std::string& who, int look, double height, std::initializer_list<const char*> phrases) {
    SeedCharacter made(files, words.value(who, Json::object()), look, height);
    made.definition["role"] = words.value(who + ".role", Json::object());
    for (const std::string phrase : phrases) {
      made.AddPhrase(who + "." + phrase, "Hello", words.value(who + "." + phrase, Json::object()),
                     phrase == "hello" ? "anim:wave" : "");
      made.definition["phrases"].back()["id"] = static_cast<char>(phrase[0] - 'a' + 'A') + phrase.substr(1);
    }
    made.Greets("Hello", 60);
    return made;
  };
  const SeedCharacter noor = make("noor", 5, 1.85, {"hello", "ask"});
  SeedCharacter emil = make("emil", 16, 1.68, {"nice"}), rosa = make("rosa", 3, 1.65, {"sit"});
  emil.Strolls(Json::array());
  rosa.definition["animations"] = {{"standing", "anim:sit_listen"}};
  return {noor.definition, emil.definition, rosa.definition};
}
