#pragma once
#include "app/interface/panels/CreatorLists.h"

namespace Quelt::Creator {

// Has a page built anew once documents were read that it offers, or speaks of. It waits while somebody uses the page.
//
//   FollowsDocuments::On(*modal_->body, {this, &TaskWindow::Fill});   // once: it stays when the page is cleared
class FollowsDocuments final : public Component {
 public:
  static void On(Node& page, Action<> build);
  void OnEnable() override { seen_ = CreatorLists::documentsRead; }
  void OnFrame() override;

 private:
  Action<> build_;
  int seen_ = 0;
};

}  // namespace Quelt::Creator
