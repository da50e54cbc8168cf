#pragma once
#include <optional>
#include <string>

// An avatar that somebody has made in the studio.
struct NirkAvatar {
  std::string Id, Url, PreviewUrl;
};

// A message from the page of the avatar studio to the program that shows it.
struct NirkStudioMessage {
  static constexpr std::string_view Studio = "nirk-studio", Shell = "nirk-shell";
  std::string Source, Type, Step, ErrorCode, ErrorMessage;
  std::optional<NirkAvatar> Avatar;
  std::string RawJson;

  static std::optional<NirkStudioMessage> Parse(std::string_view json);  // none: it isn't one
  // Runs in each page, and passes on what the studio says there.
  static const std::string& DirectRelayScript();
};
