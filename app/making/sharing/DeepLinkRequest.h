#pragma once
#include <string>

#include "base/data/Json.h"

// The target of a link: a scene of somebody's space, or a ready-made space. "quelt://openscene/LearningMode/42",
// "quelt://openscene/QueltSpace/Science%20Lab"
struct DeepLinkRequest {
  static constexpr std::string_view Scheme = "quelt://", OpenSceneAction = "openscene";
  enum Mode { LearningMode, TrainingMode, QueltSpace };
  static constexpr std::string_view ModeNames[] = {"LearningMode", "TrainingMode", "QueltSpace"};

  std::string rawUrl, action;
  Mode mode = LearningMode;
  std::string id;             // the scene's number, or the space's name
  std::string preferredRoom;  // an invitation's
  bool solo = false;
  bool preConfirmed = false;  // they agreed already: nothing is asked
  bool fromTrainer = false;   // who is there already isn't told so

  // A text of what is wrong where it is no link that opens something.
  static Reading<DeepLinkRequest> Parse(std::string_view text);
  // The link inside of a web address, as one sends it to somebody: ".../play/?link=quelt%3A%2F%2F...". Else the text.
  static std::string Unwrap(std::string_view text);
  static bool IsOurs(std::string_view text);        // it begins as one
  static std::string In(std::string_view message);  // the first link somewhere in it; empty: none
  static std::string Build(Mode mode, std::string_view id);
  bool Matches(const DeepLinkRequest& other) const;
  std::string Name() const { return std::string(ModeNames[mode]) + ":" + id; }  // for the log
};
