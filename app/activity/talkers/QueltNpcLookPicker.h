#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Choosing what a talking character looks like. It shows nobody itself: it asks for a look, is told whether that came,
// and lets the person take it.
class QueltNpcLookPicker final : public Component {
 public:
  static QueltNpcLookPicker& Create(Node& parent);  // hidden at first
  void Open();
  void Close() { node().SetActive(false); }
  void Loaded(const std::string& url, bool ok);
  void Preview(const std::string& url);
  Event<const std::string&> Previewed, Chosen;

 private:
  void Build();
  void Refresh(std::string_view messageKey = {});
  std::vector<Ref<QueltButton>> rows_;
  Ref<QueltButton> use_;
  Ref<::Label> status_;
  std::string shown_;  // the look on the stage, or on its way there
  bool loading_ = false;
};

}  // namespace Quelt::Creator
