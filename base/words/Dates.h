#pragma once
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// A moment in UTC, to a ten-millionth of a second. `using namespace std::chrono_literals; later = now + 5min;`
using Moment = std::chrono::sys_time<std::chrono::duration<int64_t, std::ratio<1, 10'000'000>>>;

// Moments as text and back. Years are 1 to 9999; nothing but the time zone is read from the machine.
namespace Dates {

Moment Now();
Moment FromSeconds(double since1970);
double Seconds(Moment moment);  // since 1970
inline int64_t WholeSeconds(Moment moment) {
  return std::chrono::floor<std::chrono::seconds>(moment).time_since_epoch().count();
}

// "2025-03-03T08:05:00Z", with up to seven digits behind the seconds.
std::string Utc(Moment moment, int digits = 0);
// Writes a date by a pattern like "yyyy-MM-dd HH:mm:ss.fff" or "dddd, dd MMMM yyyy". Text between '' is copied as it
// is.
std::string Format(Moment moment, std::string_view pattern);
std::string FormatLocal(Moment moment, std::string_view pattern);
// Date and time in local time as people write them: "fr" and "en-GB" put the day first, everyone else the month.
std::string ShortLocal(Moment moment, std::string_view language = {});

// "2025-03-03", "2025-03-03 08:05", "2025-03-03T08:05:00.1234567+01:00" and what lies between. UTC unless it
// names a zone. None for anything else, impossible dates included.
std::optional<Moment> Parse(std::string_view text);

}  // namespace Dates
