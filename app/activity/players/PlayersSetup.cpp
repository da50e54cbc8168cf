/*
 * Finds roles and teams by id, takes e-mail addresses out of the names in presets, and makes ids
 * that can still be read. DropAddresses() applies WithoutAddresses() to each label, and NewId()
 * builds on Slug().
 */
#include "app/activity/players/PlayersSetup.h"

#include "app/interface/kit/QueltTheme.h"
#include "base/ById.h"
#include "base/Text.h"

namespace Quelt::Creator {

Color RoleDef::Colour() const { return UI::QueltTheme::TryHex(color).value_or(Color{0.13f, 0.83f, 0.93f, 1}); }
Color TeamDef::Colour() const { return UI::QueltTheme::TryHex(color).value_or(Color{0.25f, 0.44f, 0.85f, 1}); }

const RoleDef* PlayersSetup::Role(std::string_view id) const { return ById(roles, id); }
const TeamDef* PlayersSetup::Team(std::string_view id) const { return ById(teams, id); }

const RoleDef* PlayersSetup::HostRole() const {
  auto found = std::ranges::find(roles, true, &RoleDef::host);
  return found == roles.end() ? nullptr : &*found;
}

bool PlayersSetup::DropAddresses() {
  bool any = false;
  for (RolePreset& preset : assign.preset) {
    if (!preset.label) continue;
    std::string name = WithoutAddresses(*preset.label);
    if (name == *preset.label) continue;
    any = true;
    // A label that held nothing but an address becomes none, not an empty text.
    preset.label = name.empty() ? std::nullopt : std::optional(std::move(name));
  }
  return any;
}

std::string PlayersSetup::WithoutAddresses(std::string label) {
  constexpr std::string_view Ends = " ()<>,;";
  bool any = false;
  for (size_t at = label.find('@'); at != std::string::npos; at = label.find('@', at + 1)) {
    const size_t before = label.find_last_of(Ends, at);
    size_t first = before == std::string::npos ? 0 : before + 1,
           end = std::min(label.find_first_of(Ends, at), label.size());
    if (first == at || end == at + 1) continue;  // only a sign
    // Brackets around the address go with it, so that no empty pair stays behind.
    if (first && end < label.size() && std::string_view("(<").find(label[first - 1]) != std::string_view::npos) {
      --first;
      ++end;
    }
    label.erase(first, end - first);
    any = true;
    // The loop searches from at + 1, which is where the erased part began; npos + 1 wraps round to
    // 0.
    at = first ? first - 1 : std::string::npos;
  }
  return any ? Text::Trim(label) : label;
}

std::string PlayersSetup::Slug(std::string_view name) {
  constexpr size_t Most = 24;
  constexpr std::string_view Kept = "abcdefghijklmnopqrstuvwxyz0123456789", Gaps = " -_";
  std::string slug;
  // Decomposing parts an accent from its letter, so the letter is kept and the accent dropped.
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
  // A name without Latin letters or digits can leave no slug; "r" stands in.
  return Merge::NewId((slug.empty() ? "r" : slug) + "_");
}

}  // namespace Quelt::Creator
