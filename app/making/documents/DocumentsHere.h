#pragma once
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/guidance/QueltSceneCheck.h"

namespace Quelt::Creator {

// For what isn't finished: those documents that belong to the open scene and for which that holds. Each opens in its
// section: `DocumentsHere<QuizzesSection>(QuizLibrary::Here(), isEmpty)`.
template <class Section, class Documents, class F>
std::vector<QueltSceneCheck::Unfinished> DocumentsHere(Documents&& documents, F wanted) {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const auto& one : documents) {
    if (!QueltOrganizer::BelongsHere(std::string(one.Kind), one.id) || !wanted(one)) continue;
    found.push_back({.name = one.Name(), .show = Action<>([id = one.id] { Section::OpenAny(id); })});
  }
  return found;
}

}  // namespace Quelt::Creator
