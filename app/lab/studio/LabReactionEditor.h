#pragma once
#include "app/lab/chemistry/SubstanceDef.h"
#include "base/Event.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

class Label;

namespace Quelt::Interactables {

// The controls with which one sets what happens when two substances meet. They fill the node that it sits on. What a
// reaction has beyond two substances and one product stays as it is.
class LabReactionEditor final : public Component {
 public:
  ReactionDef draft;
  Event<> Saved;
  void Fill(Node& footer);
  bool IsChanged() const;
  Task<bool> Save();  // false, and says why, if something is missing or it couldn't be kept
  ReactionDef Result() const;

 private:
  struct Share {
    std::string id;  // empty: none
    float amount = 1;
    Ref<Label> warning;  // below the field in which one chooses it
  };
  void AddIngredients();
  void AddEffects();
  void AddSolid();
  void Pick(const char* key, Share& share);
  void Check();

  Share a_, b_, product_;
  ByName<float> otherUses_, otherMakes_;
  Ref<Node> solid_;
  std::string before_;  // as it was when the window opened
  bool saving_ = false;
};

}  // namespace Quelt::Interactables
