#pragma once
#include <string_view>

#include "app/interface/kit/QueltLoc.h"
#include "base/data/Assets.h"
#include "base/data/Json.h"

// Whether a thing of the ready-made spaces bears this name, in the language of whoever looks.
inline bool IsCalled(std::string_view shown, std::string_view english) {
  static const Json french = ReadJson(Assets::Read("lessons/things.fr.json").value_or("")).OrDefault();
  return shown == english || shown == TextOf(french, english) ||
         shown == Quelt::UI::QueltDefaultNames::Show(english);  // from the toolbox
}
