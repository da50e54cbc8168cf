/*
 * Converts between text and moments counted in ticks of a ten-millionth of a second, within the
 * years 1 to 9999. Format does the writing, in UTC; FormatLocal shifts the moment by the local
 * offset first, and ShortLocal and Utc just choose a pattern. Parse takes the text apart from
 * front to back with a DateReader, which remembers a missing digit, so the result is checked once
 * more at the end.
 */
#include "base/words/Dates.h"

#include <ctime>

#include "base/Numbers.h"
#include "base/Text.h"

namespace {

using namespace std::chrono;

// Last is one tick before the year 10000, so a year fits into four digits.
constexpr Moment First = sys_days(year(1) / 1 / 1), Last = sys_days(year(10000) / 1 / 1) - Moment::duration(1);
constexpr const char* MonthNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                      "July",    "August",   "September", "October", "November", "December"};
// Sunday comes first because c_encoding counts it as 0.
constexpr const char* DayNames[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

// The width is a minimum: 5 with width 2 gives "05", 123 stays "123".
void Put(std::string& out, int64_t value, size_t width) {
  std::string digits = std::to_string(value);
  if (digits.size() < width) out.append(width - digits.size(), '0');
  out += digits;
}

// Holds a view that shrinks as parts are taken, so the text must outlive it. Take reports a
// missing letter without counting it as wrong, which suits optional parts; missing digits are
// remembered.
class DateReader {
 public:
  explicit DateReader(std::string_view text) : text_(text) {}
  bool Take(char letter) {
    if (!text_.starts_with(letter)) return false;
    text_.remove_prefix(1);
    return true;
  }
  int Digits(size_t count) {  // exactly so many
    int value = 0;
    for (size_t i = 0; i < count; ++i) {
      if (i >= text_.size() || text_[i] < '0' || text_[i] > '9') {
        wrong_ = true;
        return 0;
      }
      value = value * 10 + text_[i] - '0';
    }
    text_.remove_prefix(count);
    return value;
  }
  int64_t Fraction() {  // in ten-millionths; more digits than seven are dropped
    int64_t value = 0;
    int count = 0;
    for (; !text_.empty() && text_[0] >= '0' && text_[0] <= '9'; text_.remove_prefix(1), ++count) {
      if (count < 7) value = value * 10 + text_[0] - '0';
    }
    // Must come before the padding, which raises `count` too. "5" is then filled up to 5000000,
    // half a second.
    wrong_ |= count == 0;
    for (; count < 7; ++count) value *= 10;
    return value;
  }
  bool Right() const { return !wrong_ && text_.empty(); }
  bool AtEnd() const { return text_.empty(); }

 private:
  std::string_view text_;
  bool wrong_ = false;
};

}  // namespace

