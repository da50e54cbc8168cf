#pragma once
#include "app/activity/voices/VoiceHost.h"

namespace Quelt::Creator {

// Finds what is said in a document again while a voice for it is on its way: lines before it may be removed, phrases
// renamed. For that, each gets a mark as long as the document is open.
namespace VoicePlaces {

struct Line {
  std::string place;
  int* mark;
};
std::string Hold(const std::vector<Line>& near, const std::string& place);  // "n3#0@7"
std::string Now(const std::vector<Line>& near, const std::string& held);    // its place by now; empty: it was removed
inline std::string Before(const std::string& held) { return held.substr(0, held.rfind('@')); }

// What a VoiceHost needs to know of the document that a studio has open. `Place` reads a place, knows what is said
// there, and which lines may take its place.
template <class Place, class Document>
VoiceHost::Setup In(std::shared_ptr<Document> open) {
  VoiceHost::Setup setup;
  setup.find = [open](const std::string& place) { return Place::Parse(place).Voice(*open); };
  setup.hold = [open](const std::string& place) { return Hold(Place::Parse(place).Near(*open), place); };
  setup.now = [open](const std::string& held) { return Now(Place::Parse(Before(held)).Near(*open), held); };
  return setup;
}

}  // namespace VoicePlaces

}  // namespace Quelt::Creator
