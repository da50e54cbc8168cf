#pragma once
#include <string>

#include "app/files/downloads/QueltObjectKinds.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// The kind of a placed thing as makers see it, whatever it is made of.
UI::QueltObjectKinds::Kind KindOf(const RuntimeMadeObject& object);
std::string GivenName(const RuntimeMadeObject& object);
std::string NameOf(const RuntimeMadeObject& object);  // to be read; what surrounds everybody is named after that

}  // namespace Quelt::Creator
