#pragma once
#include "app/interface/kit/QueltLoc.h"
#include "engine/interface/controls/DropDown.h"

namespace Quelt::UI {

// Makes a button open a list of the languages.
class QueltLanguageMenu final : public Component {
 public:
  Ref<Label> currentLabel;  // shows today's language, if set
  bool alignRight = true;

  void Refresh() { Describe(); }
  static std::string Native(std::string_view code);

  void OnEnable() override;
  void OnDisable() override;
  void OnFrame() override;

 private:
  void Describe();
  void Turn();
  void Build();
  void Place();
  void Close();
  Ref<Button> trigger_;
  Ref<Box> panel_;
  std::vector<Ref<Node>> marks_;
  bool open_ = false, armed_ = false;
};

// Makes a button go to the next language at each press.
class QueltLanguageToggle final : public Component {
 public:
  void Next();
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Describe();
};

// Keeps the options of a drop-down in today's language.
class QueltLocalizedChoices final : public Component {
 public:
  std::vector<std::string> keys;
  void Fill();
  void OnEnable() override;
  void OnDisable() override;
};

}  // namespace Quelt::UI
