#pragma once
#include <string>

// Lengths of time as a clock shows them. Parts of a second are left out; what is below 0, or no number, is 0.
namespace ClockText {

std::string Minutes(double seconds);   // 65: "1:05"; 3725: "62:05"
std::string Hours(double seconds);     // 65: "1:05"; 3725: "1:02:05"
std::string TwoDigit(double seconds);  // 65: "01:05"; 3725: "62:05"

}  // namespace ClockText
