#include "app/activity/players/PlayersSetup.h"

#include "app/interface/kit/QueltTheme.h"
#include "base/Text.h"

namespace Quelt::Creator {

Color RoleDef::Colour() const { return UI::QueltTheme::TryHex(color).value_or(Color{0.13f, 0.83f, 0.93f, 1}); }
Color TeamDef::Colour() const { return UI::QueltTheme::TryHex(color).value_or(Color{0.25f, 0.44f, 0.85f, 1}); }

namespace {

template <class List>
auto* Find(const List& list, std::string_view id) {
  auto found = std::ranges::find(list, id, &List::value_type::id);
  return id.empty() || found == list.end() ? nullptr : &*found;
}

}  // namespace

const RoleDef* PlayersSetup::Role(std::string_view id) const { return Find(roles, id); }
const TeamDef* PlayersSetup::Team(std::string_view id) const { return Find(teams, id); }

const RoleDef* PlayersSetup::HostRole() const {
  auto found = std::ranges::find(roles, true, &RoleDef::host);
  return found == roles.end() ? nullptr : &*found;
}

std::string PlayersSetup::Slug(std::string_view name) {
  constexpr size_t Most = 24;
  constexpr std::string_view Kept = "abcdefghijklmnopqrstuvwxyz0123456789", Gaps = " -_";
  std::string slug;
  for (const char c : Text::Lower(Text::Decomposed(name))) {
    if (Kept.find(c) != std::string_view::npos)
      slug += c;
    else if (Gaps.find(c) != std::string_view::npos && !slug.empty() && slug.back() != '_')
      slug += '_';
    if (slug.size() == Most) break;
  }
  return Text::Trim(slug, "_");
}

std::string PlayersSetup::NewId(std::string_view name) {
  const std::string slug = Slug(name);
  return Merge::NewId((slug.empty() ? "r" : slug) + "_");
}

}  // namespace Quelt::Creator
