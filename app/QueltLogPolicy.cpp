#include "app/QueltLogPolicy.h"

#include "base/Log.h"

void QueltLogPolicy::Apply(std::string_view link, bool development) {
  Verbose = development || link.find(Flag) != link.npos;
  Log::SetOn(Verbose);
}
