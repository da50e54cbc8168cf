/*
 * Turns the number of fallen pins into throws, frames and short marks. ThrowOver() and AllDown()
 * both count a return, and StandUp() closes a finished frame, so after either call throws holds
 * one entry at most.
 */
#include "app/worlds/museum/BowlingState.h"

#include <numeric>

void BowlingState::Bound() {
  constexpr size_t Longest = 4;  // "10 -"
  throws.resize(std::min(throws.size(), static_cast<size_t>(ThrowsPerFrame - 1)));
  for (int& felled : throws) felled = std::clamp(felled, 0, Pins);
  marks.resize(std::min(marks.size(), static_cast<size_t>(Shown)));
  for (std::string& mark : marks) mark.resize(std::min(mark.size(), Longest));
}

int BowlingState::Down() const { return std::accumulate(throws.begin(), throws.end(), 0); }

// fallen is the total on the floor: after 7, a 9 counts as 2, and a 5 is raised to 7 and counts as
// 0.
void BowlingState::Count(int fallen) { throws.push_back(std::clamp(fallen, Down(), Pins) - Down()); }

void BowlingState::ThrowOver(int fallen) {
  Count(fallen);
  ++returns;
  if (std::ssize(throws) >= ThrowsPerFrame || Down() == Pins) StandUp();
}

void BowlingState::AllDown() {
  if (Down() < Pins) Count(Pins);
  ++returns;
  StandUp();
}

// Needs at least one throw, because it reads the first.
void BowlingState::StandUp() {
  const auto pins = [](int count) { return count ? std::to_string(count) : std::string("-"); };
  const std::string first = pins(throws.front());
  if (throws.front() == Pins)
    marks.emplace_back("X");
  else
    marks.push_back(first + " " + (Down() == Pins ? "/" : pins(throws.back())));
  if (std::ssize(marks) > Shown) marks.erase(marks.begin());
  throws.clear();
  ++frame;
}
