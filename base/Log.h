#pragma once
#include <string>
#include <string_view>

template <class... Args>
class Event;

// The program's log. Lines begin with the bracketed tag of their class or area. Callable from any thread; listeners
// hear each line on the main thread.
namespace Log {

enum class Level { Info, Warning, Error, Exception };

void Info(std::string_view line);
void Warning(std::string_view line);
void Error(std::string_view line);
void Exception(std::string_view line);  // something threw that nobody expected

// Lines that listeners log themselves are written, but not passed to the listeners again.
Event<Level, std::string_view>& heard();
// Off, nothing is written and nobody hears anything.
void SetOn(bool on);
bool IsOn();

}  // namespace Log

// A promise between developers: says what was broken, with the object and the value, and ends the program.
[[noreturn]] void BrokenPromise(const char* file, int line, std::string_view message);
#define Expect(condition, message)                \
  do {                                            \
    if (!(condition)) [[unlikely]]                \
      BrokenPromise(__FILE__, __LINE__, message); \
  } while (false)
