#pragma once
#include "base/words/Dates.h"

// Dates for people, in today's language.
namespace Quelt::UI::QueltDates {

std::string Day(Moment moment);      // in UTC, as the service writes it
std::string DayTime(Moment moment);  // in local time

}  // namespace Quelt::UI::QueltDates
