#pragma once
#include <span>
#include <string>

#include "content/people/PersonLook.h"
#include "engine/files/Pixels.h"

// What a first run has to show, made from numbers alone.
namespace Samples {

inline constexpr const char* Covers[] = {"above",   "arrival", "board",   "film",  "garden",  "library", "nook",
                                         "parasol", "planets", "reading", "table", "terrace", "welcome"};

Pixels Sunrise(int width, int height, float time);  // hills in the morning; time goes from 0 to 1
bool SaveFilm(const std::string& path);             // the same, as the sun comes up, with the melody
inline constexpr int MelodyRate = 22050;
std::vector<float> Melody();                         // it can go round
std::string Sound(const std::vector<float>& sound);  // as a WAV file
std::string Paper();                                 // a PDF document of two pages
// Things of the studio, each as a model and a small picture of it.
bool SaveModels(const std::string& folder, std::span<const char* const> names);
bool SavePerson(const std::string& file, const PersonLook& look);  // with a portrait

}  // namespace Samples
