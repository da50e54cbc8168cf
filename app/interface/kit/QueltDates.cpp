/*
 * Takes the date pattern from the language tables at each call, so the next date follows a change
 * of language.
 */
#include "app/interface/kit/QueltDates.h"

#include "app/interface/kit/QueltLoc.h"

namespace Quelt::UI {

std::string QueltDates::Day(Moment moment) { return Dates::Format(moment, QueltLoc::Get("date.day")); }
std::string QueltDates::DayTime(Moment moment) { return Dates::FormatLocal(moment, QueltLoc::Get("date.dayTime")); }

}  // namespace Quelt::UI
