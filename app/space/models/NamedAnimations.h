#pragma once
#include <string>
#include <string_view>
#include <vector>

// A component that has animations of its own, beside the clips that came with a thing's model.
class NamedAnimations {
 public:
  virtual std::vector<std::string> Names() const = 0;
  // Start, stop, pause or resume, for the whole room. False when it has no such animation.
  virtual bool Ask(std::string_view action, const std::string& name) = 0;
  // The same for the player of this device, as it looks so many seconds after it was said.
  virtual bool Show(std::string_view action, const std::string& name, double ago) = 0;
  virtual bool InFirstRound(const std::string& name) const = 0;  // it plays, and hasn't come to its end yet

 protected:
  ~NamedAnimations() = default;
};
