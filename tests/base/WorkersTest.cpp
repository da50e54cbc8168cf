/*
 * Checks that work runs on other threads while its results and exceptions return to the caller,
 * and that a job split into pieces runs each piece once.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "base/Workers.h"

TEST(Workers, HandResultsAndFailuresBackToTheMainThread) {
  std::thread::id main = std::this_thread::get_id();
  auto elsewhere = Workers::Run([] { return std::this_thread::get_id(); });
  auto failing = Workers::Run([]() -> int { throw std::runtime_error("broken file"); });
  auto movable = Workers::Run([] { return std::make_unique<int>(7); });
  // Even a job that has already run isn't done here; Finish hands the results over.
  EXPECT_FALSE(elsewhere.Done());
  Workers::Finish();
  ASSERT_TRUE(elsewhere.Done() && failing.Done());
  EXPECT_NE(elsewhere.Result(), main);
  EXPECT_THROW(failing.Result(), std::runtime_error);
  EXPECT_EQ(*movable.Result(), 7);
}

TEST(Workers, ShareManyPiecesAlsoFromWithinAPiece) {
  std::vector<std::atomic<int>> calls(1000);
  // Nested calls must not block each other, and 10 times 100 pieces cover all 1000 counters.
  Workers::Each(10, [&](size_t tens) { Workers::Each(100, [&](size_t ones) { ++calls[tens * 100 + ones]; }); });
  for (auto& count : calls) ASSERT_EQ(count, 1);
  EXPECT_THROW(Workers::Each(5,
                             [](size_t i) {
                               if (i == 3) throw std::runtime_error("no");
                             }),
               std::runtime_error);
}
