#pragma once
#include <string>
#include <string_view>

#include "engine/Start.h"
#include "engine/scene/Scene.h"

// The program on a stage: no window, a clock that the test turns. A small scene of its own costs a test a few
// milliseconds.
class Stage {
 public:
  explicit Stage(void (*hookUp)(Start&) = StartEngine, const std::string& scene = "");

  void Run(double seconds);  // in frames of a sixtieth of a second
  void Frame(double seconds = 1.0 / 60) { program_.Frame(seconds); }
  Node& Add(std::string name) { return Scenes::Active().Add(std::move(name)); }
  // The first node of that name or path; the test fails with a clear word where there is none.
  Node& Find(std::string_view name);
  bool Has(std::string_view name) { return Scenes::Find(name); }

 private:
  Program program_;
};
