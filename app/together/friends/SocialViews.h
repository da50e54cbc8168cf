#pragma once
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/together/friends/QueltFriends.h"

namespace Quelt::Social {

// The pieces of lists of people.
class SocialViews {
 public:
  using ColorRole = UI::ColorRole;
  // A photo in a circle, or initials until there is one; with a green dot for who is online.
  static Box& Avatar(Node& parent, const std::string& name, const std::string& image, float size, bool online = false);
  static Label& Section(Node& parent, std::string_view key, size_t count);
  static Label& Note(Node& parent, std::string_view key, const UI::QueltLoc::Arguments& arguments = {});
  static Box& NameBlock(Node& parent, const std::string& name, const std::string& line,
                        ColorRole tone = ColorRole::TextMuted);
  static Box& Tag(Node& parent, std::string_view key, ColorRole role);
  static Box& StatusPill(Node& parent, const std::string& status);
  static ColorRole PresenceTone(PresenceState state);
  // For a friend who isn't here. Once they are invited, a tag says so in its place.
  static void InviteButton(Node& row, bool sending, bool invited, const Action<>& press);
  static void Quote(Node& parent, const std::string& message, int lines);  // nothing where they wrote nothing
  // A link for the account's picture: as sent, else of a friend or of somebody in the room.
  static std::string PictureOf(int userId, const std::string& sent);
  static void Toast(const SocialResult& result, UI::ToastKind good);
};

// A list whose rows stay while they show the same, so that scrolling and a pressed button survive news about others.
struct SocialRow {
  std::string name, looks;  // of the row's node; everything that it shows
  std::function<void(Node& list)> build;
  static void ShowAll(Node& list, const std::vector<SocialRow>& rows);
};

}  // namespace Quelt::Social
