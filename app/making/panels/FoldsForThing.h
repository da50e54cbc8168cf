#pragma once
#include <functional>

#include "app/interface/panels/CreatorUI.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// On the card of a panel at the right of a space that is edited. Whoever turns to the thing that they have chosen wants
// to see it: the card folds to its title. It comes back when the pointer rests on the title, or once nothing is chosen,
// but never under the pointer of somebody who does something else there.
class FoldsForThing final : public Component {
 public:
  std::function<bool()> hasButton;  // a bar has one that brings it back: then it folds away with its title
  void Fold(bool fold);
  static bool IsFolded(const Node& panel);
  // For buttons that open and close a panel: one that is folded comes back instead, and the answer is true.
  static bool ComesBack(Node& panel);
  static bool IsPointedAt();  // somebody who has chosen a thing looks for something else in such a panel
  void OnFrame() override;

 private:
  bool MayFold() const;
  bool NeedsTitle() const;
  void WatchCard(RuntimeMadeObject* thing);
  void WatchTitle(RuntimeMadeObject* thing);
  void PlaceTitle();

  Ref<Box> title_;
  Ref<Label> words_;
  Ref<RuntimeMadeObject> thing_;
  bool stood_ = false, folded_ = false;
  bool isUsed_ = false;   // since it opened, or about to be
  bool isKnown_ = false;  // the pointer was on it since then
  bool isLeft_ = false;   // the last press was on a thing, or in its panel
  double changesAt_ = 0;  // if nothing else happens until then
};

}  // namespace Quelt::Creator
