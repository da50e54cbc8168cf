#pragma once
#include "app/making/portal/VisibilityChoice.h"
#include "base/Event.h"

class Label;

namespace Quelt::Approval {

// The choice of who may see a space or a scene, as a part of its form, which sends it.
class QueltFormVisibility final : public Component {
 public:
  static QueltFormVisibility& Make(Node& parent, int index, bool forSpace);
  Event<> Changed;

  void ForNew(std::string_view begins = {});                                        // none: everybody
  void ForExisting(std::string_view visibility, bool hasPassword, int inside = 0);  // how many people are in it
  const std::string& Visibility() const { return choice_->chosen; }
  bool Asks() const { return choice_->Asks(); }
  bool HadPassword() const { return choice_->Asked(); }
  const std::string& Password() const { return choice_->typed; }
  bool Pending() const { return choice_->Pending(); }
  std::string Problem() const;  // to be shown; empty when there is none

 private:
  void Draw();
  void OnChosen();
  void Refresh();
  Own<VisibilityChoice> choice_;
  int inside_ = 0;
  Ref<Label> warning_;
};

}  // namespace Quelt::Approval
