#pragma once
#include "app/backend/records/Spaces.h"
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Tells about a scene of one's own at the right edge of its list, with the ways in.
class QueltMySceneSheet final : public Component {
 public:
  static QueltMySceneSheet* For(Node* view);  // made when it is first needed
  void Show(const TPScene& scene);
  void Hide();
  void Join(bool together);
  void MarkCard();  // in the list, that of the scene which it tells about
  void OnDisable() override { Hide(); }

 private:
  void Build();
  void Open(bool open);
  Ref<Node> sheet_, spinner_;
  Ref<QueltButton> create_;  // beside the heading of the list
  Ref<Image> cover_;
  Ref<Label> title_, about_;
  std::string shown_;  // the scene's number
};

}  // namespace Quelt::UI
