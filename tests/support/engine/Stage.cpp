#include "tests/support/engine/Stage.h"

#include <cmath>
#include <stdexcept>

Stage::Stage(void (*hookUp)(Start&), const std::string& scene) : program_(hookUp, scene) {}

void Stage::Run(double seconds) {
  for (int frames = static_cast<int>(std::ceil(seconds * 60 - 1e-6)); frames > 0; --frames) Frame();
}

Node& Stage::Find(std::string_view name) {
  std::string_view first = name.substr(0, name.find('/'));
  Node* found = Scenes::Find(first);
  if (found && first.size() < name.size()) found = found->Child(name.substr(first.size() + 1));
  if (!found) throw std::runtime_error("There is no node named " + std::string(name));
  return *found;
}
