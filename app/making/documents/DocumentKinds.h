#pragma once
#include <algorithm>
#include <string_view>

// The documents that a library keeps, in the order in which it lists them. Ids begin with what stands first, as
// "q_5f3a" does; those of other kinds say nothing about it.
struct DocumentKind {
  std::string_view prefix, id;
};
constexpr DocumentKind DocumentKinds[] = {{"q", "quizzes"},   {"d", "dialogues"}, {"c", "characters"},
                                          {"", "animations"}, {"item", "items"},  {"doc", "documents"},
                                          {"", "sounds"}};

// The kind of document whose ids begin like this; none for anything else.
constexpr const DocumentKind* DocumentKindOf(std::string_view prefix) {
  const DocumentKind* found = std::ranges::find(DocumentKinds, prefix, &DocumentKind::prefix);
  return prefix.empty() || found == std::end(DocumentKinds) ? nullptr : found;
}
