/*
 * Cuts a length of time to whole seconds, then splits these by division and remainder.
 */
#include "app/interface/kit/ClockText.h"

#include <cmath>
#include <cstdint>

namespace {

int64_t Whole(double seconds) {
  constexpr double Longest = 1e15;
  // Converting a double that int64_t can't hold, or NaN, is undefined, so such values become 0
  // before the cast.
  return std::isfinite(seconds) && seconds > 0 && seconds < Longest ? static_cast<int64_t>(seconds) : 0;
}

// Pads but never cuts: 6000 seconds are "100:00" in TwoDigit.
std::string Two(int64_t number) { return (number < 10 ? "0" : "") + std::to_string(number); }

}  // namespace

std::string ClockText::Minutes(double seconds) {
  const int64_t whole = Whole(seconds);
  return std::to_string(whole / 60) + ":" + Two(whole % 60);
}

std::string ClockText::Hours(double seconds) {
  const int64_t whole = Whole(seconds), hours = whole / 3600;
  // For 3725, 62 minutes in all leave 2 beside the hour. Below 3600 the hour is left out: 3599
  // gives "59:59".
  return hours ? std::to_string(hours) + ":" + Two(whole / 60 % 60) + ":" + Two(whole % 60) : Minutes(seconds);
}

std::string ClockText::TwoDigit(double seconds) {
  const int64_t whole = Whole(seconds);
  return Two(whole / 60) + ":" + Two(whole % 60);
}
