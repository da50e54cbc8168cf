#pragma once
#include "engine/scene/Node.h"

class ElementText;

// Shows a short word above a thing that somebody in the room wants to be found.
class ObjectNetworkTagger final : public Component {
 public:
  std::string myTag;
  bool isTagged() const { return !myTag.empty(); }
  void OnCreate() override;

 private:
  void TagObjectRPC(const std::string& tag);
  Ref<ElementText> textField;
};
