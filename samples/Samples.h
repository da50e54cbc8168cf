#pragma once
#include <string>

#include "base/data/Json.h"
#include "content/people/PersonLook.h"
#include "engine/files/Pixels.h"

// The content of a first run, made from numbers alone.
namespace Samples {

inline constexpr const char* Covers[] = {"above",   "arrival",   "board", "escape",  "film",    "garden", "laboratory",
                                         "library", "museum",    "nook",  "parasol", "planets", "pond",   "practical",
                                         "reading", "reception", "table", "terrace", "thumb",   "welcome"};

Pixels Sunrise(int width, int height, float time);  // hills in the morning; time goes from 0 to 1
bool SaveFilm(const std::string& path);             // the same, as the sun comes up, with the melody
inline constexpr int MelodyRate = 22050;
std::vector<float> Melody();                           // it can go round
std::string Sound(const std::vector<float>& sound);    // as a WAV file
std::string Paper(bool french);                        // a PDF document of two pages
std::vector<float> Lullaby(), Puzzle();                // they go round too
std::vector<float> Right(), Wrong(), Bell(), Waves();  // of games, and of places
std::vector<float> Rain(), Birds(), Ticking(), Knocking(), Fanfare(), Countdown(), Applause();
Pixels Panorama(int width, bool night);  // hills all around, twice as wide as high
// What spaces are furnished with: plain shapes, and a catalogue of models, environments, pictures, panoramas, sounds
// and music, as assets/catalogue/things.json says. "catalogue.json" lists it.
bool SaveCatalogue(const std::string& folder);
// With its picture. A place to walk through says from where it is seen, and what is solid in it.
bool SaveModel(const Json& plan, const std::string& object, const std::string& file,
               const Json& place = Json::object());
// Phrases of the first characters, spoken in both languages: "voice-" with the phrase's id and its language, and in
// "voices.json" how long each is and how lips move to it. Nothing where the machine has no speech.
bool SaveVoices(const std::string& folder);
// With a portrait, and for cards one down to both shoulders, whose name ends with "-shoulders".
bool SavePerson(const std::string& file, const PersonLook& look);

}  // namespace Samples
