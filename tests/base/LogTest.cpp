/*
 * Checks that log lines from the main thread and from workers reach a listener, and that none
 * arrive while the log is off.
 */
#include <gtest/gtest.h>

#include "base/Event.h"
#include "base/Log.h"
#include "base/Workers.h"

TEST(Log, IsHeardOnTheMainThread) {
  struct Recorder : Object {
    std::vector<std::string> lines;
    void Hear(Log::Level level, std::string_view line) {
      lines.push_back(std::to_string(static_cast<int>(level)) + std::string(line));
      Log::Info("heard");  // must not come back
    }
  };
  auto recorder = Make<Recorder>();
  Log::heard().Listen(&*recorder, &Recorder::Hear);
  Log::Warning("careful");
  Workers::Do([] { Log::Error("from a worker"); });
  // Without this wait the worker's line might be missing from the comparison below.
  Workers::Finish();
  Log::SetOn(false);
  Log::Info("unheard");
  // The switch is shared, so later tests need it on.
  Log::SetOn(true);
  EXPECT_EQ(recorder->lines, (std::vector<std::string>{"1careful", "2from a worker"}));
}
