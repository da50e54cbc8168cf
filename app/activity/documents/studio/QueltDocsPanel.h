#pragma once
#include "app/making/panels/CreatorPanel.h"

class Toggle;

namespace Quelt::Creator {

// Chooses which knowledge bases the players of this scene may consult, and from when on each document can be read.
class QueltDocsPanel final : public CreatorPanel {
 public:
  static void Choose(const std::string& base, bool on);
  static void OpenReveal(const std::string& base);

 protected:
  void Build(Node& card) override;
  std::vector<Entry> Entries() override;
  std::string_view EmptyKey() const override;
  void AddRow(Node& list, const Entry& entry) override;

 private:
  Ref<Toggle> keeps_;
  Ref<Node> keepsRow_;
};

}  // namespace Quelt::Creator
