#pragma once
#include "app/making/editing/EditHistory.h"

namespace Quelt::Editing {

// Several changes that were one act: undo takes them back together, and skips what somebody has changed since.
class EditTogether final : public IEditCommand {
 public:
  // When all of it is stale: as soon as the first part is, or only once every part is.
  enum class StaleWith { First, All };
  EditTogether(std::vector<Own<IEditCommand>> parts, StaleWith stale) : parts_(std::move(parts)), stale_(stale) {}
  std::string Describe() const override { return parts_.front()->Describe(); }
  bool IsStaleFor(bool undoing) const override;
  bool CanWrite() const override;
  void RequestAuthority() override;
  void Undo() override;
  void Redo() override;

 private:
  std::vector<Own<IEditCommand>> parts_;
  StaleWith stale_;
};

}  // namespace Quelt::Editing
