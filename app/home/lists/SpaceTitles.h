#pragma once
#include "app/interface/kit/QueltLoc.h"

// What ready-made spaces are called in the reader's language. Their own names are also those of their rooms.
struct SpaceTitles {
  static std::string Of(const std::string& name) {
    const std::string key = "spaces.name." + name;
    return Quelt::UI::QueltLoc::Exists(key) ? Quelt::UI::QueltLoc::Get(key) : name;
  }
};
