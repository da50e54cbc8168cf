#pragma once
#include "app/activity/kit/Sum.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The calculator at the right of the screen, for pointer, fingers and keys. What one typed stays when it closes.
class KitCalculator final : public Component {
 public:
  static bool IsOpen() { return instance_ && instance_->card_; }
  static void Open();
  static void OpenOverWindow();  // beside the one that is open
  static void Close();

  static void Boot();
  static constexpr int Order = -50;  // it has the digits before others hear of them
  void OnCreate() override;
  void OnFrame() override;
  void Press(const std::string& key);

 private:
  void Build(Node& body);
  void BuildKey(Node& row, const std::string& key, float height);
  void Show();
  void TakeText();
  void ReadKeys();
  bool Type(std::string_view text);  // whether any of it belongs into a sum
  static inline Only<KitCalculator> instance_;
  Ref<Node> card_;
  Ref<Label> screen_, above_;
  bool takesText_ = false;
};

}  // namespace Quelt::Creator
