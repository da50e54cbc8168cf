/*
 * Receives a tag as a network call and shows it on a text below the thing, which is made at the
 * first call and used again afterwards.
 */
#include "app/space/nodes/ObjectNetworkTagger.h"

#include "app/network/NetView.h"
#include "app/space/nodes/ElementText.h"
#include "app/space/nodes/QueltTraitsExempt.h"

namespace {
constexpr Vector3 Above{0, 1, 0.5f};
constexpr float LetterSize = 1;  // tenths of a metre, whatever the size of the thing
}  // namespace

void ObjectNetworkTagger::OnCreate() {
  if (auto* view = node().Get<NetView>())
    view->view().calls.Add("TagObjectRPC", this, &ObjectNetworkTagger::TagObjectRPC);
}

void ObjectNetworkTagger::TagObjectRPC(const std::string& tag) {
  myTag = tag;
  if (!textField) {
    Node& place = node().AddChild("Tag");
    place.Add<QueltTraitsExempt>();
    textField = ElementText::Build(place);
    textField->SetSize(LetterSize);
  }
  textField->SetText(tag);
  Node& place = *textField->node().parent();
  Vector3 scale = node().worldScale();
  // Cancels the thing's scale on each axis: a scale of 2 gets 0.5. The lower limit avoids a
  // division by zero. This is worked out at each tag, since the scale may have changed.
  auto share = [](float by) { return 1 / std::max(std::abs(by), 0.0001f); };
  place.SetLocalPose(Above, {}, {share(scale.x), share(scale.y), share(scale.z)});
}
