#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>

#include "base/Action.h"
#include "base/Event.h"
#include "base/Log.h"
#include "tests/support/TestNumber.h"

// Mistakes in whatever test they happen: the program sends what others will refuse, or takes a field from whoever
// types.
struct MistakesWatch final : testing::EmptyTestEventListener {
  // A program forgets its listeners as it ends; a test without one leaves them to the next.
  void OnTestStart(const testing::TestInfo&) override {
    Log::heard().Listen(Action<Log::Level, std::string_view>(&Hear));
  }
  static void Hear(Log::Level level, std::string_view line) {
    const bool isMistake = line.starts_with("[Rights]") || line.starts_with("[Typing]");
    if (level == Log::Level::Error && isMistake) ADD_FAILURE() << line;
  }
};

// Counts the tests. One that hangs ends this program.
struct HangWatch final : testing::EmptyTestEventListener {
  static constexpr unsigned Longest = 1200;  // seconds: many times what the slowest takes
  static inline std::string now;
  HangWatch() {
    signal(SIGALRM, [](int) { _exit(write(1, now.data(), now.size()) > 0 ? 124 : 125); });
  }
  void OnTestStart(const testing::TestInfo& test) override {
    ++testNumber;
    now = std::string(test.test_suite_name()) + "." + test.name() + " hangs\n";
    alarm(Longest);
  }
};

// Tests keep their settings and files in a folder of their own, gone when they end. So do the programs that they start:
// what others have left behind under a process number of today changes nothing.
int main(int count, char** values) {
  testing::InitGoogleTest(&count, values);
  testing::UnitTest::GetInstance()->listeners().Append(new MistakesWatch);
  testing::UnitTest::GetInstance()->listeners().Append(new HangWatch);
  std::string folder = std::filesystem::temp_directory_path() / "quelt-test-XXXXXX";
  if (!mkdtemp(folder.data())) return 1;
  for (const auto& [variable, name] : {std::pair("QUELT_DATA", "/data"), std::pair("TMPDIR", "/temporary")}) {
    std::filesystem::create_directory(folder + name);
    setenv(variable, (folder + name).c_str(), 1);
  }
  setenv("QUELT_SECRETS", "memory", 1);
  setenv("QUELT_PASSWORDS", "quick", 1);
  int result = RUN_ALL_TESTS();
  std::error_code busy;  // a service may still be ending there
  std::filesystem::remove_all(folder, busy);
  return result;
}
