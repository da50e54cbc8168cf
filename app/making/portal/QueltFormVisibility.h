#pragma once
#include "app/making/portal/VisibilityChoice.h"
#include "base/Event.h"

namespace Quelt::Approval {

// The choice of who may see a space or a scene, as a part of its form, which sends it.
class QueltFormVisibility final : public Component {
 public:
  static QueltFormVisibility& Make(Node& parent, int index, bool forSpace);
  Event<> Changed;

  void ForNew();
  void ForExisting(std::string_view visibility, bool hasPassword);
  const std::string& Visibility() const { return choice_->chosen; }
  bool Asks() const { return choice_->Asks(); }
  bool HadPassword() const { return choice_->Asked(); }
  const std::string& Password() const { return choice_->typed; }
  bool Pending() const { return choice_->Pending(); }
  std::string Problem() const;  // to be shown; empty when there is none

 private:
  void Draw();
  Own<VisibilityChoice> choice_;
};

}  // namespace Quelt::Approval