namespace Dates {

Moment Now() { return time_point_cast<Moment::duration>(system_clock::now()); }

Moment FromSeconds(double since1970) {
  double ticks = Numbers::Round(since1970 * 1e7);
  return std::clamp(Moment(Moment::duration(Numbers::ToInt<int64_t>(ticks))), First, Last);
}

// A double can't hold each tick of a present-day time, so a moment may come back from FromSeconds
// slightly changed.
double Seconds(Moment moment) { return duration<double>(moment.time_since_epoch()).count(); }

std::string Format(Moment moment, std::string_view pattern) {
  moment = std::clamp(moment, First, Last);
  // floor goes towards the past, so the time of day stays positive before 1970 too.
  auto day = floor<days>(moment);
  year_month_day date(day);
  int64_t tick = (moment - day).count(), second = tick / 10'000'000;
  std::string out;
  for (size_t i = 0, count = 1; i < pattern.size(); i += count) {
    char letter = pattern[i];
    // A run of one letter is handled as a whole, and its length picks the form: MM gives 01, MMM
    // Jan and MMMM January.
    for (count = 1; i + count < pattern.size() && pattern[i + count] == letter; ++count) {}
    switch (letter) {
      case 'y':
        if (count < 3) {
          Put(out, static_cast<int>(date.year()) % 100, count);
        } else {
          Put(out, static_cast<int>(date.year()), count);
        }
        break;
      case 'M':
        if (count < 3) {
          Put(out, static_cast<unsigned>(date.month()), count);
        } else {
          out.append(
              std::string_view(MonthNames[static_cast<unsigned>(date.month()) - 1]).substr(0, count == 3 ? 3 : 99));
        }
        break;
      case 'd':
        if (count < 3) {
          Put(out, static_cast<unsigned>(date.day()), count);
        } else {
          out.append(std::string_view(DayNames[weekday(day).c_encoding()]).substr(0, count == 3 ? 3 : 99));
        }
        break;
      // `second` counts from midnight: 45296 gives 12, 34 and 56 in these three cases.
      case 'H': Put(out, second / 3600, count); break;
      case 'm': Put(out, second / 60 % 60, count); break;
      case 's': Put(out, second % 60, count); break;
      case 'f': {
        std::string fraction;
        // Padded to seven digits before it is cut: 500000 ticks are "0500000", so `ff` gives "05".
        // Nothing is rounded.
        Put(fraction, tick % 10'000'000, 7);
        out += fraction.substr(0, count);
        break;
      }
      case '\'': {
        // Quoted text is copied as it is; without a closing quote it runs to the end of the
        // pattern. `count` then carries the loop past the closing quote.
        size_t end = std::min(pattern.find('\'', i + 1), pattern.size());
        out += pattern.substr(i + 1, end - i - 1);
        count = end + 1 - i;
        break;
      }
      default: out.append(count, letter);
    }
  }
  return out;
}

std::string FormatLocal(Moment moment, std::string_view pattern) {
  std::time_t time = WholeSeconds(std::clamp(moment, First, Last));
  std::tm local{};
  localtime_r(&time, &local);
  // tm_gmtoff is the offset in force at that moment, summer time included. Format knows no zones,
  // so the moment itself is moved and then written as if it were UTC.
  return Format(moment + seconds(local.tm_gmtoff), pattern);
}

std::string ShortLocal(Moment moment, std::string_view language) {
  // Any French counts, but of English just en-GB; others get the month first.
  bool dayFirst = language.starts_with("fr") || language == "en-GB";
  return FormatLocal(moment, dayFirst ? "dd/MM/yyyy HH:mm" : "MM/dd/yyyy HH:mm");
}

std::string Utc(Moment moment, int digits) {
  std::string pattern = "yyyy-MM-dd'T'HH:mm:ss";
  // Seven digits are the most a tick can fill.
  if (digits > 0) pattern += "." + std::string(static_cast<size_t>(std::min(digits, 7)), 'f');
  return Format(moment, pattern) + "Z";
}

std::optional<Moment> Parse(std::string_view text) {
  std::string trimmed = Text::Trim(text);
  DateReader reader(trimmed);
  auto number = [&](size_t count) { return static_cast<unsigned>(reader.Digits(count)); };
  int yearNumber = reader.Digits(4);
  bool dashed = reader.Take('-');
  auto monthNumber = month(number(2));
  dashed &= reader.Take('-');
  year_month_day date = year(yearNumber) / monthNumber / day(number(2));
  Moment moment = First;
  // Digits gives 0 when it fails, and month or day 0 is not ok, so this catches missing digits as
  // well as a 30 February.
  if (!dashed || !date.ok() || yearNumber < 1) return std::nullopt;
  moment = sys_days(date);
  if (!reader.AtEnd()) {
    if (!reader.Take('T') && !reader.Take(' ')) return std::nullopt;
    // A missing colon gives minute 60, which the check below refuses: an hour needs its minutes,
    // while seconds may be left out.
    int hour = reader.Digits(2), minute = reader.Take(':') ? reader.Digits(2) : 60, second = 0;
    if (reader.Take(':')) {
      second = reader.Digits(2);
      if (reader.Take('.')) moment += Moment::duration(reader.Fraction());
    }
    if (hour > 23 || minute > 59 || second > 59) return std::nullopt;
    moment += hours(hour) + minutes(minute) + seconds(second);
    bool east = reader.Take('+');
    if (east || reader.Take('-')) {
      int offset = reader.Digits(2) * 60;
      // The colon and the minutes are optional, so +02:00, +0200 and +02 mean the same.
      reader.Take(':');
      if (!reader.AtEnd()) offset += reader.Digits(2);
      // A time east of Greenwich is ahead, so its offset is taken away: 12:00+02:00 is 10:00 UTC,
      // and 12:00-05:30 is 17:30.
      moment -= minutes(east ? offset : -offset);
    } else {
      // Without a zone the time counts as UTC, just as with Z.
      reader.Take('Z');
    }
  }
  // Text left over is refused here. The range is checked last because an offset can push a valid
  // date out of it, as in 0001-01-01T00:00+01:00.
  if (!reader.Right() || moment < First || moment > Last) return std::nullopt;
  return moment;
}

}  // namespace Dates
