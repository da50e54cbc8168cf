/*
 * Checks how a wait that lasts too long is handed back as a number. Timers are collected and fired
 * by hand, so no real time passes.
 */
#include <gtest/gtest.h>

#include "service/agents/AgentWaits.h"

TEST(AgentWaits, WhoHearsNothingForAWhileAsksAgainByTheNumber) {
  std::vector<std::function<void()>> timers;
  AgentWaits waits([&](double, std::function<void()> work) { timers.push_back(std::move(work)); });
  Json heard;
  const auto hear = [&](Json outcome) { heard = std::move(outcome); };
  const std::string number = waits.Begin("hers");
  waits.Await("hers", number, hear);
  EXPECT_TRUE(heard.is_null());
  timers.at(0)();
  EXPECT_EQ(heard["waiting"], number);
  // A number is good only for the one who began the wait.
  waits.Await("another's", number, hear);
  EXPECT_TRUE(heard.contains("error"));
  waits.Await("hers", number, hear);
  waits.Finish(number, {{"answer", "opening"}});
  EXPECT_EQ(heard["answer"], "opening");
  timers.at(1)();  // too late to matter
  EXPECT_EQ(heard["answer"], "opening");
  // The finished wait no longer counts, so Most new ones fit.
  for (size_t i = 0; i < AgentWaits::Most; ++i) EXPECT_NE(waits.Begin("hers"), "");
  EXPECT_EQ(waits.Begin("hers"), "");
}
