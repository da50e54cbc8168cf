#pragma once
#include "engine/interface/controls/Control.h"

class ElementMedia;
class ElementParts;
class RuntimeMadeObject;

// The small buttons in the content of a film or a sound. Whatever else they did there, here they play it for those
// whom the element's properties name.
class ElementMediaButtons final : public Component {
 public:
  static constexpr std::string_view Reading[] = {"View", "Listen", "Stop"};  // from left to right

  void Wear(const ElementMedia& media, const ElementParts& content, RuntimeMadeObject* element);
  void OnLateFrame() override;  // on phones, none is seen while it lies under what the thumbs use

 private:
  void Find(const ElementParts& content, RuntimeMadeObject* element);
  void LayOut();
  void Failed(std::string why);
  std::vector<Ref<Button>> buttons_;
  std::vector<Button*> shown_;        // used anew each time
  std::map<Button*, Vector2> homes_;  // where those stood that the others are laid out around
  int treeSize_ = 0;
  double startedAt_ = -1;  // by who plays here
  double nextLook_ = 0;
  bool marked_ = false;
};
