#pragma once
#include "app/files/downloads/QueltObjectKinds.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// What a placed thing is to those who make a space, whatever it is made of.
UI::QueltObjectKinds::Kind KindOf(const RuntimeMadeObject& object);

}  // namespace Quelt::Creator
