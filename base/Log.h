#pragma once
#include <string>
#include <string_view>

// Where the program says what happened. Lines begin with the bracketed tag of their class or area.
// Callable from any thread; listeners hear each line on the main thread.
namespace Log {

enum class Level { Info, Warning, Error };

void Info(std::string_view line);
void Warning(std::string_view line);
void Error(std::string_view line);

}  // namespace Log

// A promise between developers: says what was broken, with the object and the value, and ends the program.
[[noreturn]] void BrokenPromise(const char* file, int line, std::string_view message);
#define Expect(condition, message) \
  do {                             \
    if (!(condition)) [[unlikely]] BrokenPromise(__FILE__, __LINE__, message); \
  } while (false)
