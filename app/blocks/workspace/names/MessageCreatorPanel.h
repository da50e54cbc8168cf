#pragma once
#include "app/blocks/workspace/names/NameDialog.h"
#include "engine/interface/controls/Control.h"

// Makes a message that scripts send to each other.
class MessageCreatorPanel final : public NameDialog {
 public:
  static void Open();

 private:
  void Fill(Node& body) override;
  void Create(const std::string& key) override;
  Ref<Toggle> shared_;
};
