#pragma once
#include <optional>
#include <string>

#include "engine/scene/Component.h"

// Links that come from outside of the program: on its command line, or from another start of it, which hands its link
// over in a file and ends.
class LinkHandoff final : public Component {
 public:
  static constexpr float PollSeconds = 0.5f;
  static constexpr double MaxAgeSeconds = 120;

  // True when a running program of the same person takes the link.
  static bool GiveAway(const std::string& link);
  static std::optional<std::string> Take();  // what waits here, unless it is too old
  static void Watch();                       // from now on this program takes them
  void OnFrame() override;

 private:
  double nextLook_ = 0;
};
