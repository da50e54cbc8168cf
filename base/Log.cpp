/*
 * Writes a line to stderr on the calling thread, then passes it to the listeners: directly on the
 * main thread, through Workers::Post from any other. While the log is off, both are skipped. The
 * atomics may be read from any thread; `telling` is a plain bool, as Tell belongs to the main
 * thread.
 */
#include "base/Log.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Workers.h"

namespace {

const std::thread::id mainThread = std::this_thread::get_id();
std::atomic<bool> on = true, anyoneHears = false;
PerRun<Event<Log::Level, std::string_view>> listeners;
bool telling = false;

void Tell(Log::Level level, std::string_view line) {
  if (telling) return;
  telling = true;
  try {
    listeners.Get()(level, line);
  } catch (...) {
    // `telling` is still true here, so what gets logged about the throw isn't told to the
    // listeners again.
    LogEscaped("A listener of the log", std::current_exception());
  }
  telling = false;
}

void Write(Log::Level level, const char* word, std::string_view line) {
  if (!on) return;
  // What people send may stand in a line, with line breaks of theirs: what follows one is set in, so that it never
  // looks like a line of its own.
  std::string whole = word;
  for (const char c : line) {
    // Bytes from 128 up must pass, as UTF-8 needs them: as signed chars they would count as below
    // 32 and become '?'.
    if (c == '\n')
      whole += "\n    ";
    else
      whole += static_cast<unsigned char>(c) < 32 && c != '\t' ? '?' : c;
  }
  whole += '\n';
  std::fwrite(whole.data(), 1, whole.size(), stderr);
  if (!anyoneHears) return;
  if (std::this_thread::get_id() == mainThread) return Tell(level, line);
  // The caller's text may be gone before this runs, so it takes a copy.
  Workers::Post([level, text = std::string(line)] { Tell(level, text); });
}

}  // namespace

void Log::Info(std::string_view line) { Write(Level::Info, "", line); }
void Log::Warning(std::string_view line) { Write(Level::Warning, "Warning: ", line); }
void Log::Error(std::string_view line) { Write(Level::Error, "Error: ", line); }
void Log::Exception(std::string_view line) { Write(Level::Exception, "Error: ", line); }

Event<Log::Level, std::string_view>& Log::heard() {
  anyoneHears = true;
  return listeners;
}
void Log::SetOn(bool value) { on = value; }
bool Log::IsOn() { return on; }

void BrokenPromise(const char* file, int line, std::string_view message) {
  std::fprintf(stderr, "%s:%d: %.*s\n", file, line, static_cast<int>(message.size()), message.data());
  std::abort();
}
