#pragma once
#include "app/activity/documents/QueltDocBoard.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator says which document a thing shows, and who turns its pages.
class DocBoardTab final : public FeatureTab<QueltDocBoard> {
 public:
  DocBoardTab();
  static void Register();
  static void PutUp(const std::string& document);  // its maker points at the object that shows it

 protected:
  void Show(Node& page, QueltDocBoard& board) override;

 private:
  Task<> Ask();
  void Renew();
  void AddDocument(Node& page);

  struct Choice {
    std::string reference, label;
  };
  std::optional<std::vector<Choice>> choices_;  // none while they are on their way
  bool asking_ = false, misses_ = false;        // misses: the PDFs couldn't be had
};

}  // namespace Quelt::Creator
