#include "base/Log.h"

#include <cstdio>
#include <cstdlib>

namespace {
void Write(const char* level, std::string_view line) {
  std::fprintf(stderr, "%s%.*s\n", level, static_cast<int>(line.size()), line.data());
}
}  // namespace

void Log::Info(std::string_view line) { Write("", line); }
void Log::Warning(std::string_view line) { Write("Warning: ", line); }
void Log::Error(std::string_view line) { Write("Error: ", line); }

void BrokenPromise(const char* file, int line, std::string_view message) {
  std::fprintf(stderr, "%s:%d: %.*s\n", file, line, static_cast<int>(message.size()), message.data());
  std::abort();
}
