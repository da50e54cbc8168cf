#pragma once
#include "tests/support/app/Blocks.h"

class SpaceVisit;

// Scripts that a space has from the beginning, and numbers that they count up:
//
//   ASSERT_TRUE(SpaceScripts::Keep(space, {"ups"}, {Script("trigger_door", {}, {CountUp("ups")})}));  // at home
//   space.Until([] { return SpaceScripts::Count("ups") == 1; });
namespace SpaceScripts {
constexpr const char* Page = "Scripts";
bool Keep(SpaceVisit& space, const std::vector<std::string>& counts, Blocks roots, const std::string& page = Page);
int Count(const std::string& name);  // -1 while the scripts aren't here
int Copies();                        // that they have made
}  // namespace SpaceScripts
