/*
 * Builds the small interface parts that views of friends and invitations share: avatars, name
 * blocks, pills, buttons and toasts. Most helpers add their nodes to the given parent and keep no
 * state. SocialRow::ShowAll brings a list of rows up to date in place, and rebuilds just those
 * whose looks have changed.
 */
#include "app/together/friends/SocialViews.h"

#include "app/files/pictures/CreatorPicture.h"
#include "app/together/friends/QueltRoomPeople.h"
#include "base/Text.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Social {

using Creator::CreatorUI;
using UI::QueltLoc;
using UI::TextRole;
using Factory = UI::QueltUIFactory;

namespace {

// Remembers on a row's node the looks it was built with, for ShowAll to compare.
struct Looks final : Component {
  std::string shown;
};

Label& OneLine(Label& label) {
  Factory::Size(label, 0, -1, 1);
  return label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
}

}  // namespace

Box& SocialViews::Avatar(Node& parent, const std::string& name, const std::string& image, float size, bool online) {
  Box& holder = Factory::Rect(parent, "Avatar");
  holder.SetSize({size, size});
  Factory::Size(holder, size, size, 0, 0);
  Box& disc = CreatorUI::Initials(holder, name, size);
  CreatorUI::Loose(disc);
  disc.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({size, size});
  // The initials are built first and remain when the link is no person's picture.
  if (QueltRest::IsPersonPicture(image)) Creator::CreatorPicture::Show(disc.node(), image, {.covers = true});
  if (online) {
    // The rim is about a third of the avatar but at least 10, and the dot leaves a ring of it
    // visible. Size 40 gives a rim of 13 and a dot of 13 - 6 + 2 = 9; size 24 gives 10 and 6.
    const float outer = std::max(std::round(size * 0.32f), 10.0f), inner = outer - 2 * std::round(outer * 0.25f) + 2;
    Image& rim = CreatorUI::Dot(holder, CreatorUI::C(ColorRole::SurfaceSunken), outer);
    rim.node().name = "Online";
    CreatorUI::Loose(rim);
    rim.box().SetAnchors({1, 0}).SetPivot({1, 0}).SetAnchoredPosition({1, -1}).SetSize({outer, outer});
    Image& dot = CreatorUI::Dot(rim, CreatorUI::C(ColorRole::Success), inner);
    CreatorUI::Loose(dot);
    dot.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({}).SetSize({inner, inner});
  }
  return holder;
}

void SocialViews::InviteButton(Node& row, bool sending, bool invited, const Action<>& press) {
  // Once invited, the tag replaces the button, even if sending is still set.
  if (invited) {
    Tag(row, "friends.invited", ColorRole::TextMuted);
    return;
  }
  CreatorUI::Button(row, sending ? "invites.send.sending" : "friends.invite", UI::ButtonVariant::Secondary, "near_me",
                    press, UI::ControlSize::Small)
      .SetInteractable(!sending);
}

Label& SocialViews::Section(Node& parent, std::string_view key, size_t count) {
  Label& label = CreatorUI::Overline(parent, key);
  // Replaces the plain title to add the count: "Friends" with 3 becomes "FRIENDS · 3".
  label.SetText(Text::Upper(QueltLoc::Get(key)) + " · " + std::to_string(count));
  return label;
}

Label& SocialViews::Note(Node& parent, std::string_view key, const QueltLoc::Arguments& arguments) {
  return CreatorUI::Label(parent, key, TextRole::BodySmall, ColorRole::TextMuted, arguments).SetWrap(true);
}

Box& SocialViews::NameBlock(Node& parent, const std::string& name, const std::string& line, ColorRole tone) {
  Box& words = CreatorUI::Column(parent, "Words", 1);
  Factory::Size(words, 0, -1, 1);
  OneLine(CreatorUI::Words(words, name, TextRole::BodyStrong));
  // An empty line adds no label, which suits QueltPresence::Line, as it gives "" for an unknown
  // state.
  if (!line.empty()) OneLine(CreatorUI::Words(words, line, TextRole::Caption, tone));
  return words;
}

Box& SocialViews::Tag(Node& parent, std::string_view key, ColorRole role) {
  const Color tone = CreatorUI::C(role);
  return CreatorUI::Pill(parent, QueltLoc::Get(key), CreatorUI::Alpha(tone, 0.16f), tone);
}

Box& SocialViews::StatusPill(Node& parent, const std::string& status) {
  const ColorRole role = status == "accepted" || status == "here" ? ColorRole::Success
                         : status == "refused"                    ? ColorRole::Danger
                         : status == "pending"                    ? ColorRole::Warning
                                                                  : ColorRole::TextMuted;
  // The status becomes part of the text's key, so a new status needs its own text under
  // "invites.status.".
  return Tag(parent, "invites.status." + (status.empty() ? "pending" : status), role);
}

UI::ColorRole SocialViews::PresenceTone(PresenceState state) {
  return state == PresenceState::Online ? ColorRole::Success
         : state == PresenceState::Here ? ColorRole::TextPrimary
                                        : ColorRole::TextMuted;
}

void SocialViews::Quote(Node& parent, const std::string& message, int lines) {
  if (Text::IsBlank(message)) return;
  Box& card = CreatorUI::Card(parent, "Message", ColorRole::Surface, 10, 10, 0);
  CreatorUI::Words(card, Text::Trim(message), TextRole::BodySmall)
      .SetWrap(true)
      .SetMaxLines(lines)
      .SetOverflow(Overflow::Ellipsis);
}

std::string SocialViews::PictureOf(int userId, const std::string& sent) {
  // The picture sent along goes first, then the friend's, then the one from the room, which
  // Rebuild has already checked. With none of them the result is empty.
  if (QueltRest::IsPersonPicture(sent)) return sent;
  if (const Friend* known = QueltFriends::Find(userId); known && QueltRest::IsPersonPicture(known->image))
    return known->image;
  const RoomPerson* here = QueltRoomPeople::Find(userId);
  return here ? here->image : "";
}

void SocialViews::Toast(const SocialResult& result, UI::ToastKind good) {
  // A result without words, as from a second press while the first still waits, shows nothing.
  if (result.words.empty()) return;
  UI::QueltToasts::Show(result.words, result.ok                        ? good
                                      : result.reason == "not_pending" ? UI::ToastKind::Info
                                                                       : UI::ToastKind::Error);
}

void SocialRow::ShowAll(Node& list, const std::vector<SocialRow>& rows) {
  // Goes through a copy, because DestroyNow changes the list of children.
  for (Node* child : std::vector<Node*>(list.children().begin(), list.children().end())) {
    if (std::ranges::find(rows, child->name, &SocialRow::name) == rows.end()) DestroyNow(*child);
  }
  for (size_t i = 0; i < rows.size(); ++i) {
    Node* known = list.Child(rows[i].name);
    // Looks must cover everything that build shows; a change left out of it would keep the old row
    // on screen.
    if (known && known->Get<Looks>() && known->Get<Looks>()->shown != rows[i].looks) {
      DestroyNow(*known);
      known = nullptr;
    }
    if (!known) {
      rows[i].build(list);
      // The newest child is taken for the row, so build must add exactly one node, at the end of
      // the list. Names must be unique, as rows are found by them.
      known = list.children().back();
      known->name = rows[i].name;
      known->Add<Looks>([&](Looks& looks) { looks.shown = rows[i].looks; });
    }
    // Going upward, the places before i are already right. With A and C present and A, B, C
    // wanted, B is built last and moved to 1, which pushes C to 2.
    if (known->index() != static_cast<int>(i)) known->SetIndex(static_cast<int>(i));
  }
}

}  // namespace Quelt::Social
