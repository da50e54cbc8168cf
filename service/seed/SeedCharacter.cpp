/*
 * Builds the definition of a character for a library from a number and a name, then adds phrases
 * with their recordings. The definition is public, and SeedLesson changes it further before
 * saving.
 */
#include "service/seed/SeedCharacter.h"

#include "base/data/Files.h"

// Look 7 gives the body "quelt:visitor/7" and the picture "visitor-7-shoulders.png". The
// definition is made before files_ is set, so it uses the parameter.
SeedCharacter::SeedCharacter(SeedFiles& files, const Json& name, int look, double height)
    : definition{{"v", 1},
                 {"name", name},
                 {"role", Json::object()},
                 {"body", {{"source", "model"}, {"url", "quelt:visitor/" + std::to_string(look)}, {"heightM", height}}},
                 {"phrases", Json::array()},
                 {"behaviour", {{"idle", Json::object()}}},
                 {"thumb", files.Keep("visitor-" + std::to_string(look) + "-shoulders.png")}},
      files_(files),
      voices_(ReadJson(Files::Read(files.samples / "voices.json").value_or("")).OrDefault()) {}

void SeedCharacter::AddPhrase(const std::string& id, const std::string& set, const Json& text, const char* gesture) {
  Json said{{"text", text}};
  for (const char* language : {"en", "fr"}) {
    const std::string name = "voice-" + id + "-" + language + ".wav";
    // A phrase gets sound in a language only if voices.json tells of the recording and the file
    // can be kept; otherwise its text stands alone.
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
