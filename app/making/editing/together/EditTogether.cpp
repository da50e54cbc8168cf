/*
 * Hands undo, redo and the questions of staleness and authority on to its parts. The list must
 * hold at least one part, as the first is used without asking whether there is one.
 */
#include "app/making/editing/together/EditTogether.h"

namespace Quelt::Editing {

bool EditTogether::IsStaleFor(bool undoing) const {
  if (stale_ == StaleWith::First) return parts_.front()->IsStaleFor(undoing);
  return std::ranges::all_of(parts_, [&](const auto& part) { return part->IsStaleFor(undoing); });
}

bool EditTogether::CanWrite() const {
  return std::ranges::all_of(parts_, [](const auto& part) { return part->CanWrite(); });
}

void EditTogether::RequestAuthority() {
  for (const auto& part : parts_) part->RequestAuthority();
}

// Goes from the last part to the first, since a later change may rest on an earlier one. A stale
// part is left out and the rest still go back.
void EditTogether::Undo() {
  for (auto part = parts_.rbegin(); part != parts_.rend(); ++part) {
    if (!(*part)->IsStaleFor(true)) (*part)->Undo();
  }
}

void EditTogether::Redo() {
  for (const auto& part : parts_) {
    if (!part->IsStaleFor(false)) part->Redo();
  }
}

}  // namespace Quelt::Editing
