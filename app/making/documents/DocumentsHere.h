#pragma once
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/guidance/QueltSceneCheck.h"

namespace Quelt::Creator {

// For what isn't finished: those of one's documents that belong to the open scene and for which that holds. Each opens
// in its section: `DocumentsHere<QuizzesSection>(QuizLibrary::Mine(), isEmpty)`.
template <class Section, class Mine, class F>
std::vector<QueltSceneCheck::Unfinished> DocumentsHere(Mine&& mine, F wanted) {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const auto& one : mine) {
    if (!QueltOrganizer::BelongsHere(std::string(one.Kind), one.id) || !wanted(one)) continue;
    found.push_back({.name = one.Name(), .show = Action<>([id = one.id] { Section::OpenAny(id); })});
  }
  return found;
}

}  // namespace Quelt::Creator
