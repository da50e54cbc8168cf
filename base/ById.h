#pragma once
#include <algorithm>
#include <string_view>

// The entry of a list that has this id, or null; an empty id is nobody's: `ById(roles, "role_1")`.
template <class List>
auto* ById(List& list, std::string_view id) {
  const auto found = std::ranges::find(list, id, [](const auto& one) -> std::string_view { return one.id; });
  return id.empty() || found == list.end() ? nullptr : &*found;
}
